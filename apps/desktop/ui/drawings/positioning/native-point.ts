import type { Point } from '../viewer/svg-geometry.ts'

/** Without the dust of binary fractions. */
const rounded = (value: number): number => Math.round(value * 1e6) / 1e6 + 0 // "+ 0" makes zero of -0

/** The nearest point of a grid of 0.1 mm, or 0.01 mm when it is to be fine. */
export function snapNativePoint({ x, y }: Point, fine = false, origin: Point = { x: 0, y: 0 }): Point {
  const steps = fine ? 100 : 10
  const snap = (value: number, from: number) => rounded(from + Math.round(rounded((value - from) * steps)) / steps)
  return { x: snap(x, origin.x), y: snap(y, origin.y) }
}

const DIRECTIONS = { left: [-1, 0], right: [1, 0], up: [0, -1], down: [0, 1] } as const

export function nudgeNativePoint({ x, y }: Point, direction: keyof typeof DIRECTIONS, fine = false): Point {
  const step = fine ? 0.01 : 0.1
  const [right, down] = DIRECTIONS[direction]
  return { x: right ? rounded(x + right * step) : x, y: down ? rounded(y + down * step) : y }
}
