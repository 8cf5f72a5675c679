import { setImmediate } from 'node:timers/promises'
import { worldPoint } from '@orvenix/common/kicad/pose'
import { child, num } from '@orvenix/common/kicad/tree'
import { encloses, type Point, type Polygon } from '@orvenix/common/polygons'
import { type Areas, asArea, loadAreas, outlinesOf } from './areas.ts'
import type { Outline } from './close-pairs.ts'
import { boardCopper, type Copper, ownClearance } from './copper.ts'
import { holeShape, isBareHole, padOffset } from './pads.ts'
import type { DesignRules } from './rules.ts'
import { boardAreas, type BoardScene, type Zone } from './scene.ts'
import { filled, flatten, type Drawn } from '../shapes.ts'

/** Corners to the full circle of round pads and the ends of tracks. */
const ROUNDNESS = 32
/** In millimetres: what straight lines between the corners of a curve may take away from a clearance. */
const SAFETY = 0.01
const HOLE_CLEARANCE = 0.25

/**
 * The copper with which each zone is to be filled: its whole area as far as it keeps off other nets, joined to its own pads
 * by narrow spokes, so that they can be soldered. Pieces that reach nothing of their net are left out.
 */
export async function fillZones(scene: BoardScene, rules: DesignRules): Promise<Map<Zone, Drawn[]>> {
  const areas = await loadAreas()
  const solid = boardAreas(scene).flatMap(({ edge, holes }) => [
    asArea(edge),
    ...holes.map((hole) => asArea(hole).toReversed()),
  ])
  const board = solid.length > 0 ? areas.grow(solid, -rules.edgeClearance - SAFETY) : undefined
  const copper = boardCopper(scene).filter(({ kind }) => kind !== 'zone')
  const holes = scene.parts
    .flatMap(({ pads }) => pads.flatMap((pad) => (isBareHole(pad) && pad.hole ? [pad.hole] : [])))
    .map((hole) => ({ points: flatten(holeShape(hole).points), radius: 0, filled: true }))

  const fills = new Map<Zone, Drawn[]>()
  const zones = scene.zones.filter(({ keepout }) => keepout.length === 0)
  for (const zone of zones.toSorted((a, b) => b.priority - a.priority)) {
    const clearance = Math.max(rules.of(zone.net).clearance, num(child(zone.node, 'connect_pads') ?? [], 'clearance'))
    const fillLayer = (layer: string) => {
      const onLayer = copper.filter(({ layers }) => layers & (1 << scene.copper.indexOf(layer)))
      const own = onLayer.filter(({ net }) => net === zone.net)
      const above = [...fills].flatMap(([other, drawn]) =>
        other.net === zone.net ? [] : drawn.filter((fill) => fill.layer === layer),
      )
      const away = [
        ...around(areas, holes, HOLE_CLEARANCE),
        ...areas.grow(
          above.map(({ points }) => asArea(flatten(points))),
          clearance + SAFETY,
        ),
        ...onLayer.flatMap((item) => {
          const needed = ownClearance(item) || rules.of(item.net).clearance
          return item.net === zone.net ? [] : around(areas, item.outlines, Math.max(clearance, needed))
        }),
      ]
      const room = areas.combine(
        zone.outlines.map((outline) => asArea(flatten(outline))),
        away,
        board,
      )
      return joinedTo(own, withSpokes(areas, zone, room, own, away), areas).map((points) => {
        return { ...filled(points), layer }
      })
    }
    const fill: Drawn[] = []
    for (const layer of zone.layers) {
      fill.push(...fillLayer(layer))
      await setImmediate() // large boards take a second for a layer
    }
    fills.set(zone, fill)
  }
  return fills
}

/** Everything that is closer to outlines than a distance. */
const around = (areas: Areas, outlines: Outline[], distance: number): Polygon[] =>
  outlines.flatMap(({ points, radius, filled: isFilled }) => {
    const more = radius + distance + SAFETY
    if (isFilled) return areas.grow([asArea(points)], more)
    return outlinesOf([{ points, closed: false, filled: false, width: 2 * more }], ROUNDNESS)
  })

