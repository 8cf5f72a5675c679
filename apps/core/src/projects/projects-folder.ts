import { type FSWatcher, watch } from 'node:fs'
import { mkdir, readdir, stat } from 'node:fs/promises'
import { basename, join, resolve, sep } from 'node:path'
import { isBackupBoard, sortImportedBoards } from '@orvenix/common/imported-boards'
import { messageOf } from '@orvenix/common/message-of'
import { createSharedTask, createTaskQueue } from '@orvenix/common/tasks'
import { PCB_PATH } from '@orvenix/model/project-files'
import type { EventHub } from '../base/events.ts'
import { logError } from '../base/log-error.ts'
import { Refusal } from '../base/refusal.ts'
import { adoptBoard, adoptFolder } from './adopt-board.ts'
import { isPartFile, removeLeftover } from './part-file.ts'
import { MANIFEST, type Project } from './project.ts'
import type { Projects } from './projects.ts'

/** A folder that was touched more recently may still be on its way here. */
const SETTLED_MS = 2000
const NUDGE_MS = 500
/** Some disks, such as those of other computers, report no changes. */
const POLL_MS = 30_000
/** Somebody waits in front of a project whose drive is away. */
const REGAIN_MS = 2000

/**
 * Looks for projects that somebody puts into the projects folder by hand, or takes out of it. A KiCad folder becomes a
 * project there. The page hears of each.
 */
export class ProjectsFolder {
  readonly #projects: Projects
  readonly #events: EventHub
  /** Two looks at the same time would make two projects of one folder. */
  readonly #oneAtATime = createTaskQueue()
  /** The projects whose folders were missing at the last look. */
  #missing?: Set<string>
  #watcher?: FSWatcher
  #polling?: NodeJS.Timeout
  #waiting?: NodeJS.Timeout
  /** A drive that hangs is asked once. */
  readonly #regain = createSharedTask<void>()
  #nudge?: NodeJS.Timeout

  constructor(projects: Projects, events: EventHub) {
    this.#projects = projects
    this.#events = events
  }

