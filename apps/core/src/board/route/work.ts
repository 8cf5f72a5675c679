import { setImmediate } from 'node:timers/promises'
import { bounds, type Box, grown, type Point } from '@orvenix/common/polygons'
import type { RoutedCopper, RouteStep, Routing } from './routing.ts'

const SLICE_MS = 20
/** In millimetres: wider than half a track with its clearance. */
const ROOM = 2

/** Works off the router's steps. */
export type Run = (steps: Generator<RouteStep | undefined, Routing>) => Promise<Routing>

/** The end of long work. Others get to work in between. */
export async function finished<T>(steps: Generator<undefined, T>): Promise<T> {
  let pause = performance.now() + SLICE_MS
  for (;;) {
    const step = steps.next()
    if (step.done) return step.value
    if (performance.now() < pause) continue
    await setImmediate()
    pause = performance.now() + SLICE_MS
  }
}

/** The same for work that `run` can stop, but whose steps nobody follows. */
export async function tried<T>(run: Run, steps: Generator<undefined, T>): Promise<T> {
  let result: T | undefined
  await run(
    (function* () {
      result = yield* steps
      return { tracks: [], vias: [], nets: [], open: [] }
    })(),
  )
  return result as T
}

/** Where something has been laid or taken away, with the room that zones keep from it. */
export function placesOf({ tracks, vias }: RoutedCopper): Box[] {
  const lines = tracks.flatMap(({ points }) =>
    points.slice(1).map((end, index): Point[] => [points[index] ?? end, end]),
  )
  return [...lines, ...vias.map(({ x, y }): Point[] => [[x, y]])].map((way) => withRoom(bounds([way])))
}

export const withRoom = (box: Box): Box => grown(box, ROOM)