/** The area with gaps around its own pads, which narrow spokes cross wherever they reach it. */
function withSpokes(areas: Areas, zone: Zone, room: Polygon[], own: Copper[], away: Polygon[]): Polygon[] {
  const fill = child(zone.node, 'fill') ?? []
  const [gap, width] = [num(fill, 'thermal_gap', 1, 0.5), num(fill, 'thermal_bridge_width', 1, 0.5)]
  const connection = child(zone.node, 'connect_pads')?.[1]
  const pads = own.filter((item) => {
    if (item.kind !== 'pad' || connection === 'yes') return false
    return connection !== 'thru_hole_only' || item.pad.hole !== undefined
  })
  const open = areas.combine(
    room,
    pads.flatMap(({ outlines }) => around(areas, outlines, gap)),
  )
  const spokes = connection === 'no' ? [] : pads.flatMap((item) => spokesOf(item, gap, width))
  const reaching = spokes.filter(({ points }) => isIn(points[1] as Point, open))
  const joined = areas.combine([...open, ...around(areas, reaching, -SAFETY)], away)
  // What is narrower than the zone allows can't be etched reliably.
  const half = num(zone.node, 'min_thickness', 1, 0.25) / 2
  return areas.grow(areas.grow(joined, -half), half)
}

/** Four ways from the middle of a pad to just beyond the gap around it. */
function spokesOf(item: Copper, gap: number, width: number): Outline[] {
  if (item.kind !== 'pad') return []
  const { pad } = item
  const [x, y] = padOffset(pad.node)
  const end = gap + width / 2
  const [right, down] = [pad.width / 2 + end, pad.height / 2 + end]
  const ends: Point[] = [
    [x + right, y],
    [x - right, y],
    [x, y + down],
    [x, y - down],
  ]
  return ends.map((to) => {
    return { points: [worldPoint(pad, x, y), worldPoint(pad, ...to)], radius: width / 2, filled: false }
  })
}

const isIn = (point: Point, area: Polygon[]) => area.filter((polygon) => encloses(polygon, point)).length % 2 === 1

/** The pieces on which something of the net lies, each as a single outline. */
function joinedTo(own: Copper[], area: Polygon[], areas: Areas): Polygon[] {
  const places = own.flatMap(({ outlines }) => outlines.flatMap(({ points }) => points))
  const centres = own.flatMap((item): Point[] => (item.kind === 'pad' ? [[item.pad.x, item.pad.y]] : []))
  return areas
    .islands(area)
    .filter((island) => [...places, ...centres].some((place) => isIn(place, island)))
    .map(withoutHoles)
}

/** Boards store filled areas without holes: a cut leads from each hole to the edge and back. */
function withoutHoles([edge = [], ...holes]: Polygon[]): Polygon {
  const leftmost = (polygon: Polygon) =>
    polygon.reduce((least, [x], index) => (x < (polygon[least] as Point)[0] ? index : least), 0)
  const begun = holes.map((hole) => {
    const first = leftmost(hole)
    return [...hole.slice(first), ...hole.slice(0, first)]
  })
  const outline = [...edge]
  for (const hole of begun.toSorted((a, b) => (a[0] as Point)[0] - (b[0] as Point)[0])) {
    const start = hole[0] as Point
    const cut = edgeToTheLeft(outline, start)
    if (cut) outline.splice(cut.index, 0, cut.at, ...hole, start, cut.at)
  }
  return outline
}

/** Where a line to the left first meets an outline, and the corner that follows there. */
function edgeToTheLeft(outline: Polygon, [x, y]: Point): { at: Point; index: number } | undefined {
  let [nearest, corner] = [-Infinity, -1]
  let a = outline.at(-1) as Point
  for (let index = 0; index < outline.length; index++) {
    const b = outline[index] as Point
    if (a[1] > y !== b[1] > y) {
      const crossing = a[0] + ((y - a[1]) * (b[0] - a[0])) / (b[1] - a[1])
      if (crossing < x && crossing > nearest) [nearest, corner] = [crossing, index]
    }
    a = b
  }
  return corner < 0 ? undefined : { at: [nearest, y], index: corner }
}
