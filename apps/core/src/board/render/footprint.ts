import type { Polygon } from '@orvenix/common/polygons'

/** A footprint in its own directions, around its own place. */
export interface Footprint {
  name: string
  /** The letters of its reference. */
  letters: string
  pads: Pad[]
  /** The body from above, and the box around it. */
  outline: Polygon
  x1: number
  y1: number
  x2: number
  y2: number
  height: number
}

export interface Pad {
  x: number
  y: number
  width: number
  height: number
  /** Whether a wire goes through the board. */
  through: boolean
}
