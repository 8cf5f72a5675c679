import { randomUUID } from 'node:crypto'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { sha256 } from '@orvenix/common/node/sha256'
import { directoryPrefix, ownerOfPath } from '@orvenix/common/project-paths'
import { mapWithLimit } from '@orvenix/common/tasks'
import type { OutputTrashCheck, OutputTrashEntry, OutputTrashResult } from '@orvenix/model/core-answers'
import type { OutputTrashMoveInput } from '@orvenix/model/outputs'
import { BOARD_MODEL_PATH, PCB_SVG_PATH, SCHEMATIC_SVG_PATH } from '@orvenix/model/project-files'
import { receiptPath } from '@orvenix/model/receipts'
import * as z from 'zod'
import { boardDirectories } from './boards.ts'
import { timestamp } from '../base/clock.ts'
import type { Project } from './project.ts'
import { soundRecord } from './record-file.ts'
import { inTime } from './silent-drives.ts'

const TRASH = '.orvenix/trash'
/** The system lets no program open thousands of files at a time. */
const AT_ONCE = 16

/** What lies in the trash isn't made anew for them. */
const VIEWED = [PCB_SVG_PATH, SCHEMATIC_SVG_PATH, BOARD_MODEL_PATH]

const Entry = z.object({ id: z.string(), path: z.string(), size: z.int(), trashedAt: z.string() })

/** Which files are outputs that may go. Everything that isn't made anew by a tool is protected. */
export async function reviewOutputs(project: Project, paths: string[]): Promise<OutputTrashCheck[]> {
  const boards = await boardDirectories(project)
  const now = paths.length > 1 ? await project.look() : project
  return mapWithLimit(paths, AT_ONCE, async (path): Promise<OutputTrashCheck> => {
    const refuse = (reason: string) => ({ path, eligible: false, reason })
    const found = await now.find(path)
    if (!found) return refuse('This file no longer exists.')
    const inBoard = path.slice(directoryPrefix(ownerOfPath(path, boards)?.directory ?? '.').length)
    if (!/^(renders|exports)\//.test(inBoard)) return refuse('Only saved outputs can be moved to the trash.')
    if (path.endsWith('.revision.json')) return refuse('A receipt goes with its output.')
    const contents = await Promise.all([path, receiptPath(path)].map((file) => now.sha256(file)))
    const token = sha256(JSON.stringify([path, ...contents]))
    const reason = VIEWED.includes(inBoard)
      ? 'Views of the board show it, and stay empty until it is restored from Output Trash.'
      : 'It can be restored from Output Trash.'
    return { path, eligible: true, token, reason, size: found.stats.size }
  })
}

/**
 * Moves outputs with their receipts into the trash, if they are still what was reviewed. `isInUse` tells whether something is
 * at work in the project, which may read them or make them anew.
 */
export async function trashOutputs(
  project: Project,
  files: OutputTrashMoveInput['files'],
  isInUse: () => boolean,
): Promise<OutputTrashResult[]> {
  return project.change(async (writer) => {
    const results: OutputTrashResult[] = []
    for (const { path, token } of files) {
      if (isInUse()) {
        results.push({ ok: false, path, reason: 'A running task may be using this file. Wait for it, or cancel it.' })
        continue
      }
      const [check] = await reviewOutputs(project, [path])
      if (check?.token !== token) {
        results.push({ ok: false, path, reason: check?.eligible ? 'The file has changed.' : (check?.reason ?? '') })
        continue
      }
      const id = randomUUID()
      const entry: OutputTrashEntry = { id, path, size: check.size ?? 0, trashedAt: timestamp() }
      await writer.write(`${TRASH}/${id}/entry.json`, JSON.stringify(entry))
      await writer.move(path, `${TRASH}/${id}/output`)
      if (await project.find(receiptPath(path))) await writer.move(receiptPath(path), `${TRASH}/${id}/receipt`)
      results.push({ ok: true, path, id, reason: 'Moved to Output Trash.' })
    }
    return results
  })
}

/** The one moved last first. */
export async function listTrash(project: Project): Promise<OutputTrashEntry[]> {
  const ids = await inTime(project.folder, () => readdir(join(project.folder, TRASH)).catch(() => []))
  const entries = await Promise.all(ids.map((id) => entryOf(project, id)))
  return entries.filter((entry) => !!entry).toSorted((a, b) => (a.trashedAt < b.trashedAt ? 1 : -1))
}

/** Puts outputs back where they were, never over a file that is there by now. */
export async function restoreOutputs(project: Project, ids: string[]): Promise<OutputTrashResult[]> {
  return project.change(async (writer) => {
    const results: OutputTrashResult[] = []
    for (const id of ids) {
      const entry = await entryOf(project, id)
      if (!entry) {
        results.push({ ok: false, path: '', id, reason: 'It is no longer in the trash.' })
        continue
      }
      const { path } = entry
      if (await project.find(path)) {
        results.push({ ok: false, path, id, reason: 'There is a newer file at its place.' })
        continue
      }
      // Another output's may be left at its place, or its own: where the way to the trash or back was interrupted.
      if (await project.find(`${TRASH}/${id}/receipt`)) {
        await writer.remove(receiptPath(path))
        await writer.move(`${TRASH}/${id}/receipt`, receiptPath(path))
      } else if (
        (await project.find(receiptPath(path))) &&
        !(await isReceiptOf(project, receiptPath(path), `${TRASH}/${id}/output`))
      ) {
        await writer.remove(receiptPath(path))
      }
      await writer.move(`${TRASH}/${id}/output`, path)
      await rm(join(project.folder, TRASH, id), { recursive: true })
      results.push({ ok: true, path, id, reason: 'Restored.' })
    }
    return results
  })
}

async function isReceiptOf(project: Project, receipt: string, output: string): Promise<boolean> {
  const { artifactSha256 } = z
    .object({ artifactSha256: z.string().optional() })
    .catch({})
    .parse(
      await project.read(receipt).then(
        (text) => JSON.parse(text.toString()) as unknown,
        () => undefined,
      ),
    )
  return artifactSha256 !== undefined && artifactSha256 === (await project.sha256(output))
}

/**
 * What a crash has left half moved is in the trash only if the output itself has arrived there. An entry that can't be read
 * keeps none of the others from coming back.
 */
async function entryOf(project: Project, id: string): Promise<OutputTrashEntry | undefined> {
  if (!(await project.find(`${TRASH}/${id}/output`))) return undefined
  const entry = await project.read(`${TRASH}/${id}/entry.json`).catch(() => undefined)
  return entry && soundRecord(entry, Entry)
}
