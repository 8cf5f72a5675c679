/** Writes the direction in which a triangle faces. One without an area faces nowhere: its direction is zero. */
export function writeNormal(
  points: ArrayLike<number>,
  a: number,
  b: number,
  c: number,
  target: Float32Array | Float64Array,
  at: number,
): void {
  const ux = points[b]! - points[a]!
  const uy = points[b + 1]! - points[a + 1]!
  const uz = points[b + 2]! - points[a + 2]!
  const vx = points[c]! - points[a]!
  const vy = points[c + 1]! - points[a + 1]!
  const vz = points[c + 2]! - points[a + 2]!
  const x = uy * vz - uz * vy
  const y = uz * vx - ux * vz
  const z = ux * vy - uy * vx
  const length = Math.sqrt(x * x + y * y + z * z) || 1
  target[at] = x / length
  target[at + 1] = y / length
  target[at + 2] = z / length
}
