import type { BufferGeometry } from 'three'

/** The points of a geometry as x, y, z after x, y, z, however they are stored. For reading only. */
export function pointsOf(geometry: BufferGeometry): ArrayLike<number> {
  const position = geometry.getAttribute('position')
  if ('isBufferAttribute' in position && !position.normalized) return position.array
  const points = new Float32Array(position.count * 3)
  for (let point = 0; point < position.count; point++) {
    for (let axis = 0; axis < 3; axis++) points[point * 3 + axis] = position.getComponent(point, axis)
  }
  return points
}
