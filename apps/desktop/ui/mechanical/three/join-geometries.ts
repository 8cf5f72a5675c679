/*
 * Joins placed geometries into one, writing the points of each part straight into arrays sized for
 * the total. Attributes are joined one after another, with positions and directions carried along
 * by the part's matrix, and then the indices are shifted to match. Both steps walk the parts in
 * the same order, since the offsets of points and indices have to agree. Names, item sizes and
 * array types come from the first part alone, so the parts have to be grouped by `layoutOf`
 * beforehand.
 */
import {
  BufferAttribute,
  BufferGeometry,
  type InterleavedBufferAttribute,
  Matrix3,
  type Matrix4,
  type TypedArray,
} from 'three'
import { placePoints } from './place-points.ts'
import { pointsOf } from './points-of.ts'

export interface PlacedGeometry {
  geometry: BufferGeometry
  /**
   * Leads from the geometry's own coordinates to those of the joined one. A negative determinant
   * means that it mirrors.
   */
  matrix: Matrix4
}

/** Which attributes a geometry has: only those with the same can be joined. */
export const layoutOf = ({ attributes }: BufferGeometry): string =>
  Object.entries(attributes)
    .map(([name, { itemSize, normalized, array }]) => [name, itemSize, normalized, array.constructor.name].join(':'))
    .toSorted()
    .join()

/**
 * One geometry out of several that have the same attributes, each where its matrix puts it. Those that a matrix mirrors keep
 * their outside out. Nothing is copied twice: such models have millions of points.
 */
export function joinGeometries(parts: readonly PlacedGeometry[]): BufferGeometry {
  const joined = new BufferGeometry()
  const counts = parts.map(({ geometry }) => geometry.getAttribute('position').count)
  const total = counts.reduce((sum, count) => sum + count, 0)
  // There has to be at least one part: an empty list fails here.
  for (const name of Object.keys(parts[0]!.geometry.attributes)) {
    joined.setAttribute(name, joinAttributes(name, parts, total))
  }
  const index = joinIndices(parts, counts, total)
  if (index) joined.setIndex(index)
  joined.computeBoundingBox()
  joined.computeBoundingSphere()
  return joined
}

function joinAttributes(name: string, parts: readonly PlacedGeometry[], total: number): BufferAttribute {
  const { itemSize, normalized, array } = parts[0]!.geometry.getAttribute(name)
  // Moved points and unit directions are fractions, which an integer array would cut off, so these
  // three become plain floats.
  const isPlaced = name === 'position' || name === 'normal' || name === 'tangent'
  const Values = (isPlaced ? Float32Array : array.constructor) as new (length: number) => TypedArray
  const joined = new BufferAttribute(new Values(total * itemSize), itemSize, normalized && !isPlaced)
  let at = 0
  for (const { geometry, matrix } of parts) {
    const source = geometry.getAttribute(name)
    if (name === 'position') placePoints(pointsOf(geometry), matrix, joined.array as Float32Array, at * itemSize)
    else copyValues(source, joined, at)
    if (name === 'normal' || name === 'tangent') turnDirections(joined, at, source.count, matrix, name === 'normal')
    at += source.count
  }
  return joined
}

function copyValues(source: BufferAttribute | InterleavedBufferAttribute, target: BufferAttribute, at: number) {
  // Only a plain attribute can be copied as a block. Interleaved ones share their array with
  // others, and normalized integers have to be decoded on the way into floats, as `getComponent`
  // does.
  if ('isBufferAttribute' in source && source.normalized === target.normalized) {
    target.array.set(source.array, at * target.itemSize)
    return
  }
  for (let point = 0; point < source.count; point++) {
    for (let axis = 0; axis < target.itemSize; axis++) {
      target.setComponent(at + point, axis, source.getComponent(point, axis))
    }
  }
}

/** Normals stay square to their surface. Tangents go along with it, and tell in a fourth number whether it is mirrored. */
function turnDirections(
  { array, itemSize }: BufferAttribute,
  from: number,
  count: number,
  matrix: Matrix4,
  isNormal: boolean,
) {
  const turn = isNormal ? new Matrix3().getNormalMatrix(matrix) : new Matrix3().setFromMatrix4(matrix)
  const [a, b, c, d, e, f, g, h, i] = turn.elements
  const isMirrored = matrix.determinant() < 0
  for (let at = from * itemSize; at < (from + count) * itemSize; at += itemSize) {
    const x = a * array[at]! + d * array[at + 1]! + g * array[at + 2]!
    const y = b * array[at]! + e * array[at + 1]! + h * array[at + 2]!
    const z = c * array[at]! + f * array[at + 1]! + i * array[at + 2]!
    // A direction of zero length stays zero instead of becoming NaN.
    const length = Math.sqrt(x * x + y * y + z * z) || 1
    array[at] = x / length
    array[at + 1] = y / length
    array[at + 2] = z / length
    if (itemSize === 4 && isMirrored) array[at + 3]! *= -1
  }
}

function joinIndices(parts: readonly PlacedGeometry[], counts: number[], total: number): BufferAttribute | undefined {
  const mirrored = parts.map(({ matrix }) => matrix.determinant() < 0)
  // A mirrored part needs an index even if no part had one, because its triangles are turned round
  // there.
  if (!mirrored.includes(true) && !parts.some(({ geometry }) => geometry.index)) return undefined
  const length = parts.reduce((sum, { geometry }, part) => sum + (geometry.index?.count ?? counts[part]!), 0)
  // 65,535 points have 65,534 as their highest index, which fits into 16 bits.
  const index = total > 65_535 ? new Uint32Array(length) : new Uint16Array(length)
  let [at, first] = [0, 0]
  for (const [part, { geometry }] of parts.entries()) {
    const own = geometry.index?.array
    const end = at + (own?.length ?? counts[part]!)
    const begin = at
    // After a part of 3 points, the next part's index 0 becomes 3. A part without an index counts
    // its points in order.
    for (; at < end; at++) index[at] = first + (own ? own[at - begin]! : at - begin)
    if (mirrored[part]) reverseTriangles(index, begin, end)
    first += counts[part]!
  }
  return new BufferAttribute(index, 1)
}

/**
 * 0, 1, 2 becomes 0, 2, 1: the same triangle wound the other way, which undoes the flip that
 * mirroring gave it.
 */
function reverseTriangles(index: Uint32Array | Uint16Array, begin: number, end: number) {
  for (let at = begin; at + 2 < end; at += 3) {
    const second = index[at + 1]!
    index[at + 1] = index[at + 2]!
    index[at + 2] = second
  }
}
