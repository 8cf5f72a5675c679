import { worldPoint } from '@orvenix/common/kicad/pose'
import { child, num, val } from '@orvenix/common/kicad/tree'
import { type Point, pointDistance } from '@orvenix/common/polygons'
import type { Outline } from '../close-pairs.ts'
import type { Copper } from '../copper/copper.ts'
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
}

interface Spoke extends Outline {
  points: [middle: Point, end: Point]
}

/** KiCad's numbers for how pads are joined to zones. */
const WAYS: Record<string, string> = { 0: 'no', 1: 'thermal', 2: 'yes', 3: 'thru_hole_only' }
/** With fewer spokes than this, others are tried between them. */
const ENOUGH = 2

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
    return [{ copper, gap, width: way === 'no' ? 0 : Math.min(bridge, pad.width, pad.height) }]
  })
}

/** Whether copper lies between the spokes of a pad, as where the pad was put into an area that was filled before. */
export function lacksGap({ copper: { pad, outlines }, gap }: ThermalPad, isCopper: (place: Point) => boolean): boolean {
  const distance = ([x, y]: Point) =>
    Math.min(
      ...outlines.map(({ points, radius, filled }) => {
        const ends = filled ? [...points, ...points.slice(0, 1)] : points
        return Math.min(...ends.slice(1).map((end, index) => pointDistance([x, y], ends[index] as Point, end))) - radius
      }),
    )
  const [x, y] = padOffset(pad.node)
  const reach = Math.hypot(pad.width, pad.height) / 2 + gap
  const covered = [45, 135, 225, 315].filter((turn) => {
    const radians = ((usualAngle(pad) + turn) * Math.PI) / 180
    const at = (far: number) => worldPoint(pad, x + Math.cos(radians) * far, y + Math.sin(radians) * far)
    // From outside towards the pad, as far as the middle of its gap.
    let far = reach
    while (far > 0 && distance(at(far)) > gap / 2) far -= gap / 8
    return isCopper(at(far))
  })
  return covered.length > 1 // a spoke of another pad may cross one of them
}

/**
 * The ways over the gaps that end on the zone's copper, or on one of another pad that comes towards them. A single one is a poor
 * joint, and better than none.
 */
export function thermalSpokes(
  pads: ThermalPad[],
  isCopper: (place: Point) => boolean,
  isFree: (place: Point) => boolean,
): Spoke[] {
  const facing: Spoke[] = []
  const found = pads.flatMap((thermal) => {
    if (thermal.width === 0) return []
    const usual = usualAngle(thermal.copper.pad)
    const free = (angle: number) =>
      spokes(thermal, angle).filter(({ points: [middle, end] }) =>
        isFree(shortOf(end, middle, (thermal.gap + thermal.width) / 2)),
      )
    const isJoint = ({ points: [, end] }: Spoke) => isCopper(end)
    const own = free(usual)
    facing.push(...own.filter((spoke) => !isJoint(spoke)))
    const joints = own.filter(isJoint)
    return joints.length < ENOUGH ? [...joints, ...free(usual + 45).filter(isJoint)] : joints
  })
  return [...found, ...facing.filter((one) => facing.some((other) => other !== one && areMet(one, other)))]
}

/** Whether two spokes reach each other's ends. */
const areMet = (a: Spoke, b: Spoke) => covers(a, b.points[1]) && covers(b, a.points[1])
const covers = ({ points: [middle, end], radius }: Spoke, place: Point) => pointDistance(place, middle, end) <= radius

/** Of the first spoke, to the pad's own. */
const usualAngle = ({ node }: BoardPad) => num(node, 'thermal_bridge_angle', 1, val(node[3]) === 'circle' ? 45 : 0)

/** A place on the way between two others, at some distance from the first. */
function shortOf([x, y]: Point, [toX, toY]: Point, distance: number): Point {
  const part = distance / Math.hypot(toX - x, toY - y)
  return [x + (toX - x) * part, y + (toY - y) * part]
}

/** Four ways from the middle of a pad to just beyond the gap around it, the first at an angle to the pad's own. */
function spokes({ copper: { pad }, gap, width }: ThermalPad, angle: number): Spoke[] {
  const [x, y] = padOffset(pad.node)
  const isRound = val(pad.node[3]) === 'circle'
  const end = gap + width / 2
  return [0, 90, 180, 270].map((turn) => {
    const radians = ((angle + turn) * Math.PI) / 180
    const [cos, sin] = [Math.cos(radians), Math.sin(radians)]
    // To the edge of the pad, and on over the gap.
    const edge = Math.min(pad.width / Math.abs(cos), pad.height / Math.abs(sin), isRound ? pad.width : Infinity) / 2
    const to = worldPoint(pad, x + cos * (edge + end), y + sin * (edge + end))
    return { points: [worldPoint(pad, x, y), to], radius: width / 2, filled: false }
  })
}
