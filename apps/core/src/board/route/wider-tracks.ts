import { randomUUID } from 'node:crypto'
import { decimal } from '@orvenix/common/kicad/pose'
import { type KicadList, type KicadNode, q } from '@orvenix/common/kicad/tree'
import type { Point } from '@orvenix/common/polygons'
import { type Body, closePairs } from '../pcb/close-pairs.ts'
import {
  areOne,
  bareAround,
  bareHoles,
  boardCopper,
  clearanceBetween,
  type Copper,
  layerBits,
  outlineOf,
  ringOf,
} from '../pcb/copper/copper.ts'
import { edgeLines } from '../pcb/edges.ts'
import type { DesignRules } from '../pcb/rules.ts'
import type { BoardScene } from '../pcb/scene.ts'
import { finished } from './work.ts'

/** In millimetres: each stretch of this length is as wide as it can be. */
const STRETCH = 0.5
/** In how many steps a width grows by a millimetre. */
const STEPS = 20

interface Stretch extends Body {
  of: Extract<Copper, { kind: 'track' }>
  from: Point
  to: Point
  width: number
}

/** What keeps tracks away: copper that stays, holes, and the edge. */
type Neighbour = Body & { gapTo: (track: Copper) => number }

export interface WiderNet {
  /** The lists of tracks in place of each that there was. */
  tracks: Map<KicadNode, KicadList[]>
  /** In millimetres: of all tracks, and of those that are narrower than they were to be, with the narrowest. */
  length: number
  narrow: { length: number; least: number }
}

/**
 * Gives the tracks of a net another width. Where pads and tracks of others are near they become only as wide as there is
 * room, so a wide one still reaches a fine pin; filled areas make room by themselves.
 */
export async function widerTracks(
  scene: BoardScene,
  rules: DesignRules,
  { net, width }: { net: string; width: number },
  /** Without it, all tracks of the net change. */
  isWanted: (track: KicadNode) => boolean = () => true,
): Promise<WiderNet> {
  const copper = boardCopper(scene)
  const own = copper.filter((piece) => piece.kind === 'track').filter((piece) => piece.net === net)
  const stretches = own.filter(({ track }) => isWanted(track.node)).flatMap(stretchesOf)
  const others: Neighbour[] = [
    ...copper
      .filter((piece) => piece.kind !== 'zone' && piece.net !== net)
      .map((piece) => ({ ...piece, gapTo: (track: Copper) => gapBetween(track, piece, rules) })),
    ...bareHoles(scene, rules).map((hole) => ({ ...hole, gapTo: () => hole.clearance })),
    ...edgeLines(scene).map((edge) => ({ layers: -1, outlines: [edge], gapTo: () => rules.edgeClearance })),
    ...keptFree(scene).map((area) => ({ ...area, gapTo: () => 0 })),
  ]
  const widest = new Map(stretches.map((stretch) => [stretch, width]))
  const isOwn = (body: Stretch | Neighbour): body is Stretch => 'of' in body
  const farthest = Math.max(rules.largestClearance, rules.edgeClearance, rules.holeClearance)
  const pairs = closePairs<Stretch | Neighbour>(
    [...stretches, ...others],
    (body) => (isOwn(body) ? width / 2 + farthest : 0),
    (a, b) => isOwn(a) !== isOwn(b),
  )
  await finished(
    (function* () {
      for (const pair of pairs) {
        yield
        if (!pair) continue
        const [stretch, other] = isOwn(pair.a) ? [pair.a, pair.b] : [pair.b, pair.a]
        if (!isOwn(stretch) || isOwn(other)) continue
        const room = Math.floor(2 * (pair.gap - other.gapTo(stretch.of)) * STEPS + 1e-6) / STEPS
        // What is too near already stays as it is.
        const most = Math.max(room, Math.min(stretch.width, width))
        widest.set(stretch, Math.min(most, widest.get(stretch) ?? width))
      }
    })(),
  )
  return written(
    stretches.map((stretch) => ({ ...stretch, width: widest.get(stretch) ?? width })),
    width,
  )
}

/** The edges of areas without tracks. */
const keptFree = ({ zones, copper }: BoardScene): Body[] =>
  zones.flatMap(({ keepout, layers, outlines }) => {
    if (!keepout.includes('tracks')) return []
    const edges = outlines.map((points) => outlineOf({ points, closed: true, filled: false, width: 0 }))
    return [{ layers: layerBits(copper, layers), outlines: edges }]
  })

/** What didn't get its width, for whoever has asked for it. */
export const narrowNote = ({ length, narrow }: WiderNet, width: number): string | undefined =>
  narrow.length > 0.05
    ? `near others, ${narrow.length.toFixed(1)} of ${length.toFixed(1)} mm are narrower than ${width} mm, down to ${narrow.least.toFixed(2)} mm.`
    : undefined

const gapBetween = (track: Copper, other: Copper, rules: DesignRules) =>
  areOne(track, other)
    ? 0
    : Math.max(clearanceBetween(track, other, rules), rules.holeClearance - ringOf(other), bareAround(other))

/** Arcs stay in one piece. */
function stretchesOf(of: Stretch['of']): Stretch[] {
  const { layers, outlines, track } = of
  const points = outlines[0]?.points ?? []
  const [from, to] = [points[0], points.at(-1)]
  if (!from || !to) return []
  const isStraight = points.length === 2
  const count = isStraight ? Math.max(1, Math.ceil(Math.hypot(to[0] - from[0], to[1] - from[1]) / STRETCH)) : 1
  const at = (part: number): Point =>
    part === count ? to : [from[0] + ((to[0] - from[0]) * part) / count, from[1] + ((to[1] - from[1]) * part) / count]
  return Array.from({ length: count }, (_, part) => {
    const way = isStraight ? [at(part), at(part + 1)] : points
    const outline = { points: way, radius: 0, filled: false }
    return { of, from: at(part), to: at(part + 1), width: track.width, layers, outlines: [outline] }
  })
}

function written(stretches: Stretch[], asked: number): WiderNet {
  const joined: Stretch[] = []
  for (const stretch of stretches) {
    const last = joined.at(-1)
    if (last && last.of === stretch.of && Math.abs(last.width - stretch.width) < 1e-6) last.to = stretch.to
    else joined.push({ ...stretch })
  }
  const tracks = new Map<KicadNode, KicadList[]>()
  for (const { of, from, to, width } of joined) {
    const { node } = of.track
    const known = tracks.get(node) ?? []
    const lists: Record<string, KicadList> = {
      start: ['start', ...from.map((value) => decimal(value, 6))],
      end: ['end', ...to.map((value) => decimal(value, 6))],
      width: ['width', decimal(width)],
      ...(known.length > 0 && { uuid: ['uuid', q(randomUUID())], tstamp: ['tstamp', q(randomUUID())] }),
    }
    tracks.set(node, [...known, node.map((item) => lists[typeof item === 'string' ? '' : String(item[0])] ?? item)])
  }
  const lengthOf = (some: Stretch[]) =>
    some.reduce((sum, { from, to }) => sum + Math.hypot(to[0] - from[0], to[1] - from[1]), 0)
  const narrow = joined.filter(({ width }) => width < asked - 1e-6)
  const least = Math.min(...narrow.map(({ width }) => width))
  return { tracks, length: lengthOf(joined), narrow: { length: lengthOf(narrow), least } }
}
