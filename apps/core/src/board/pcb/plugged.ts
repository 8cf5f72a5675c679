import { bounds, type Box, type Point } from '@orvenix/common/polygons'
import type { PartPinPair } from '@orvenix/model/part-links'
import { partsByOwnName } from './part-names.ts'
import type { BoardScene } from './scene.ts'

/** A part that plugs into one of another board. */
export interface Plug {
  footprint: string
  flipped: boolean
  pins: [number: string, x: number, y: number][]
  /** The room of its board. */
  board: Box
}

export function plugsOf({ parts, box }: BoardScene, refs: string[]): [ref: string, plug: Plug][] {
  const known = partsByOwnName(parts)
  return refs.flatMap((ref) => {
    const part = known.get(ref)
    if (!part) return []
    const pins = part.pads.flatMap(({ number, x, y }): Plug['pins'] => (number ? [[number, x, y]] : []))
    return [[ref, { footprint: part.footprint, flipped: part.flipped, pins, board: box }]]
  })
}

/** In millimetres: as far as a pin may stand beside the middle of its socket. */
const PLAY = 0.3
const [HEADER, SOCKET, LYING] = [/pin_?header/i, /pin_?socket/i, /horizontal|angled/i]

/**
 * Where the second board comes to lie when its plug is put straight onto that of the first one; undefined for plugs that a
 * cable may join.
 */
export function pluggedNote(a: Plug, b: Plug, pairs: PartPinPair[]): string | undefined {
  const names = [a.footprint, b.footprint]
  const isStraight = [HEADER, SOCKET].every((kind) => names.some((name) => kind.test(name) && !LYING.test(name)))
  const [own, others] = [a, b].map(
    ({ pins }) => new Map(pins.map(([number, x, y]): [string, Point] => [number, [x, y]])),
  )
  // Two boards that face each other: one of them is seen from below.
  const side = a.flipped === b.flipped ? -1 : 1
  const joined = pairs.flatMap((pair): [Point, Point][] => {
    const [to, from] = [own?.get(pair.a), others?.get(pair.b)]
    return to && from ? [[to, [side * from[0], from[1]]]] : []
  })
  if (!isStraight || joined.length < 2) return undefined
  const [to, from] = [middle(joined.map(([point]) => point)), middle(joined.map(([, point]) => point))]
  let [dot, cross] = [0, 0]
  for (const [[x, y], [u, v]] of joined) {
    const [dx, dy, du, dv] = [x - to[0], y - to[1], u - from[0], v - from[1]]
    dot += dx * du + dy * dv
    cross += dy * du - dx * dv
  }
  const turn = Math.atan2(cross, dot)
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  const lies = ([u, v]: Point): Point => {
    const [du, dv] = [u - from[0], v - from[1]]
    return [to[0] + cos * du - sin * dv, to[1] + sin * du + cos * dv]
  }
  const isMet = joined.every(([[x, y], point]) => {
    const [nearX, nearY] = lies(point)
    return Math.hypot(nearX - x, nearY - y) <= PLAY
  })
  if (!isMet) return "put straight onto each other, these pins don't meet: turn one part, or put it on the other side"
  const { minX, minY, maxX, maxY } = b.board
  const corners: Point[] = [minX, maxX].flatMap((x) => [minY, maxY].map((y): Point => [side * x, y]))
  const degrees = Math.round((-turn * 180) / Math.PI + 360) % 360
  return `put straight onto each other, the second board lies ${degrees === 0 ? 'straight' : `turned by ${degrees}°`} over ${room(bounds([corners.map(lies)]))} of the first one, which reaches ${room(a.board)}`
}

const middle = (points: Point[]): Point => [
  points.reduce((sum, [x]) => sum + x, 0) / points.length,
  points.reduce((sum, [, y]) => sum + y, 0) / points.length,
]

const room = ({ minX, minY, maxX, maxY }: Box) =>
  `from ${minX.toFixed(1)}, ${minY.toFixed(1)} to ${maxX.toFixed(1)}, ${maxY.toFixed(1)}`
