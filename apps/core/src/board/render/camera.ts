import type { Vec } from './mesh.ts'
import type { Model } from './model.ts'

/** Where the camera stands, and how the board lies. */
export interface View {
  /** Degrees around the board; 0 looks at its lower edge. */
  around: number
  /** Degrees above the table; 90 looks straight down. */
  above: number
  /** Whether the board lies on its face, turned over around its upright middle line. */
  turned: boolean
  /** Half the picture's height at a distance of 1: small for a camera that is far away. */
  lens: number
}

export const VIEWS = {
  top: { around: 0, above: 90, turned: false, lens: 0.08 },
  bottom: { around: 0, above: 90, turned: true, lens: 0.08 },
  perspective: { around: 28, above: 38, turned: false, lens: 0.2 },
  side: { around: 0, above: 7, turned: false, lens: 0.1 },
} satisfies Record<string, View>

export type ViewName = keyof typeof VIEWS

/** The camera in the board's own directions. */
export interface Camera {
  eye: Vec
  right: Vec
  up: Vec
  forward: Vec
  /** Pixels for a slope of 1. */
  focus: number
}

/** Left free around the board. */
const MARGIN = 1.16

/** The camera so far away that the board fills the picture, and stands in its middle. */
export function cameraFor(view: View, { box, thickness, low, high }: Model, width: number, height: number): Camera {
  const { right, up, forward } = directions(view)
  const focus = height / 2 / view.lens
  const [x, y] = [(box.maxX - box.minX) / 2, (box.maxY - box.minY) / 2]
  // A few tall pins may reach into the margin.
  const heights = [Math.max(low, -8), Math.min(high, thickness + 8)]
  const corners = [-x, x].flatMap((px) => [-y, y].flatMap((py) => heights.map((pz): Vec => [px, py, pz])))
  const along = (axis: Vec, point: Vec) => axis[0] * point[0] + axis[1] * point[1] + axis[2] * point[2]
  let [distance, aside, raised] = [1e4, 0, 0]
  for (let round = 0; round < 6; round++) {
    const seen = corners.map((corner) => {
      const depth = along(forward, corner) + distance
      return [(along(right, corner) - aside) / depth, (along(up, corner) - raised) / depth] as const
    })
    aside += middle(seen.map(([across]) => across)) * distance
    raised += middle(seen.map(([, upwards]) => upwards)) * distance
    const needed = corners.map((corner) => {
      const across = (Math.abs(along(right, corner) - aside) * focus * 2) / width
      const upwards = (Math.abs(along(up, corner) - raised) * focus * 2) / height
      return Math.max(across, upwards) - along(forward, corner)
    })
    distance = Math.max(...needed) * MARGIN
  }
  const eye = [0, 1, 2].map((axis) => right[axis]! * aside + up[axis]! * raised - forward[axis]! * distance) as Vec
  return { eye, right, up, forward, focus }
}

const middle = (values: number[]) => (Math.min(...values) + Math.max(...values)) / 2

function directions({ around, above, turned }: View) {
  const [a, b] = [(around * Math.PI) / 180, (above * Math.PI) / 180]
  const over = turned ? -1 : 1
  return {
    right: [Math.cos(a) * over, Math.sin(a), 0] as Vec,
    up: [-Math.sin(a) * Math.sin(b) * over, Math.cos(a) * Math.sin(b), Math.cos(b) * over] as Vec,
    forward: [-Math.sin(a) * Math.cos(b) * over, Math.cos(a) * Math.cos(b), -Math.sin(b) * over] as Vec,
  }
}
