import { inside, type Point, type Polygon, turning } from '@orvenix/common/polygons'
import type { CrossSection, ManifoldToplevel } from 'manifold-3d'
import { closedWay, flatten, isPlace, type Shape } from '../shapes.ts'
import { crossTooOften } from './crossings.ts'

/**
 * Boolean operations and offsets of polygons. A list of polygons is one area: outer edges run one way and holes the other,
 * as `asArea` turns a single polygon and as every answer here has them.
 */
export interface Areas {
  /** Everything that `add` covers, without what `remove` covers, and only inside `within` when that is given. */
  combine(add: Polygon[], remove?: Polygon[], within?: Polygon[]): Polygon[]
  /** The area with everything that lies nearer than `distance`, or without its margin when that is negative. */
  grow(polygons: Polygon[], distance: number): Polygon[]
  /** The parts that hang together, each its outer edge followed by the holes in it. */
  islands(polygons: Polygon[]): Polygon[][]
  /** The same after something was taken away and something else added. */
  mended(polygons: Polygon[], remove: Polygon[], add: Polygon[]): Polygon[][]
  /** Triangles over the corners of all polygons, counted in order. */
  triangulate(polygons: Polygon[]): [number, number, number][]
}

/** What lies closer than this to a straight edge is taken for a part of it. */
const DETAIL = 0.008
/** Corners to the full circle where something grows. */
const ROUNDNESS = 32

let loading: Promise<ManifoldToplevel> | undefined

/** The library for exact solids, which loads on first use. */
export function solids(): Promise<ManifoldToplevel> {
  loading ??= import('manifold-3d').then(async ({ default: load }) => {
    const library = await load()
    library.setup()
    return library
  })
  return loading
}

/** Corners of what it makes may lie beside the true ones by `detail`. */
export async function loadAreas(detail = DETAIL): Promise<Areas> {
  const { CrossSection, triangulate } = await solids()
  return {
    combine(add, remove = [], within) {
      refuseTangles(add, remove, within ?? [])
      // What the library makes lies outside the reach of the garbage collector.
      const made = [new CrossSection(usable(add))]
      const last = () => made.at(-1) as CrossSection
      if (remove.length > 0) made.push(last().subtract(usable(remove)))
      if (within) made.push(last().intersect(usable(within)))
      made.push(last().simplify(detail))
      const polygons = last().toPolygons()
      for (const area of made) area.delete()
      return polygons
    },
    grow(polygons, distance) {
      refuseTangles(polygons)
      const area = new CrossSection(usable(polygons))
      const grown = area.offset(distance, 'Round', 2, ROUNDNESS)
      const simple = grown.simplify(detail / 2)
      const result = simple.toPolygons()
      for (const made of [area, grown, simple]) made.delete()
      return result
    },
    islands(polygons) {
      refuseTangles(polygons)
      const area = new CrossSection(usable(polygons))
      const islands = partsOf(area)
      area.delete()
      return islands
    },
    mended(polygons, remove, add) {
      refuseTangles(polygons, remove, add)
      const [area, gone, more] = [polygons, remove, add].map((each) => new CrossSection(usable(each))) as [
        CrossSection,
        CrossSection,
        CrossSection,
      ]
      const rest = area.subtract(gone)
      const whole = rest.add(more)
      const simple = whole.simplify(detail)
      const islands = partsOf(simple)
      for (const made of [area, gone, more, rest, whole, simple]) made.delete()
      return islands
    },
    triangulate: (polygons) => triangulate(polygons),
  }
}

function partsOf(area: CrossSection): Polygon[][] {
  const parts = area.decompose()
  const islands = parts.map((part) => part.toPolygons().toSorted((a, b) => turning(b) - turning(a)))
  for (const part of parts) part.delete()
  return islands
}

/** The library gives up as a whole on places that are none. */
const usable = (polygons: Polygon[]) =>
  polygons.filter((polygon) => polygon.length > 2 && polygon.every((point) => isPlace(...point)))

/** The library would take minutes and gigabytes for them. */
function refuseTangles(...areas: Polygon[][]) {
  if (crossTooOften(areas.flat())) throw new Error('Shapes of this board cross each other too often to be combined.')
}

/** The library takes areas that run the other way for holes. */
export const asArea = (polygon: Polygon): Polygon => (turning(polygon) < 0 ? polygon.toReversed() : polygon)

/** The outlines of everything that shapes cover; lines become as wide as they are drawn. */
export function outlinesOf(shapes: Shape[], roundness = 8): Polygon[] {
  return shapes.flatMap((shape) => {
    const edge = shape.width > 0 ? closedWay(shape) : []
    const lines = edge.slice(1).map((end, index) => capsule(edge[index] as Point, end, shape.width / 2, roundness))
    if (!shape.filled) return lines
    return [asArea(flatten(shape.points)), ...openings(shape.holes?.map(flatten) ?? []), ...lines]
  })
}

/** Holes as areas take them. What lies within a hole, such as the inside of an O, is solid again. */
const openings = (holes: Polygon[]): Polygon[] =>
  holes.map((hole) => {
    const around = holes.filter((other) => other !== hole && inside(hole[0] as Point, other))
    return around.length % 2 === 0 ? asArea(hole).toReversed() : asArea(hole)
  })

/** A line with round ends. */
function capsule(from: Point, to: Point, radius: number, roundness: number): Polygon {
  const along = Math.atan2(to[1] - from[1], to[0] - from[0])
  const end = ([x, y]: Point, start: number): Polygon =>
    Array.from({ length: roundness / 2 + 1 }, (_, index) => {
      const angle = start + (index * 2 * Math.PI) / roundness
      return [x + radius * Math.cos(angle), y + radius * Math.sin(angle)]
    })
  return [...end(to, along - Math.PI / 2), ...end(from, along + Math.PI / 2)]
}
