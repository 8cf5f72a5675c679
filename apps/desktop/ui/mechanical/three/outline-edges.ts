import type { BufferGeometry } from 'three'
import { pointsOf } from './points-of.ts'
import { writeNormal } from './triangle-normal.ts'

/** Points that lie closer than this to each other are one, in the model's unit. */
const GRID = 1e-4

/** An edge in the table below: its triangle has found the one on its other side. */
const MET = -1

/**
 * The edges at which a body bends by more than an angle, and those with a surface on one side only, as pairs of points. Points
 * and edges are found by hashes of their numbers: with texts, as the library does it, a selection would take seconds.
 */
export function outlineEdges(geometry: BufferGeometry, degrees: number): Float32Array {
  const points = pointsOf(geometry)
  const same = samePoints(points)
  const corners = geometry.index?.array
  const cornerCount = corners?.length ?? same.length
  const straight = Math.cos((degrees * Math.PI) / 180)

  // Each edge waits in a table for the triangle on its other side.
  const size = tableSize(cornerCount)
  const from = new Int32Array(size).fill(-1)
  const to = new Int32Array(size)
  const waiting = new Int32Array(size)
  const normals = new Float64Array(cornerCount)
  const kept: number[] = []
  for (let triangle = 0; triangle + 2 < cornerCount; triangle += 3) {
    const a = same[corners ? corners[triangle]! : triangle]!
    const b = same[corners ? corners[triangle + 1]! : triangle + 1]!
    const c = same[corners ? corners[triangle + 2]! : triangle + 2]!
    if (a === b || b === c || c === a) continue
    writeNormal(points, a * 3, b * 3, c * 3, normals, triangle)
    for (let side = 0; side < 3; side++) {
      const start = side === 0 ? a : side === 1 ? b : c
      const end = side === 0 ? b : side === 1 ? c : a
      const low = Math.min(start, end)
      const high = Math.max(start, end)
      let slot = mix(Math.imul(low, 73856093) ^ Math.imul(high, 19349663)) & (size - 1)
      while (from[slot] !== -1 && (from[slot] !== low || to[slot] !== high)) slot = (slot + 1) & (size - 1)
      if (from[slot] === -1) {
        from[slot] = low
        to[slot] = high
        waiting[slot] = triangle
        continue
      }
      const other = waiting[slot]!
      if (other === MET) continue
      waiting[slot] = MET
      const cosine =
        normals[other]! * normals[triangle]! +
        normals[other + 1]! * normals[triangle + 1]! +
        normals[other + 2]! * normals[triangle + 2]!
      if (cosine <= straight) kept.push(low, high)
    }
  }
  for (let slot = 0; slot < size; slot++) {
    if (from[slot] !== -1 && waiting[slot] !== MET) kept.push(from[slot]!, to[slot]!)
  }
  const edges = new Float32Array(kept.length * 3)
  for (const [at, point] of kept.entries()) {
    for (let axis = 0; axis < 3; axis++) edges[at * 3 + axis] = points[point * 3 + axis]!
  }
  return edges
}

/** For each point the first one that lies in the same place. */
function samePoints(points: ArrayLike<number>): Int32Array {
  const grid = new Int32Array(points.length)
  for (let at = 0; at < grid.length; at++) grid[at] = Math.round(points[at]! / GRID)
  const count = points.length / 3
  const size = tableSize(count)
  const table = new Int32Array(size).fill(-1)
  const same = new Int32Array(count)
  for (let point = 0; point < count; point++) {
    const x = grid[point * 3]!
    const y = grid[point * 3 + 1]!
    const z = grid[point * 3 + 2]!
    let slot = mix(Math.imul(x, 73856093) ^ Math.imul(y, 19349663) ^ Math.imul(z, 83492791)) & (size - 1)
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

/** At most half of a table is ever taken. */
const tableSize = (entries: number) => 2 ** Math.ceil(Math.log2(entries * 2 + 2))

const mix = (hash: number) => hash ^ (hash >>> 15)
