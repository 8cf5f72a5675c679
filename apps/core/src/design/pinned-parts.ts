import { worldPoint } from '@orvenix/common/kicad/pose'
import type { CommentAnchor } from '@orvenix/model/comments'
import { PCB_PATH } from '@orvenix/model/project-files'
import * as z from 'zod'
import { LatestAnswers } from '../base/latest-answers.ts'
import type { PartPlace } from '../board/pcb/part-places.ts'
import { inWorker } from '../heavy/in-worker.ts'
import type { Board } from '../projects/boards.ts'

/** The part that a comment is pinned to, as it stood then. The place on the board alone would stay when the part is moved. */
export const PinnedPart = z.object({
  uuid: z.string(),
  ref: z.string(),
  x: z.number(),
  y: z.number(),
  angle: z.number(),
  flipped: z.boolean(),
})
export type PinnedPart = z.infer<typeof PinnedPart>

/** The one that the comment names, else the smallest that lies under it. */
export async function pinnedPart(board: Board, anchor: CommentAnchor): Promise<PinnedPart | undefined> {
  const at = placeOf(anchor)
  if (!at) return undefined
  const parts = await partsOf(board)
  const under = parts
    .filter(({ box }) => at.x >= box.minX && at.x <= box.maxX && at.y >= box.minY && at.y <= box.maxY)
    .toSorted((a, b) => areaOf(a) - areaOf(b))
  const part = anchor.ref ? parts.find(({ ref }) => ref === anchor.ref) : under[0]
  return part && PinnedPart.parse(part)
}

const areaOf = ({ box }: PartPlace) => (box.maxX - box.minX) * (box.maxY - box.minY)

/** Finds where on the board as it is now a comment belongs that was pinned to a part. */
export async function partFollower(
  board: Board,
): Promise<(anchor: CommentAnchor, pinned: PinnedPart | undefined) => CommentAnchor> {
  const parts = await partsOf(board)
  const byId = new Map(parts.map((part) => [part.uuid, part]))
  return (anchor, pinned) => {
    const at = placeOf(anchor)
    if (!at || !pinned) return anchor
    // A part that was exchanged has another id.
    const part = byId.get(pinned.uuid) ?? parts.find(({ ref }) => ref === pinned.ref)
    return part && hasMoved(pinned, part) ? placedAt(anchor, follow(at, pinned, part)) : anchor
  }
}

const hasMoved = (before: PinnedPart, now: PinnedPart) =>
  (['x', 'y', 'angle', 'flipped'] as const).some((key) => before[key] !== now[key])

function follow({ x, y }: { x: number; y: number }, before: PinnedPart, now: PinnedPart): [number, number] {
  const [ownX, ownY] = worldPoint({ x: 0, y: 0, angle: -before.angle }, x - before.x, y - before.y)
  // On the other side everything of a part is mirrored at its own x axis.
  return worldPoint(now, ownX, before.flipped === now.flipped ? ownY : -ownY)
}

/** In the board's millimetres, as far as these are known. */
function placeOf({ view, coordinateSystem, x, y, xMm = x, yMm = y }: CommentAnchor) {
  const isOnBoard = view === 'pcb' && coordinateSystem === 'kicad-pcb-mm'
  return isOnBoard && xMm !== undefined && yMm !== undefined ? { x: xMm, y: yMm } : undefined
}

function placedAt(anchor: CommentAnchor, place: [number, number]): CommentAnchor {
  const [x, y] = place.map((value) => Math.round(value * 1e6) / 1e6) as [number, number]
  return {
    ...anchor,
    ...(anchor.x !== undefined && { x, y }),
    ...(anchor.xMm !== undefined && { xMm: x, yMm: y }),
  }
}

/** By the hash of their board: its comments are listed more often than it is saved. */
const known = new LatestAnswers<PartPlace[]>(8)

async function partsOf(board: Board): Promise<PartPlace[]> {
  const saved = await board.project.sha256(board.prefix + PCB_PATH)
  if (!saved) return []
  const found = known.get(saved)
  if (found) return found
  const { data, sha256 } = await board.read(PCB_PATH) // which may have been saved anew since
  // A comment outlives a damaged board.
  const reading = inWorker('partPlaces', { data }, new AbortController().signal, { leaves: data }).catch(() => [])
  return known.keep(sha256, reading)
}
