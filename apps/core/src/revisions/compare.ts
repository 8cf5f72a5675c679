import { messageOf } from '@orvenix/common/message-of'
import { createTaskQueue } from '@orvenix/common/tasks'
import type { BoardView, ChangeCounts, RevisionComparison } from '@orvenix/model/board-workspace'
import { LatestAnswers } from '../base/latest-answers.ts'
import { isOwnName } from '../board/pcb/drawn-parts.ts'
import { markedDrawing } from '../board/revisions/marked-drawing.ts'
import { changeCounts, partChanges } from '../board/revisions/part-changes.ts'
import { inWorker } from '../heavy/in-worker.ts'
import type { Revision } from './revisions.ts'

/** Reads revisions, each once: the latest answers are kept. */
function readings<Reading>(most: number, read: (revision: Revision) => Promise<Reading>) {
  const known = new LatestAnswers<Reading>(most)
  return (revision: Revision) => known.get(revision.content) ?? known.keep(revision.content, read(revision))
}

// Whoever asks for a reading while it is under way shares it, so it goes on when one of them gives up.
const NEVER = new AbortController().signal

/**
 * One after another in the same thread, which knows what they have in common with the revision before. Each is fetched when
 * its turn comes: together the boards of a long history would take all memory.
 */
const [viewing, listing] = [createTaskQueue(), createTaskQueue()]
export const viewOf = readings(6, (revision) =>
  viewing(async () => inWorker('viewBoard', { data: await revision.read() }, NEVER)),
)
export const partsOf = readings(200, (revision) =>
  listing(async () => inWorker('listParts', { data: await revision.read() }, NEVER)),
)

/** How many parts have changed between two revisions. */
export async function countChanges(older: Revision, newer: Revision): Promise<ChangeCounts> {
  if (older.content === newer.content) return changeCounts([])
  return changeCounts(partChanges(await partsOf(older), await partsOf(newer)))
}

/** Why a revision can't be compared with others; undefined when it can. */
export const problemOf = (revision: Revision, name: string): Promise<string | undefined> =>
  partsOf(revision).then(
    () => undefined,
    (error) => whyUnread(name, error),
  )

/** Why a board or a revision can't be read, in words that name it. */
export function whyUnread(name: string, error: unknown): string {
  const reason = messageOf(error)
  return reason.includes(name) ? reason : `${name}: ${reason}`
}

export async function compareRevisions(
  older: Revision,
  newer: Revision,
  drawings: boolean,
): Promise<RevisionComparison> {
  const read = (revision: Revision) =>
    viewOf(revision).catch((error) => {
      throw new Error(whyUnread(revision.title, error))
    })
  const [from, to] = await Promise.all([read(older), read(newer)])
  const changes = partChanges(from.compared, to.compared)
  const shown = ({ title }: Revision, { size, parts, drawing }: typeof from, side: 'fromRef' | 'toRef') => ({
    label: title,
    size,
    parts: drawings ? parts : [],
    ...(drawings && { drawing: markedDrawing(drawing, changes, side) }),
  })
  return {
    summary: changeCounts(changes),
    changes,
    copper: { tracksAdded: countNew(from.tracks, to.tracks), tracksRemoved: countNew(to.tracks, from.tracks) },
    from: shown(older, from, 'fromRef'),
    to: shown(newer, to, 'toRef'),
  }
}

/** The parts of a board that somebody can mean by their references: no logos or marks, and no second part of a reference. */
export const partsToAskFor = async (revision: Revision): Promise<BoardView['parts']> =>
  (await viewOf(revision)).parts.filter(({ ref }) => isOwnName(ref))

/** A board and its drawing, which marks what has changed since an earlier revision. */
export async function drawingSince(older: Revision | undefined, newer: Revision): Promise<BoardView> {
  const { drawing, compared } = await viewOf(newer)
  const parts = await partsToAskFor(newer)
  // One that can't be read is told of in the board's history.
  const before = older && older.content !== newer.content && (await partsOf(older).catch(() => undefined))
  if (!before) return { parts, drawing }
  const marked = markedDrawing(drawing, partChanges(before, compared), 'toRef')
  return { parts, drawing: marked, baseline: { ref: older.ref, label: older.title } }
}

function countNew(before: string[], after: string[]): number {
  const known = new Set(before)
  return after.filter((text) => !known.has(text)).length
}
