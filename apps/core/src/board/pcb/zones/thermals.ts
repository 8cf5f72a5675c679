import { worldPoint } from '@orvenix/common/kicad/pose'
import { child, num, val } from '@orvenix/common/kicad/tree'
import { type Point, pointDistance } from '@orvenix/common/polygons'
import { boxOf, type Outline } from '../close-pairs.ts'
import type { Copper } from '../copper/copper.ts'
import { reaches } from '../copper/loose-ends.ts'
import { type BoardPad, padOffset } from '../pads.ts'
import type { Zone } from '../scene.ts'

/**
 * Thermal relief: a pad in a zone of its net with a gap around it, so that the copper doesn't carry off all heat when it is
 * soldered.
 */
export interface ThermalPad {
  copper: Extract<Copper, { kind: 'pad' }>
  gap: number
  /** Of the spokes that cross the gap; 0 without any. */
  width: number
  /** From the pad's edge to the end of these, as KiCad has them: in copper that is no narrower than the zone allows. */
  reach: number
}

interface Spoke extends Outline {
  points: [middle: Point, end: Point]
}

/** KiCad's numbers for how pads are joined to zones. */
const WAYS: Record<string, string> = { 0: 'no', 1: 'thermal', 2: 'yes', 3: 'thru_hole_only' }
const ROUNDING = 1e-6
/** In millimetres, also beside pads without any gap. */
const LEAST_STEP = 0.01
/** In millimetres: only pads in damaged files reach farther. */
const FARTHEST = 1000
/** With fewer spokes than this, others are tried between them, unless these are too few as well. */
const ENOUGH = 2

export const minThickness = ({ node }: Zone): number => num(node, 'min_thickness', 1, 0.25)

/** Those of a zone's own pads that aren't simply covered by its copper. Pad and footprint can say so for themselves. */
export function thermalPads(zone: Zone, own: Copper[]): ThermalPad[] {
  const fill = child(zone.node, 'fill') ?? []
  const usual = val(child(zone.node, 'connect_pads')?.[1])
  return own.flatMap((copper): ThermalPad[] => {
    if (copper.kind !== 'pad') return []
    const { pad, part } = copper
    const told = child(pad.node, 'zone_connect') ?? child(part.node, 'zone_connect')
    const way = (told && WAYS[val(told[1])]) ?? usual
    if (way === 'yes' || (way === 'thru_hole_only' && !pad.hole)) return []
    const gap = num(pad.node, 'thermal_gap', 1, num(fill, 'thermal_gap', 1, 0.5))
    const bridge = num(pad.node, 'thermal_bridge_width', 1, num(fill, 'thermal_bridge_width', 1, 0.5))
    const reach = gap + minThickness(zone) / 2
    return [{ copper, gap, width: way === 'no' ? 0 : Math.min(bridge, pad.width, pad.height), reach }]
  })
}

/** Whether copper lies between the spokes of a pad, as where the pad was put into an area that was filled before. */
export function lacksGap({ copper, gap }: ThermalPad, isCopper: (place: Point) => boolean): boolean {
  const { pad } = copper
  // From outside towards the pad, as far as the middle of its gap.
  const covered = [45, 135, 225, 315].filter((turn) => isCopper(placeBeside(copper, usualAngle(pad) + turn, gap / 2)))
  return covered.length > 1 // a spoke of another pad may cross one of them
}

/** The place in a direction from a pad's middle that lies at some distance from its edge. */
function placeBeside(copper: ThermalPad['copper'], angle: number, distance: number): Point {
  const { pad } = copper
  const [x, y] = padOffset(pad.node)
  const radians = (angle * Math.PI) / 180
  const at = (far: number) => worldPoint(pad, x + Math.cos(radians) * far, y + Math.sin(radians) * far)
  const { minX, minY, maxX, maxY } = boxOf(copper)
  let far = Math.min(Math.hypot(maxX - minX, maxY - minY) + distance, FARTHEST)
  while (far > 0 && distanceTo(copper, at(far)) > distance) far -= Math.max(distance / 4, LEAST_STEP)
  return at(far)
}

/** How far a place lies from the edge of a pad. */
function distanceTo({ outlines }: Copper, place: Point): number {
  return Math.min(
    ...outlines.map(({ points, radius, filled }) => {
      const ends = filled ? [...points, ...points.slice(0, 1)] : points
      return Math.min(...ends.slice(1).map((end, index) => pointDistance(place, ends[index] as Point, end))) - radius
    }),
  )
}

