import type { BufferGeometry } from 'three'
import { pointsOf } from './points-of.ts'

/** Points that lie closer than this to each other are one, in the model's unit. */
const GRID = 1e-4

/**
 * The edges at which a body bends by more than an angle, and those with a surface on one side only, as pairs of points. Points
 * and edges are found by hashes of their numbers: with texts, as the library does it, a selection would take seconds.
 */
export function outlineEdges(geometry: BufferGeometry, degrees: number): Float32Array {
  const points = pointsOf(geometry)
  const same = samePoints(points)
  const corners = geometry.index?.array
  const cornerCount = corners?.length ?? same.length
  const bend = Math.cos((degrees * Math.PI) / 180)

  // Each edge waits in the table for the triangle on its other side.
  const size = tableSize(cornerCount)
  const [from, to] = [new Int32Array(size).fill(-1), new Int32Array(size)]
  const waiting = new Int32Array(size)
  const normals = new Float32Array(cornerCount)
  const edges: number[] = []
  const keep = (a: number, b: number) => {
    a *= 3
    b *= 3
    edges.push(points[a]!, points[a + 1]!, points[a + 2]!, points[b]!, points[b + 1]!, points[b + 2]!)
  }
  const meet = (a: number, b: number, triangle: number) => {
    const [low, high] = a < b ? [a, b] : [b, a]
    let slot = mix(Math.imul(low, 73856093) ^ Math.imul(high, 19349663)) & (size - 1)
    while (from[slot] !== -1 && (from[slot] !== low || to[slot] !== high)) slot = (slot + 1) & (size - 1)
    if (from[slot] === -1) {
      from[slot] = low
      to[slot] = high
      waiting[slot] = triangle
      return
    }
    const other = waiting[slot]!
    if (other === -1) return
    waiting[slot] = -1
    const cosine =
      normals[other]! * normals[triangle]! +
      normals[other + 1]! * normals[triangle + 1]! +
      normals[other + 2]! * normals[triangle + 2]!
    if (cosine <= bend) keep(low, high)
  }
  for (let triangle = 0; triangle + 2 < cornerCount; triangle += 3) {
    const a = same[corners ? corners[triangle]! : triangle]!
    const b = same[corners ? corners[triangle + 1]! : triangle + 1]!
    const c = same[corners ? corners[triangle + 2]! : triangle + 2]!
    if (a === b || b === c || c === a) continue
    writeNormal(points, a * 3, b * 3, c * 3, normals, triangle)
    meet(a, b, triangle)
    meet(b, c, triangle)
    meet(c, a, triangle)
  }
  for (let slot = 0; slot < size; slot++) {
    if (from[slot] !== -1 && waiting[slot] !== -1) keep(from[slot]!, to[slot]!)
  }
  return Float32Array.from(edges)
}

/** For each point the first one that lies in the same place. */
function samePoints(points: ArrayLike<number>): Int32Array {
  const count = points.length / 3
  const grid = new Int32Array(points.length)
  for (let at = 0; at < grid.length; at++) grid[at] = Math.round(points[at]! / GRID)
  const size = tableSize(count)
  const table = new Int32Array(size).fill(-1)
  const same = new Int32Array(count)
  for (let point = 0; point < count; point++) {
    const [x, y, z] = [grid[point * 3]!, grid[point * 3 + 1]!, grid[point * 3 + 2]!]
    const hash = Math.imul(x, 73856093) ^ Math.imul(y, 19349663) ^ Math.imul(z, 83492791)
    let slot = mix(hash) & (size - 1)
    for (; ; slot = (slot + 1) & (size - 1)) {
      const other = table[slot]!
      if (other === -1) table[slot] = point
      else if (grid[other * 3] !== x || grid[other * 3 + 1] !== y || grid[other * 3 + 2] !== z) continue
      same[point] = other === -1 ? point : other
      break
    }
  }
  return same
}

function writeNormal(
  points: ArrayLike<number>,
  a: number,
  b: number,
  c: number,
  normals: Float32Array,
  at: number,
): void {
  const [x, y, z] = [points[a]!, points[a + 1]!, points[a + 2]!]
  const [ux, uy, uz] = [points[b]! - x, points[b + 1]! - y, points[b + 2]! - z]
  const [vx, vy, vz] = [points[c]! - x, points[c + 1]! - y, points[c + 2]! - z]
  const [nx, ny, nz] = [uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx]
  const length = Math.sqrt(nx * nx + ny * ny + nz * nz) || 1
  normals[at] = nx / length
  normals[at + 1] = ny / length
  normals[at + 2] = nz / length
}

/** At most half of a table is ever taken. */
const tableSize = (entries: number) => 2 ** Math.ceil(Math.log2(entries * 2 + 2))

const mix = (hash: number) => hash ^ (hash >>> 15)
