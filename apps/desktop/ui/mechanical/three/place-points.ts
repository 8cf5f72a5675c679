/*
 * Multiplies packed x, y, z triples by an affine matrix and writes them into a buffer that the
 * caller has sized.
 */
import type { Matrix4 } from 'three'

/** Writes points where a matrix puts them. */
export function placePoints(points: ArrayLike<number>, { elements }: Matrix4, target: Float32Array, at = 0): void {
  // The elements run column by column; the holes skip the bottom row, so nothing is divided by w.
  const [a, b, c, , d, e, f, , g, h, i, , u, v, w] = elements
  for (let from = 0; from < points.length; from += 3) {
    const x = points[from]!
    const y = points[from + 1]!
    const z = points[from + 2]!
    target[at + from] = a * x + d * y + g * z + u
    target[at + from + 1] = b * x + e * y + h * z + v
    target[at + from + 2] = c * x + f * y + i * z + w
  }
}
