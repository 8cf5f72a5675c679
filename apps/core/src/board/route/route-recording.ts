import { round } from '@orvenix/common/kicad/tree'
import { bounds, type Box, type Point, wayLength } from '@orvenix/common/polygons'
import { routeFramesPath } from '@orvenix/model/route-runs'
import type { CinemaShape, RouteCinemaLine, RouteProgressEvent, RouteResult } from '@orvenix/model/routing'
import { padShapes } from '../pcb/pads.ts'
import type { RoutedBoard } from './routed-board.ts'
import type { RoutedTrack, RoutedVia, RouteStep, Routing } from './routing.ts'
import type { BoardScene } from '../pcb/scene.ts'
import { flatten } from '../shapes.ts'

/** Recordings count in hundredths of a millimetre. */
const UNITS = 100
/** Each frame holds all copper. Once they hold this many shapes together, they have to keep a distance in time. */
const MANY_SHAPES = 30_000
const DISTANCE_MS = 250

type Shape = Omit<CinemaShape, 'id'>

interface FilmedCopper {
  tracks: RoutedTrack[]
  vias: Omit<RoutedVia, 'drill'>[]
}

/** Writes down the steps of a router for players, as they happen. */
export class RouteRecording {
  readonly #runId: string
  readonly #layers: string[]
  readonly #nets: Map<string, number>
  readonly #write: (line: RouteCinemaLine) => void
  readonly #now: () => number
  readonly #start: number
  #frames = 0
  #shapes = 0
  #last = 0
  #skipped = 0
  #pass = 0
  readonly #ids = new Map<string, number>()
  /** What earlier passes have laid. */
  #kept: CinemaShape[] = []
  #latest: CinemaShape[] = []

