import {
  BufferAttribute,
  BufferGeometry,
  type InterleavedBufferAttribute,
  Matrix3,
  Matrix4,
  type TypedArray,
} from 'three'

type Attribute = BufferAttribute | InterleavedBufferAttribute

export interface PlacedGeometry {
  geometry: BufferGeometry
  matrix: Matrix4
}

/**
 * One geometry out of several that have the same attributes, each where its matrix puts it. Those that a matrix mirrors keep
 * their outside out. Nothing is copied twice: such models have millions of points.
 */
export function joinGeometries(parts: readonly PlacedGeometry[]): BufferGeometry {
  const joined = new BufferGeometry()
  const counts = parts.map(({ geometry }) => geometry.getAttribute('position').count)
  const total = counts.reduce((sum, count) => sum + count, 0)
  for (const [name, like] of Object.entries(parts[0]!.geometry.attributes)) {
    const isPlaced = name === 'position' || name === 'normal' || name === 'tangent'
    const Values = (isPlaced ? Float32Array : like.array.constructor) as new (length: number) => TypedArray
    const target = new BufferAttribute(new Values(total * like.itemSize), like.itemSize, !isPlaced && like.normalized)
    let at = 0
    for (const { geometry, matrix } of parts) {
      const source = geometry.getAttribute(name)
      copyValues(source, target, at)
      if (name === 'position') placePoints(target, at, source.count, matrix)
      else if (isPlaced) turnDirections(target, at, source.count, name === 'normal', matrix)
      at += source.count
    }
    joined.setAttribute(name, target)
  }
  const index = joinIndices(parts, counts, total)
  if (index) joined.setIndex(index)
  joined.computeBoundingBox()
  joined.computeBoundingSphere()
  return joined
}

function copyValues(source: Attribute, target: BufferAttribute, at: number) {
  const isSame = 'isBufferAttribute' in source && source.normalized === target.normalized
  if (isSame) {
    target.array.set((source as BufferAttribute).array, at * target.itemSize)
    return
  }
  for (let point = 0; point < source.count; point++) {
    for (let axis = 0; axis < target.itemSize; axis++) {
      target.setComponent(at + point, axis, source.getComponent(point, axis))
    }
  }
}

function placePoints({ array }: BufferAttribute, from: number, count: number, { elements }: Matrix4) {
  const [a, b, c, , d, e, f, , g, h, i, , u, v, w] = elements
  for (let at = from * 3; at < (from + count) * 3; at += 3) {
    const [x, y, z] = [array[at]!, array[at + 1]!, array[at + 2]!]
    array[at] = a * x + d * y + g * z + u
    array[at + 1] = b * x + e * y + h * z + v
    array[at + 2] = c * x + f * y + i * z + w
  }
}

/** Normals stay square to their surface, tangents go along with it, and tell in a fourth number whether it is mirrored. */
function turnDirections(
  { array, itemSize }: BufferAttribute,
  from: number,
  count: number,
  isNormal: boolean,
  matrix: Matrix4,
) {
  const turn = isNormal ? new Matrix3().getNormalMatrix(matrix) : new Matrix3().setFromMatrix4(matrix)
  const isMirrored = matrix.determinant() < 0
  const [a, b, c, d, e, f, g, h, i] = turn.elements
  for (let at = from * itemSize; at < (from + count) * itemSize; at += itemSize) {
    const [x, y, z] = [array[at]!, array[at + 1]!, array[at + 2]!]
    const [u, v, w] = [a * x + d * y + g * z, b * x + e * y + h * z, c * x + f * y + i * z]
    const length = Math.sqrt(u * u + v * v + w * w) || 1
    array[at] = u / length
    array[at + 1] = v / length
    array[at + 2] = w / length
    if (itemSize === 4 && isMirrored) array[at + 3]! *= -1
  }
}

function joinIndices(parts: readonly PlacedGeometry[], counts: number[], total: number): BufferAttribute | undefined {
  const mirrored = parts.map(({ matrix }) => matrix.determinant() < 0)
  if (!mirrored.includes(true) && !parts.some(({ geometry }) => geometry.index)) return undefined
  const length = parts.reduce((sum, { geometry }, part) => sum + (geometry.index?.count ?? counts[part]!), 0)
  const index = total > 65_535 ? new Uint32Array(length) : new Uint16Array(length)
  let [at, first] = [0, 0]
  for (const [part, { geometry }] of parts.entries()) {
    const own = geometry.index?.array
    const end = at + (own?.length ?? counts[part]!)
    const begin = at
    for (; at < end; at++) index[at] = first + (own ? own[at - begin]! : at - begin)
    if (mirrored[part]) reverseTriangles(index, begin, end)
    first += counts[part]!
  }
  return new BufferAttribute(index, 1)
}

function reverseTriangles(index: Uint32Array | Uint16Array, begin: number, end: number) {
  for (let at = begin; at + 2 < end; at += 3) {
    const second = index[at + 1]!
    index[at + 1] = index[at + 2]!
    index[at + 2] = second
  }
}
