import { apart, type Box, boxAround, piecesWithin, type Point } from '@orvenix/common/polygons'
import type { KicadList } from '@orvenix/common/kicad/tree'
import { boxOf, closePairs } from '../pcb/close-pairs.ts'
import { areOne, type Copper } from '../pcb/copper/copper.ts'
import { type JoinedCopper, TOUCHING } from './joints.ts'

/** In millimetres: where something else needs the place of an old track, no more of it goes than such pieces. */
const LENGTH = 0.5

/** A part of a straight track that stays while the rest of it goes. */
export interface KeptTrack {
  node: KicadList
  from: Point
  to: Point
}

type TrackCopper = Extract<Copper, { kind: 'track' }>

/** A board's copper whose loose straight tracks are cut into pieces, as far as they lie in a box. */
export class CutCopper implements JoinedCopper {
  readonly copper: Copper[]
  readonly joints: ReadonlyMap<Copper, readonly Copper[]>
  readonly #cuts: Map<Copper, TrackCopper[]>

  constructor({ copper, joints }: JoinedCopper, room: Box) {
    this.#cuts = new Map(
      copper.flatMap((item): [Copper, TrackCopper[]][] => {
        const pieces = item.kind === 'track' ? piecesOf(item, room) : []
        return pieces.length > 1 ? [[item, pieces]] : []
      }),
    )
    this.copper = copper.flatMap((item): Copper[] => this.#cuts.get(item) ?? [item])
    this.joints = this.#joined(joints)
  }

  /** The tracks and vias to which some pieces belong, and what of these tracks is left. */
  without(gone: ReadonlySet<Copper>): { lifted: KicadList[]; kept: KeptTrack[] } {
    const lifted = [...gone].flatMap((item): KicadList[] =>
      item.kind === 'track' ? [item.track.node] : item.kind === 'via' ? [item.via.node] : [],
    )
    const kept: KeptTrack[] = []
    for (const pieces of this.#cuts.values()) {
      if (!pieces.some((piece) => gone.has(piece))) continue
      let last: KeptTrack | undefined
      for (const piece of pieces) {
        const [from, to] = endsOf(piece)
        if (gone.has(piece)) last = undefined
        else if (last) last.to = to
        else kept.push((last = { node: piece.track.node, from, to }))
      }
    }
    return { lifted: [...new Set(lifted)], kept }
  }

  #joined(joints: JoinedCopper['joints']): Map<Copper, Copper[]> {
    const joined = new Map<Copper, Copper[]>()
    const around = new Set<Copper>()
    for (const [item, others] of joints) {
      const whole = others.filter((other) => !this.#cuts.has(other))
      if (!this.#cuts.has(item)) joined.set(item, whole)
      else for (const other of whole) around.add(other)
    }
    const pieces = [...this.#cuts.values()].flat()
    for (const piece of pieces) joined.set(piece, [])
    const reach = boxAround(pieces.map(boxOf))
    const bodies = [
      ...pieces.map((item) => ({ ...item, item, isPiece: true })),
      ...[...around].map((item) => ({ ...item, outlines: outlinesIn(item, reach), item, isPiece: false })),
    ]
    const pairs = closePairs(bodies, TOUCHING, (a, b) => (a.isPiece || b.isPiece) && areOne(a.item, b.item))
    for (const pair of pairs) {
      if (!pair) continue
      joined.get(pair.a.item)?.push(pair.b.item)
      joined.get(pair.b.item)?.push(pair.a.item)
    }
    return joined
  }
}

/** Filled areas may have a hundred thousand corners, of which few matter. */
const outlinesIn = ({ kind, outlines }: Copper, box: Box) =>
  kind === 'zone'
    ? outlines.flatMap((outline) => piecesWithin(outline.points, box).map((points) => ({ ...outline, points })))
    : outlines

const endsOf = ({ outlines }: TrackCopper): [Point, Point] => {
  const points = outlines[0]?.points ?? []
  return [points[0] as Point, points.at(-1) as Point]
}

function piecesOf(item: TrackCopper, room: Box): TrackCopper[] {
  const { track } = item
  if (track.locked || track.node[0] !== 'segment' || apart(boxOf(item), room)) return [item]
  const [from, to] = endsOf(item)
  const length = Math.hypot(to[0] - from[0], to[1] - from[1])
  const [enter, leave] = stretchWithin(from, to, room)
  // Shorter ones would overlap across a gap as wide as themselves.
  const count = Math.max(1, Math.floor(((leave - enter) * length) / Math.max(LENGTH, 2 * track.width)))
  if (leave <= enter) return [item]
  const inner = Array.from({ length: count + 1 }, (_, index) => enter + ((leave - enter) * index) / count)
  const places = [0, ...inner.filter((place) => place > 1e-6 && place < 1 - 1e-6), 1]
  return places.slice(1).map((end, index): TrackCopper => {
    const points = [places[index] as number, end].map((place): Point => {
      if (place === 0 || place === 1) return place === 0 ? from : to
      return [from[0] + (to[0] - from[0]) * place, from[1] + (to[1] - from[1]) * place]
    })
    return { ...item, outlines: item.outlines.map((outline) => ({ ...outline, points })) }
  })
}

/** Between which parts of its length a line lies in a box. */
function stretchWithin(from: Point, to: Point, { minX, minY, maxX, maxY }: Box): [number, number] {
  let [enter, leave] = [0, 1]
  for (const [axis, least, most] of [
    [0, minX, maxX],
    [1, minY, maxY],
  ] as const) {
    const [start, way] = [from[axis], to[axis] - from[axis]]
    if (way === 0) {
      if (start < least || start > most) return [0, 0]
      continue
    }
    const crossings = [(least - start) / way, (most - start) / way]
    enter = Math.max(enter, Math.min(...crossings))
    leave = Math.min(leave, Math.max(...crossings))
  }
  return [enter, leave]
}
