import type { CinemaShape, RouteFrame, RouteMeta } from '@orvenix/model/routing'
import { CinemaPainter } from '../../apps/desktop/ui/routing/playback/cinema-painter.ts'
import type { CinemaRun } from '../../apps/desktop/ui/routing/playback/cinema-run.ts'
import { drawCopper, drawRecent } from '../../apps/desktop/ui/routing/playback/run-drawing.ts'
import { computeTransform } from '../../apps/desktop/ui/routing/playback/run-bounds.ts'
import { compare, type Peers } from '../compare.ts'

const [WIDTH, HEIGHT] = [1600, 1000]
const FRAMES = 100
/** Played from the middle of the film on. */
const [FIRST, LAST] = [50, 80]
const BOUNDS = { x1: 0, y1: 0, x2: 16_000, y2: 10_000 }
const META: RouteMeta = {
  kind: 'meta',
  runId: 'r',
  router: '',
  bounds: BOUNDS,
  layers: ['F.Cu', 'B.Cu'],
  unitsPerMm: 100,
}

/** A routing run is played: the last quarter of a board's tracks appears in a hundred frames. */
export default async function playFrames(peers: Peers) {
  for (const total of [2000, 8000]) {
    const tracks = makeTracks(total)
    const upTo = (frame: number) => Math.floor(total * (0.75 + (0.25 * frame) / FRAMES))
    const frames = Array.from({ length: FRAMES }, (_, seq): RouteFrame => {
      const shapes = tracks.slice(0, upTo(seq))
      return { kind: 'frame', runId: 'r', seq, event: { kind: 'attempt' }, elapsedMs: seq, shapes }
    })
    const run: CinemaRun = { runId: 'r', meta: META, statics: [], frames }
    await compare(`A frame of playback, ${total} tracks`, {
      floor: { 'new copper only, two layers copied': playing(newCopperOnly(tracks, upTo)) },
      ours: { 'ui/routing/playback': playing(painter(run)) },
      peers: mapValues(peers['players']?.(tracks, upTo, WIDTH, HEIGHT) ?? {}, (paint) => playing(paint as Paint)),
    })
  }
}

type Paint = (frame: number) => HTMLCanvasElement

const mapValues = <Value, Result>(values: Record<string, Value>, map: (value: Value) => Result) =>
  Object.fromEntries(Object.entries(values).map(([key, value]) => [key, map(value)]))

/** The time of one frame, once the first is painted. */
const playing = (paint: Paint) => () => {
  const settled = (canvas: HTMLCanvasElement) => canvas.getContext('2d')!.getImageData(0, 0, 1, 1) // until it is drawn
  settled(paint(FIRST))
  const start = performance.now()
  for (let frame = FIRST + 1; frame <= LAST; frame++) settled(paint(frame))
  return { ms: (performance.now() - start) / (LAST - FIRST) }
}

const context = (canvas = document.createElement('canvas')) =>
  Object.assign(canvas, { width: WIDTH, height: HEIGHT }).getContext('2d', { willReadFrequently: true })!

function painter(run: CinemaRun): Paint {
  const seen = context()
  const cinema = new CinemaPainter({ statics: context(), copper: context() })
  return (cursor) => {
    cinema.paint(seen, { run, cursor, hiddenLayers: new Set(), view: 'board' })
    return seen.canvas
  }
}

/** What no player can do without. */
function newCopperOnly(tracks: CinemaShape[], upTo: (frame: number) => number): Paint {
  const [seen, ground, copper] = [context(), context(), context()]
  const transform = computeTransform(BOUNDS, WIDTH, HEIGHT)
  const hidden = new Set<number>()
  return (frame) => {
    if (frame === FIRST) copper.clearRect(0, 0, WIDTH, HEIGHT)
    drawCopper(copper, tracks.slice(frame === FIRST ? 0 : upTo(frame - 1), upTo(frame)), transform, hidden)
    seen.drawImage(ground.canvas, 0, 0)
    seen.drawImage(copper.canvas, 0, 0)
    const recent = tracks.slice(upTo(frame - 7), upTo(frame))
    drawRecent(seen, recent, new Map(recent.map(({ id }) => [id, 1])), transform, hidden)
    return seen.canvas
  }
}

/** Short and long ones on two layers, at places that look like chance and are always the same. */
function makeTracks(count: number): CinemaShape[] {
  let state = 1
  const random = (limit: number) => {
    state = (state * 48_271) % 2_147_483_647
    return state % limit
  }
  return Array.from({ length: count }, (_, id): CinemaShape => {
    const [x, y, length] = [random(15_000), random(9000), 50 + random(900)]
    const layer = random(2)
    return { k: 'trace', id, layer, net: 1, pts: layer ? [x, y, x, y + length] : [x, y, x + length, y], w: 20 }
  })
}