  /** `now` gives the time in milliseconds. */
  constructor(runId: string, scene: BoardScene, write: (line: RouteCinemaLine) => void, now = () => performance.now()) {
    this.#runId = runId
    this.#write = write
    this.#now = now
    this.#start = now()
    // The outer ones first: players give the first two the colours that these have everywhere.
    this.#layers = [...new Set([...scene.copper.slice(0, 1), ...scene.copper.slice(-1), ...scene.copper])]
    const names = scene.parts.flatMap(({ pads }) => pads.map(({ net }) => net))
    this.#nets = new Map([...new Set(['', ...names])].map((net, index) => [net, index]))

    const [x1, y1, x2, y2] = cornersOf(scene.box)
    const meta = { router: 'qel_router', bounds: { x1, y1, x2, y2 }, layers: this.#layers, unitsPerMm: UNITS }
    write({ kind: 'meta', runId, ...meta })
    write({ kind: 'static', runId, shapes: this.#static(scene) })
  }

  /** The router begins anew on the board as it is now. Its steps are written down, and handed on as mere pauses. */
  *pass(steps: Generator<RouteStep | undefined, Routing>, onStep?: (step: RouteStep) => void) {
    this.#kept = this.#latest
    this.#frame({ kind: 'pass-start', passNo: ++this.#pass }, { tracks: [], vias: [] })
    for (;;) {
      const step = steps.next()
      if (step.done) {
        this.#latest = [...this.#kept, ...this.#copper(step.value)]
        return step.value
      }
      if (step.value) {
        this.#step(step.value)
        onStep?.(step.value)
      }
      yield
    }
  }

  /** The film ends with the copper that the board has got in the end. */
  end({ nets, open, reasons, laid }: Pick<RoutedBoard, 'nets' | 'open' | 'reasons' | 'laid'>): RouteResult {
    const tracks = laid.tracks.map((track) => ({ ...track, points: flatten(track.points) }))
    this.#latest = this.#leftOf({ tracks, vias: laid.vias })
    this.#frame({ kind: 'done' })
    const [segments, vias] = [laid.tracks.length, laid.vias.length]
    const measures = [
      `${nets.length - open.length} of ${nets.length} nets routed`,
      `${tracks.reduce((sum, { points }) => sum + wayLength(points), 0).toFixed(0)} mm of track in ${segments} segments`,
      `${vias} vias`,
      ...reasons,
    ]
    return {
      runId: this.#runId,
      router: 'qel_router',
      complete: nets.filter((net) => !open.includes(net)),
      open,
      timedOut: false,
      state: open.length === 0 ? 'complete' : segments > 0 ? 'partial' : 'blocked',
      quality: { text: measures.join('\n'), detailPath: routeFramesPath(this.#runId) },
      stats: {
        vias,
        segments,
        wallMs: Math.round(this.#now() - this.#start),
        frames: this.#frames,
        framesThrottled: this.#skipped,
      },
    }
  }

  #step(step: RouteStep) {
    if (this.#shapes > MANY_SHAPES && this.#now() - this.#last < DISTANCE_MS) {
      this.#skipped++
      return
    }
    const [from, to] = [step.from, step.to].map(units) as [Point, Point]
    this.#frame(
      {
        kind: step.kind,
        passNo: this.#pass,
        netNumber: this.#nets.get(step.net),
        status: step.kind === 'attempt' ? undefined : step.routed ? 'routed' : 'open',
        airline: { from: { x: from[0], y: from[1] }, to: { x: to[0], y: to[1] } },
      },
      step,
    )
  }

  #frame(event: RouteProgressEvent, copper?: FilmedCopper) {
    if (copper) this.#latest = [...this.#kept, ...this.#copper(copper)]
    const shapes = this.#latest
    this.#shapes += shapes.length
    this.#last = this.#now()
    const elapsedMs = Math.round(this.#last - this.#start)
    this.#write({ kind: 'frame', runId: this.#runId, seq: this.#frames++, event, elapsedMs, shapes })
  }

  #static({ parts, tracks, vias }: BoardScene): CinemaShape[] {
    const pads = parts.flatMap((part) =>
      part.pads.flatMap((pad): Shape[] => {
        const shapes = padShapes(pad).map((shape) => flatten(shape.points))
        const on = this.#layers.filter((layer) => pad.layers.includes(layer))
        // A drilled pad is on no single layer.
        const layer = on.length === 1 ? this.#layers.indexOf(on[0] as string) : -1
        return shapes.length > 0
          ? [{ k: 'pad', layer, net: this.#nets.get(pad.net) ?? 0, pts: cornersOf(bounds(shapes)) }]
          : []
      }),
    )
    const laid = tracks.map((track) => this.#track({ ...track, points: flatten(track.points) }))
    return [...pads, ...laid, ...vias.map((via) => this.#via(via))].map((shape) => this.#numbered(shape))
  }

  #copper({ tracks, vias }: FilmedCopper): CinemaShape[] {
    const shapes = [...tracks.map((track) => this.#track(track)), ...vias.map((via) => this.#via(via))]
    return shapes.map((shape) => this.#numbered(shape))
  }

  /** What the film shows as far as it is there in the end, and what else there is. */
  #leftOf(copper: FilmedCopper): CinemaShape[] {
    const rest = new Map(
      this.#copper(copper).flatMap((shape) => partsOf(shape).map((part) => [JSON.stringify(part), part])),
    )
    const left = this.#latest.filter((shape) => {
      const parts = partsOf(shape).map((part) => JSON.stringify(part))
      const isThere = parts.every((part) => rest.has(part))
      if (isThere) for (const part of parts) rest.delete(part)
      return isThere
    })
    return [...left, ...[...rest.values()].map((shape) => this.#numbered(shape))]
  }

  /** What is laid again in the same place keeps its number. */
  #numbered(shape: Shape): CinemaShape {
    const key = JSON.stringify(shape)
    const id = this.#ids.get(key) ?? this.#ids.size
    this.#ids.set(key, id)
    return { id, ...shape }
  }

  #track({ layer, net, points, width }: FilmedCopper['tracks'][number]): Shape {
    const place = { layer: this.#layers.indexOf(layer), net: this.#nets.get(net) ?? 0 }
    return { k: 'trace', ...place, pts: points.flatMap(units), w: round(width * UNITS, 0) }
  }

  #via({ x, y, size, net }: FilmedCopper['vias'][number]): Shape {
    const radius = size / 2
    const box = { minX: x - radius, minY: y - radius, maxX: x + radius, maxY: y + radius }
    return { k: 'via', layer: -1, net: this.#nets.get(net) ?? 0, pts: cornersOf(box) }
  }
}

/** The straight parts of a track. Everything else has one. */
const partsOf = ({ k, layer, net, pts, w }: Shape): Shape[] =>
  k === 'trace'
    ? pts.slice(2).flatMap((_, at) => (at % 2 === 0 ? { k, layer, net, pts: pts.slice(at, at + 4), w } : []))
    : [{ k, layer, net, pts }]

/** In recordings y grows upwards. */
const units = ([x, y]: Point): Point => [round(x * UNITS, 0), -round(y * UNITS, 0)]

const cornersOf = ({ minX, minY, maxX, maxY }: Box): [number, number, number, number] => [
  ...units([minX, maxY]),
  ...units([maxX, minY]),
]
