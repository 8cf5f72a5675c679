import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { changeAfter, EARLIER_FILES, earlierFolder, PCB_PATH } from '@orvenix/model/project-files'
import { ProjectManifest } from '@orvenix/model/projects'
import * as z from 'zod'
import { timestamp } from '../base/clock.ts'
import { logError } from '../base/log-error.ts'
import { Refusal } from '../base/refusal.ts'
import type { NextFiles, Project, ProjectWriter, ReceivedFile } from './project.ts'
import { readManifest } from './projects.ts'
import { recordAt } from './record-file.ts'

/** How many changes can be taken back. */
const MOST = 20

/** What else there is to know of the time before a change. */
const About = z.object({
  /** Files that have come with it. */
  added: z.array(z.string()),
  importedBoard: ProjectManifest.shape.importedBoard,
})
const ABOUT = 'about.json'

/**
 * Puts a tool's files in the place of those that are there: all of them, or none where one can't be saved. The old ones are
 * kept, also those that stay the same, in a folder that is named after what follows. Gives the path of the board there: to
 * work on that takes all of them back.
 */
export async function replaceFiles(
  project: Project,
  writer: ProjectWriter,
  next: string,
  files: NextFiles,
): Promise<string | undefined> {
  const before = new Map<string, Buffer>()
  for (const path of Object.keys(files)) if (await project.find(path)) before.set(path, await project.read(path))
  const changes = Object.entries(files).filter(([path, data]) => {
    const old = before.get(path)
    return data === null ? old : !old?.equals(Buffer.from(data))
  })
  if (changes.length === 0) return undefined

  const folder = `${EARLIER_FILES}/${timestamp().replaceAll(/[:.]/g, '-')}-before-${next}`
  const copies: [string, Uint8Array | string][] = [...before].map(([path, data]) => [`${folder}/${path}`, data])
  if (copies.length > 0) {
    const importedBoard = (await readManifest(project.folder))?.importedBoard
    const added = changes.flatMap(([path]) => (before.has(path) ? [] : [path]))
    copies.push([`${folder}/${ABOUT}`, JSON.stringify({ added, importedBoard }, null, 2)])
  }
  const received: { path: string; file: ReceivedFile | null }[] = []
  const replaced: string[] = []
  try {
    // All of it is on the disk before the first file is replaced: a full one changes nothing.
    for (const [path, data] of [...copies, ...changes]) {
      received.push({ path, file: data === null ? null : await project.receive(path, [Buffer.from(data)]) })
    }
    for (const { path, file } of received) {
      await (file ? writer.write(path, file) : writer.remove(path))
      if (path in files) replaced.push(path)
    }
  } catch (error) {
    for (const path of replaced) {
      await writer.remove(path)
      if (before.has(path)) await writer.move(`${folder}/${path}`, path)
    }
    await rm(join(project.folder, folder), { recursive: true, force: true })
    throw error
  } finally {
    for (const { file } of received) await file?.discard()
  }
  if (copies.length > 0) await forgetOldest(project).catch(logError) // the change is made all the same
  const board = [...before.keys()].find((path) => path.endsWith(PCB_PATH))
  return board && `${folder}/${board}`
}

async function forgetOldest({ folder }: Project): Promise<void> {
  const names = await readdir(join(folder, EARLIER_FILES))
  const kept = names.filter((name) => earlierFolder(`${EARLIER_FILES}/${name}/`)).toSorted()
  for (const name of kept.slice(0, -MOST)) await rm(join(folder, EARLIER_FILES, name), { recursive: true, force: true })
}

/**
 * Puts the files of such a folder back where they lay, and those that later changes of the same board have touched: a board from
 * before a change doesn't fit the sheets from after it. What lies there now is kept in its turn.
 */
export const takeBack = (project: Project, folder: string, board: string) =>
  project.change(async (writer) => {
    if (!(await project.find(board))) {
      throw new Refusal(404, 'not_kept', `${board} is gone. Only the last ${MOST} changes can be taken back.`)
    }
    const kept = new Map<string, string[]>()
    for (const { path } of await project.files()) {
      const own = earlierFolder(path)
      if (own !== undefined && own >= folder) kept.set(own, [...(kept.get(own) ?? []), path])
    }
    const files: NextFiles = {}
    const later: string[] = []
    let about: z.infer<typeof About> | undefined
    for (const [own, paths] of [...kept].toSorted(([a], [b]) => (a < b ? -1 : 1))) {
      if (!paths.includes(own + board.slice(folder.length))) continue
      const known = (await recordAt(project, `${own}/${ABOUT}`, About))?.record
      if (own === folder) about = known
      else later.push(changeAfter(own))
      for (const path of known?.added ?? []) if (!(path in files)) files[path] = null
      for (const path of paths) {
        const name = path.slice(own.length + 1)
        if (name !== ABOUT && !(name in files)) files[name] = await project.read(path)
      }
    }
    const names = Object.keys(files)
    return { files: names, later, kept: await replaceFiles(project, writer, 'taking-back', files), about }
  })