/**
 * The ways over the gaps that end on the zone's copper, or on one of another pad that comes towards them. A single one is a poor
 * joint, and better than none.
 */
export function thermalSpokes(
  pads: ThermalPad[],
  isCopper: (place: Point) => boolean,
  isFree: (place: Point) => boolean,
  /** Whether a place lies in the zone, but not in the part of it that is filled: a spoke may lead there, too. */
  isHidden: (place: Point) => boolean,
): Spoke[] {
  const joined = pads.filter(({ width }) => width > 0)
  const free = (pad: ThermalPad, angle: number) => spokes(pad, angle).filter((spoke) => isFree(halfWay(spoke, pad)))
  const usual = new Map(joined.map((pad) => [pad, free(pad, usualAngle(pad.copper.pad))]))
  const isJoint = ({ points: [, end] }: Spoke) => isCopper(end)
  // On a larger pad that covers them they join nothing, and KiCad reports pads with a single one.
  const isOnPad = ({ points }: Spoke) => pads.some(({ copper }) => points.every((place) => reaches(copper, place, 0)))
  const facing = [...usual.values()].flat().filter((spoke) => !isJoint(spoke) && !isOnPad(spoke))
  return joined.flatMap((pad) => {
    const found = usual.get(pad)!.filter((one) => isJoint(one) || facing.some((other) => areMet(one, other)))
    const isSeen = spokes(pad, usualAngle(pad.copper.pad)).every(({ points: [, end] }) => !isHidden(end))
    if (found.length >= ENOUGH || !isSeen) return found
    // Across the gap of another pad, they would shut that between two of its own.
    const isApart = (place: Point) => joined.every((one) => one === pad || distanceTo(one.copper, place) > one.gap)
    const others = free(pad, usualAngle(pad.copper.pad) + 45)
    const more = others.filter((spoke) => isJoint(spoke) && isApart(halfWay(spoke, pad)))
    return found.length + more.length < ENOUGH ? found : [...found, ...more]
  })
}

/** Whether two spokes reach each other's ends. One that leads on behind the middle of the other pad doesn't join it, says KiCad. */
const areMet = (a: Spoke, b: Spoke) => a !== b && covers(a, b.points[1]) && covers(b, a.points[1])
const covers = ({ points: [[x, y], [toX, toY]], radius }: Spoke, [atX, atY]: Point) => {
  const [dx, dy] = [toX - x, toY - y]
  const along = ((atX - x) * dx + (atY - y) * dy) / (dx ** 2 + dy ** 2)
  return along > -ROUNDING && along < 1 + ROUNDING && pointDistance([atX, atY], [x, y], [toX, toY]) <= radius
}

/** The middle of the gap that a spoke crosses. */
const halfWay = ({ points: [middle, end] }: Spoke, { gap, reach }: ThermalPad) => shortOf(end, middle, reach - gap / 2)

/** Of the first spoke, to the pad's own. */
const usualAngle = ({ node }: BoardPad) => {
  const isRound = [node[3], child(child(node, 'options') ?? [], 'anchor')?.[1]].map(val).includes('circle')
  return num(node, 'thermal_bridge_angle', 1, isRound ? 45 : 0)
}

/** A place on the way between two others, at some distance from the first. */
function shortOf([x, y]: Point, [toX, toY]: Point, distance: number): Point {
  const part = distance / Math.hypot(toX - x, toY - y)
  return [x + (toX - x) * part, y + (toY - y) * part]
}

/** Four ways from the middle of a pad to just beyond the gap around it, the first at an angle to the pad's own. */
function spokes({ copper, width, reach }: ThermalPad, angle: number): Spoke[] {
  const { pad } = copper
  const [x, y] = padOffset(pad.node)
  const isRound = val(pad.node[3]) === 'circle'
  return [0, 90, 180, 270].map((turn) => {
    if (val(pad.node[3]) === 'custom') {
      const points: Spoke['points'] = [worldPoint(pad, x, y), placeBeside(copper, angle + turn, reach)]
      return { points, radius: width / 2, filled: false }
    }
    const radians = ((angle + turn) * Math.PI) / 180
    const [cos, sin] = [Math.cos(radians), Math.sin(radians)]
    // To the edge of the pad, and on over the gap.
    const edge = Math.min(pad.width / Math.abs(cos), pad.height / Math.abs(sin), isRound ? pad.width : Infinity) / 2
    const to = worldPoint(pad, x + cos * (edge + reach), y + sin * (edge + reach))
    return { points: [worldPoint(pad, x, y), to], radius: width / 2, filled: false }
  })
}
