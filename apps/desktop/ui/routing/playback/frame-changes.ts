import type { CinemaShape, RouteFrame } from '@orvenix/model/routing'
import type { CinemaRun } from './cinema-run.ts'

/** For how many frames copper is told from older copper. */
export const RECENT_WINDOW = 6

/** What a frame has changed since another one. */
export interface FrameChange {
  since: RouteFrame | undefined
  newShapes: readonly CinemaShape[]
  /** Whether everything that was there is still there. */
  isSuperset: boolean
}

/** Playing asks for the same frames again and again, and each of them holds all copper. */
const changes = new WeakMap<RouteFrame, FrameChange>()

export function changeSince(since: RouteFrame | undefined, frame: RouteFrame): FrameChange {
  let change = changes.get(frame)
  if (!change || change.since !== since) {
    change = { since, ...difference(since?.shapes ?? [], frame.shapes) }
    changes.set(frame, change)
  }
  return change
}

function difference(before: readonly CinemaShape[], after: readonly CinemaShape[]): Omit<FrameChange, 'since'> {
  // Mostly a router goes on where it was, so that both begin alike.
  let same = 0
  while (same < before.length && before[same]!.id === after[same]?.id) same++
  const [gone, come] = [before.slice(same), after.slice(same)]
  const earlier = new Set(gone.map(({ id }) => id))
  const later = new Set(come.map(({ id }) => id))
  return { newShapes: come.filter(({ id }) => !earlier.has(id)), isSuperset: gone.every(({ id }) => later.has(id)) }
}

/**
 * How many frames ago the newest copper of the frame at the cursor has appeared, by the ids of the shapes: 0 for what this
 * very frame has added.
 */
export function recentShapeAges(run: CinemaRun, cursor: number, window = RECENT_WINDOW): Map<number, number> {
  const ages = new Map<number, number>()
  const frame = run.frames[cursor]
  if (!frame) return ages
  let isGrown = true
  for (let age = 0; age <= window && age <= cursor; age++) {
    const change = changeSince(run.frames[cursor - age - 1], run.frames[cursor - age]!)
    for (const { id } of change.newShapes) if (!ages.has(id)) ages.set(id, age)
    isGrown &&= change.isSuperset
  }
  if (!isGrown) {
    const present = new Set(frame.shapes.map(({ id }) => id))
    for (const id of ages.keys()) if (!present.has(id)) ages.delete(id)
  }
  return ages
}