  /** Looks at once, and from then on whenever something changes. */
  watch(): Promise<void> {
    this.#polling = setInterval(() => this.#lookSoon(), POLL_MS).unref()
    const regain = async () => this.#tell(await this.#projects.takeRegained())
    this.#waiting = setInterval(() => void this.#regain(regain).catch(logError), REGAIN_MS).unref()
    return this.#oneAtATime(async () => {
      try {
        await mkdir(this.#projects.folder, { recursive: true }) // before the first project there may be none to watch
        this.#watcher = watch(this.#projects.folder, { persistent: false }, () => this.#lookSoon())
        this.#watcher.on('error', logError)
      } catch (error) {
        logError(error)
      }
      await this.#look()
    })
  }

  look(): Promise<void> {
    return this.#oneAtATime(() => this.#look())
  }

  /** Opens a folder wherever it lies: a project, also one that was taken off the list, or a KiCad folder that becomes one. */
  open(path: string): Promise<Project> {
    return this.#oneAtATime(async () => {
      const folder = resolve(path)
      const refuse = (code: string, message: string) => new Refusal(400, code, message)
      if (`${this.#projects.folder}${sep}`.startsWith(folder.endsWith(sep) ? folder : `${folder}${sep}`)) {
        throw refuse('several_projects', 'Your projects lie in this folder. Choose the folder of one of them.')
      }
      const known = await this.#projects.at(folder)
      if (known) return known
      const found: Contents = { folders: [], designs: [] }
      if (!(await lookInto(folder, found))) {
        throw refuse('several_projects', 'There are projects in this folder. Choose the folder of one of them.')
      }
      if (found.designs.length > 0) return this.#makeProject(folder, basename(folder))
      throw refuse('no_design', 'There is no KiCad project in this folder.')
    })
  }

  /** Resolves when no look is under way: what has been seen by now is on the list. */
  settled(): Promise<void> {
    return this.#oneAtATime(() => {})
  }

  close(): void {
    this.#watcher?.close()
    clearInterval(this.#polling)
    clearInterval(this.#waiting)
    clearTimeout(this.#nudge)
  }

  #lookSoon(): void {
    this.#nudge ??= setTimeout(() => {
      this.#nudge = undefined
      this.look().catch(logError)
    }, NUDGE_MS).unref()
  }

  async #look(): Promise<void> {
    const all = await readdir(this.#projects.folder, { withFileTypes: true }).catch(() => [])
    const entries = all.filter(({ name }) => !isPartFile(name))
    const placeOf = ({ name }: { name: string }) => join(this.#projects.folder, name)
    for (const entry of all) if (isPartFile(entry.name)) await removeLeftover(placeOf(entry)).catch(logError)
    const changed = new Set(await this.#projects.takeIn(entries.map(placeOf)))
    for (const entry of entries) {
      const folder = placeOf(entry)
      try {
        if (entry.isDirectory()) await this.#adopt(folder, entry.name)
      } catch (error) {
        console.error(`${folder} can't become a project. ${messageOf(error)}`) // the others are still listed
      }
    }
    const missing = await this.#projects.missing()
    const before = this.#missing ?? missing
    for (const id of [...before, ...missing]) if (before.has(id) !== missing.has(id)) changed.add(id)
    this.#missing = missing
    // A drive can be away for less than the time between two looks. Whoever has missed it is to hear that it is back.
    for (const id of await this.#projects.takeRegained()) changed.add(id)
    this.#tell(changed)
  }

  #tell(changed: Iterable<string>): void {
    for (const projectId of changed) this.#events.emit({ topic: 'project.changed', projectId, paths: [] })
  }

  /** Makes a project of a folder with KiCad files once it has arrived as a whole. */
  async #adopt(folder: string, name: string): Promise<void> {
    if (this.#projects.isBeingMade(folder)) return
    const found: Contents = { folders: [], designs: [] }
    if (!(await lookInto(folder, found))) return
    const arriving = found.designs.length > 0 ? [...found.folders, ...found.designs] : [folder]
    const stats = await Promise.all(arriving.map((path) => stat(path)))
    // A time to come is old: somebody has put the clock back.
    if (stats.some(({ ctimeMs }) => Math.abs(Date.now() - ctimeMs) < SETTLED_MS)) this.#lookSoon()
    else if (found.designs.length > 0) await this.#makeProject(folder, name)
  }

  async #makeProject(folder: string, name: string): Promise<Project> {
    const { project, boards } = await adoptFolder(this.#projects, folder, name)
    const likeliest = likeliestBoard(boards)
    if (likeliest && boards.length > 1) await adoptBoard(this.#projects, project, likeliest)
    return project
  }
}

/**
 * Nobody can be asked which of several boards a folder is about: most likely the newest of those that lie least deep. One
 * where the project's own lies may have been worked on here, and stays.
 */
function likeliestBoard(boards: string[]): string | undefined {
  if (boards.includes(PCB_PATH)) return PCB_PATH
  const depth = (path: string) => path.split('/').length
  const sorted = sortImportedBoards(boards).toSorted((a, b) => depth(a) - depth(b))
  return sorted.find((path) => !isBackupBoard(path)) ?? sorted[0]
}

interface Contents {
  folders: string[]
  /** KiCad's boards and project files. */
  designs: string[]
}

/** Repositories keep their boards some folders down. */
const DEEPEST = 8

/** Gathers what a folder holds. Returns false for one with projects in it: it only keeps them together. */
async function lookInto(folder: string, found: Contents, depth = 0): Promise<boolean> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  if (entries.some(({ name }) => name === MANIFEST)) return false
  found.folders.push(folder)
  for (const entry of entries) {
    const path = join(folder, entry.name)
    if (/\.kicad_(?:pcb|pro)$/.test(entry.name)) found.designs.push(path)
    else if (!entry.isDirectory() || depth === DEEPEST || /^\.|^node_modules$/.test(entry.name)) continue
    else if (!(await lookInto(path, found, depth + 1))) return false
  }
  return true
}
