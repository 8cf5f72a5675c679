import { KICAD_PROJECT_PATH, PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { execFile } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { watch } from 'node:fs'
import { mkdir, readdir, rm, stat } from 'node:fs/promises'
import { join, posix } from 'node:path'
import { promisify } from 'node:util'
import { messageOf } from '@orvenix/common/message-of'
import { isPortablePath } from '@orvenix/common/project-paths'
import { sha256 } from './boards.ts'
import { timestamp } from './clock.ts'
import type { Core } from './core.ts'
import { logError } from './log-error.ts'
import type { ProjectWriter, Project } from './projects/project.ts'
import { MANIFEST, moveFolder } from './projects/projects.ts'
import { Refusal } from './refusal.ts'

export interface RepositoryImport {
  url: string
  name: string
  parentDirectory?: string
}

/** Clones a public repository into a new project. Nothing is left of an import that fails or is given up. */
export async function importRepository(
  { home, projects }: Core,
  { url: typed, name, parentDirectory }: RepositoryImport,
  signal: AbortSignal,
): Promise<{ project: Project; boards: string[]; adoptedBoard?: string }> {
  // A public repository asks for no password, and Git would keep one in the project, where everybody can read it.
  const url = typed.replace(/^https:\/\/[^/?#]*@/, 'https://')
  // Git's other kinds of address can start programs and read files of this computer.
  if (!/^https:\/\/[^\s]+$/.test(url)) throw new Refusal(400, 'invalid_args', 'Use the https address of a repository.')
  const { path, exists } = await projects.destination(name, parentDirectory)
  if (exists) throw new Refusal(409, 'folder_exists', `${path} already exists.`)
  const clone = join(home, 'imports', randomUUID())
  try {
    await promisify(execFile)('git', ['clone', '--quiet', '--', url, clone], {
      signal,
      env: { ...process.env, GIT_TERMINAL_PROMPT: '0', LC_ALL: 'C' },
    })
    signal.throwIfAborted()
    await moveFolder(clone, path)
  } catch (error) {
    const reason = (error as { stderr?: string }).stderr?.trim() || String(error)
    throw new Refusal(502, 'clone_failed', `could not clone ${url}: ${reason}`)
  } finally {
    await rm(clone, { recursive: true, force: true })
  }
  const project = await projects.adopt(randomUUID(), path, { name })
  return { project, ...(await adoptOnlyBoard(projects, project)) }
}

/** With several boards the user chooses; without any there may be a schematic. */
async function adoptOnlyBoard(projects: Core['projects'], project: Project) {
  const files = (await project.files()).map((file) => file.path)
  const boards = files.filter((path) => /\.kicad_pcb$/i.test(path))
  const designs = files.filter((path) => /\.kicad_pro$/i.test(path))
  if (boards.length === 0 && designs[0] && designs.length === 1) {
    await project.change((writer) => copyDesign(project, writer, designs[0] ?? ''))
  }
  const [only] = boards
  if (boards.length !== 1 || !only) return { boards }
  await adoptBoard(projects, project, only)
  return { boards, adoptedBoard: only }
}

/** In milliseconds. A folder that was touched more recently may still be on its way here. */
const SETTLED = 2000

/**
 * Makes projects of the KiCad folders that somebody has put into the projects folder by hand. Returns whether there are
 * folders that may still be on their way.
 */
export const adoptFolders = (projects: Core['projects']): Promise<boolean> =>
  projects.arrivals(async () => {
    let someOnTheWay = false
    for (const entry of await readdir(projects.folder, { withFileTypes: true }).catch(() => [])) {
      if (!entry.isDirectory()) continue
      const folder = join(projects.folder, entry.name)
      try {
        const names = await readdir(folder)
        if (names.includes(MANIFEST)) continue
        const designs = names.filter((name) => /\.kicad_(pcb|pro)$/.test(name))
        const paths = [folder, ...designs.map((name) => join(folder, name))]
        const stats = await Promise.all(paths.map((path) => stat(path)))
        if (stats.some(({ ctimeMs }) => Date.now() - ctimeMs < SETTLED)) someOnTheWay = true
        else if (designs.length > 0) {
          await adoptOnlyBoard(projects, await projects.adopt(randomUUID(), folder, { name: entry.name }))
        }
      } catch (error) {
        console.error(`${folder} can't become a project. ${messageOf(error)}`) // the others are still listed
      }
    }
    return someOnTheWay
  })

/** Tells the page of projects that somebody puts into the projects folder, or takes out of it, while it is open. */
export async function watchProjectsFolder({ projects, events }: Core): Promise<() => void> {
  const idsNow = async () => new Set((await projects.list()).map(({ id }) => id))
  let listed = await idsNow()
  let timer: ReturnType<typeof setTimeout> | undefined
  const lookSoon = () => {
    timer ??= setTimeout(() => void look().catch(logError), 500).unref()
  }
  async function look(): Promise<void> {
    timer = undefined
    if (await adoptFolders(projects)) lookSoon()
    const before = listed
    listed = await idsNow()
    for (const projectId of [...before, ...listed].filter((id) => before.has(id) !== listed.has(id))) {
      if (!projects.made.has(projectId)) events.emit({ topic: 'project.changed', projectId, paths: [] })
    }
    projects.made.clear()
  }
  await mkdir(projects.folder, { recursive: true }) // before the first project there may be none, and none could be watched
  const watcher = watch(projects.folder, { persistent: false }, lookSoon)
  watcher.on('error', logError) // the list is still right whenever the page asks for it
  return () => {
    clearTimeout(timer)
    watcher.close()
  }
}

/** Makes an imported board the one that the project works on, with its schematic. The imported files stay as they are. */
export async function adoptBoard(projects: Core['projects'], project: Project, path: string): Promise<void> {
  const pcb = await project.read(path)
  await project.change(async (writer) => {
    if (path !== PCB_PATH) {
      await writer.write(PCB_PATH, pcb)
      await copyDesign(project, writer, path)
    }
  })
  await projects.update(project, { importedBoard: { path, adoptedAt: timestamp(), pcbSha256: sha256(pcb) } })
}

/** Copies what belongs to a board or a project file by its name: the settings and the schematic. */
async function copyDesign(project: Project, writer: ProjectWriter, path: string): Promise<void> {
  const stem = path.replace(/\.kicad_\w+$/i, '')
  if (await project.find(`${stem}.kicad_pro`))
    await writer.write(KICAD_PROJECT_PATH, await project.read(`${stem}.kicad_pro`))
  if (await project.find(`${stem}.kicad_sch`)) await copySheets(project, writer, `${stem}.kicad_sch`)
}

/** Copies a root sheet and every sheet below it, which name each other by their place beside the root sheet. */
async function copySheets(project: Project, writer: ProjectWriter, root: string): Promise<void> {
  const folder = posix.dirname(root)
  const copied = new Set<string>()
  async function copy(from: string, to: string): Promise<void> {
    if (copied.has(to) || !isPortablePath(to) || !(await project.find(from)) || (await project.isInternal(to))) return
    copied.add(to)
    const text = (await project.read(from)).toString()
    if (from !== to) await writer.write(to, text)
    for (const [, file = ''] of text.matchAll(/\(property\s+"Sheet ?file"\s+"([^"]+)"/g)) {
      await copy(posix.join(folder, file), posix.normalize(file))
    }
  }
  await copy(root, SCHEMATIC_PATH)
}
