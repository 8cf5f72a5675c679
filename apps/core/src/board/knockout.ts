import { apart, bounds, inside, type Box, type Point, type Polygon } from '@orvenix/common/polygons'
import { closedWay, flatten, type Shape } from './shapes.ts'

/** Corners to the full circle at the ends of lines. */
const ROUNDNESS = 8

/** A filled box around a text that leaves the text open. The box lies as the text does; `margin` is how far it reaches beyond. */
export function knockedOut(ink: Shape[], degrees: number, margin: number): Shape[] {
  const areas = ink.filter((shape) => shape.filled).map((shape) => flatten(shape.points))
  const holes = [...areas, ...linesOutline(ink.filter((shape) => !shape.filled))]
  if (holes.length === 0) return []
  const angle = (degrees * Math.PI) / 180
  const turned = (polygon: Polygon, [cos, sin]: Point) =>
    polygon.map(([x, y]): Point => [x * cos - y * sin, x * sin + y * cos])
  const lying: Point = [Math.cos(angle), Math.sin(angle)]
  const { minX, minY, maxX, maxY } = bounds(holes.map((hole) => turned(hole, lying)))
  const box: Polygon = [
    [minX - margin, minY - margin],
    [maxX + margin, minY - margin],
    [maxX + margin, maxY + margin],
    [minX - margin, maxY + margin],
  ]
  return [{ points: turned(box, [lying[0], -lying[1]]), closed: true, filled: true, width: 0, holes }]
}

interface Piece {
  outline: Polygon
  box: Box
  /** Others that may touch it. */
  near: Piece[]
  /** For each edge, the places where it meets other outlines. */
  crossings: { along: number; point: Point }[][]
}

/** The edge of everything that lines cover together, as loops. Strokes of a letter overlap, so each on its own would not do. */
function linesOutline(lines: Shape[]): Polygon[] {
  const pieces: Piece[] = []
  for (const line of lines) {
    const way = closedWay(line)
    for (const [index, end] of way.slice(1).entries()) {
      pieces.push(capsule(way[index] as Point, end, line.width / 2, pieces.length))
    }
  }
  for (let index = 0; index < pieces.length; index++) {
    for (let at = index + 1; at < pieces.length; at++) {
      const piece = pieces[index] as Piece
      const other = pieces[at] as Piece
      if (!apart(piece.box, other.box)) cross(piece, other)
    }
  }
  const next = new Map<Point, Point>()
  for (const piece of pieces) {
    for (const [index, start] of piece.outline.entries()) {
      const end = piece.outline[(index + 1) % piece.outline.length] as Point
      const met = (piece.crossings[index] ?? []).toSorted((a, b) => a.along - b.along).map(({ point }) => point)
      const stops = [start, ...met, end]
      for (const [at, to] of stops.slice(1).entries()) {
        const from = stops[at] as Point
        const middle: Point = [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2]
        if (!piece.near.some(({ outline, box }) => isIn(middle, box) && inside(middle, outline, false)))
          next.set(from, to)
      }
    }
  }
  return loopsOf(next)
}

const isIn = ([x, y]: Point, { minX, minY, maxX, maxY }: Box) => x >= minX && x <= maxX && y >= minY && y <= maxY

/** Whether an edge can reach into a box. Most edges of two lines that touch lie far from each other. */
const reaches = ([x, y]: Point, [toX, toY]: Point, { minX, minY, maxX, maxY }: Box) =>
  (x >= minX || toX >= minX) && (x <= maxX || toX <= maxX) && (y >= minY || toY >= minY) && (y <= maxY || toY <= maxY)

function loopsOf(next: Map<Point, Point>): Polygon[] {
  const loops: Polygon[] = []
  for (let [first] = next.keys(); first !== undefined; [first] = next.keys()) {
    const loop: Polygon = []
    for (let at = first, to = next.get(at); to; to = next.get(at)) {
      next.delete(at)
      loop.push(to)
      at = to
    }
    if (loop.length > 2) loops.push(loop)
  }
  return loops
}

/** A piece of a line with its round ends. Neighbours aren't equally wide, or their edges would lie on each other. */
function capsule([fromX, fromY]: Point, [toX, toY]: Point, half: number, count: number): Piece {
  const radius = half * (1 + ((count * 7) % 101) * 1e-5)
  const along = Math.atan2(toY - fromY, toX - fromX)
  const end = (x: number, y: number, start: number) =>
    Array.from({ length: ROUNDNESS / 2 + 1 }, (_, step): Point => {
      const angle = start + (step * 2 * Math.PI) / ROUNDNESS
      return [x + radius * Math.cos(angle), y + radius * Math.sin(angle)]
    })
  const outline = [...end(toX, toY, along - Math.PI / 2), ...end(fromX, fromY, along + Math.PI / 2)]
  return { outline, box: bounds([outline]), near: [], crossings: outline.map(() => []) }
}

/** Notes where two outlines meet, the same point for both. */
function cross(one: Piece, other: Piece) {
  one.near.push(other)
  other.near.push(one)
  for (const [index, a] of one.outline.entries()) {
    const b = one.outline[(index + 1) % one.outline.length] as Point
    if (!reaches(a, b, other.box)) continue
    for (const [at, c] of other.outline.entries()) {
      const d = other.outline[(at + 1) % other.outline.length] as Point
      if (!reaches(c, d, one.box)) continue
      const [abX, abY, cdX, cdY] = [b[0] - a[0], b[1] - a[1], d[0] - c[0], d[1] - c[1]]
      const area = abX * cdY - abY * cdX
      const [acX, acY] = [c[0] - a[0], c[1] - a[1]]
      const [along, across] = [(acX * cdY - acY * cdX) / area, (acX * abY - acY * abX) / area]
      if (!(along > 0 && along < 1 && across > 0 && across < 1)) continue
      const point: Point = [a[0] + abX * along, a[1] + abY * along]
      one.crossings[index]?.push({ along, point })
      other.crossings[at]?.push({ along: across, point })
    }
  }
}
