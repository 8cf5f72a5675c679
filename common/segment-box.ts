/** Shorter ways along an axis count as none. */
const STANDSTILL = 1e-8

/**
 * Whether the straight way from one point to another meets a box, even if it only touches it. Points and the box's corners are
 * lists of coordinates: two in a plane, three in space.
 */
export function segmentMeetsBox(
  from: readonly number[],
  to: readonly number[],
  min: readonly number[],
  max: readonly number[],
): boolean {
  let [enters, leaves] = [0, 1]
  for (let axis = 0; axis < from.length; axis++) {
    const start = from[axis]!
    const way = to[axis]! - start
    if (Math.abs(way) < STANDSTILL) {
      if (start < min[axis]! || start > max[axis]!) return false
      continue
    }
    const one = (min[axis]! - start) / way
    const other = (max[axis]! - start) / way
    enters = Math.max(enters, Math.min(one, other))
    leaves = Math.min(leaves, Math.max(one, other))
    if (enters > leaves) return false
  }
  return true
}
