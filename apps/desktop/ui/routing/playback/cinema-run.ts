import type { CinemaShape, RouteFrame, RouteMeta, RouteResult, RouteRunLine } from '@orvenix/model/routing'

/** A routing run as the page plays it. Records are never changed, so that views see by their identity what is new. */
export interface CinemaRun {
  runId: string
  meta: RouteMeta | null
  /** What the run doesn't change. */
  statics: readonly CinemaShape[]
  /** In the order of their numbers, each of which occurs once. */
  frames: readonly RouteFrame[]
  /** How many frames have made room for later ones. */
  evicted?: number
  result?: RouteResult
}

/** What a frame may show: the rest of a board is fixed. */
export const isRouterCopper = ({ k }: CinemaShape): boolean => k === 'trace' || k === 'via'

export const MAX_FRAMES = 400

export const emptyRun = (runId: string): CinemaRun => ({ runId, meta: null, statics: [], frames: [] })

/** The number of the first frame that the core service is to be asked for. */
export const nextFrameSeq = ({ frames }: CinemaRun): number => (frames.at(-1)?.seq ?? -1) + 1

/** The run with one more line of its recording. How the run has ended comes by another way. */
export function applyLine(run: CinemaRun, line: RouteRunLine): CinemaRun {
  if (line.runId !== run.runId) return run
  if (line.kind === 'meta') return { ...run, meta: line }
  if (line.kind === 'static') return { ...run, statics: line.shapes }
  if (line.kind !== 'frame') return run

  const { frames } = run
  const place = frames.findLastIndex(({ seq }) => seq <= line.seq)
  const before = frames[place]
  if (before?.seq === line.seq) return run
  return { ...run, frames: frames.toSpliced(place + 1, 0, sharing(before, line)) }
}

/** The oldest frames go. Those at which a pass begins and the routing ends stay: they give the film its structure. */
export function capFrames(run: CinemaRun, max = MAX_FRAMES): CinemaRun {
  const excess = run.frames.length - max
  if (excess <= 0) return run
  let dropped = 0
  const frames = run.frames.filter(({ event }) => {
    const stays = event.kind === 'pass-start' || event.kind === 'done' || dropped === excess
    if (!stays) dropped++
    return stays
  })
  return { ...run, frames, evicted: (run.evicted ?? 0) + dropped }
}

/**
 * The frame with the shapes of the one before it where they are the same. Each frame tells of all copper: without this a
 * long run would take hundreds of megabytes.
 */
function sharing(before: RouteFrame | undefined, frame: RouteFrame): RouteFrame {
  if (!before) return frame
  const known = before.shapes
  let byId: Map<number, CinemaShape> | undefined
  let isSame = known.length === frame.shapes.length
  const shapes = frame.shapes.map((shape, index) => {
    const atPlace = known[index]
    const candidate =
      atPlace?.id === shape.id ? atPlace : (byId ??= new Map(known.map((other) => [other.id, other]))).get(shape.id)
    const shared = candidate && isEqual(candidate, shape) ? candidate : shape
    isSame &&= shared === atPlace
    return shared
  })
  return { ...frame, shapes: isSame ? known : shapes }
}

const isEqual = (a: CinemaShape, b: CinemaShape): boolean =>
  a.k === b.k &&
  a.layer === b.layer &&
  a.net === b.net &&
  a.w === b.w &&
  a.pts.length === b.pts.length &&
  a.pts.every((value, index) => value === b.pts[index])
