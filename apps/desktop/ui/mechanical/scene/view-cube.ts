import { Quaternion as Rotation, Vector3 } from 'three'
import type { Vector } from '../assembly/assembly-items.ts'
import type { Quaternion, SceneView } from './scene-types.ts'

/** Where each side of the cube looks, and what is up on it. */
const SIDES = {
  top: { label: 'Top', normal: [0, 0, 1], up: [0, 1, 0] },
  bottom: { label: 'Bottom', normal: [0, 0, -1], up: [0, -1, 0] },
  front: { label: 'Front', normal: [0, -1, 0], up: [0, 0, 1] },
  back: { label: 'Back', normal: [0, 1, 0], up: [0, 0, 1] },
  left: { label: 'Left', normal: [-1, 0, 0], up: [0, 0, 1] },
  right: { label: 'Right', normal: [1, 0, 0], up: [0, 0, 1] },
} satisfies Record<Exclude<SceneView, 'iso'>, { label: string; normal: Vector; up: Vector }>

type CubeView = keyof typeof SIDES

const AXES = { X: [1, 0, 0], Y: [0, 1, 0], Z: [0, 0, 1] } satisfies Record<string, Vector>

/** Sides that are seen on edge are left out. */
const FACING = 0.001
/** How far from the middle the axes have their letters; a side is 1 away. */
const LETTERS = 1.6
const SCALE = 20

interface Point {
  x: number
  y: number
}

/** The cube as it is seen in a scene: the sides that face the viewer, and the letters of the axes. `orientation` is the inverse of the camera's rotation. */
export function viewCube(orientation: Quaternion) {
  const rotation = new Rotation(...orientation)
  const project = (point: Vector3): Point => {
    const { x, y } = point.clone().applyQuaternion(rotation)
    return { x: 46 + SCALE * x, y: 44 - SCALE * y }
  }
  const faces = (Object.keys(SIDES) as CubeView[]).flatMap((view) => {
    const { label, ...side } = SIDES[view]
    const [normal, up] = [new Vector3(...side.normal), new Vector3(...side.up)]
    if (normal.clone().applyQuaternion(rotation).z <= FACING) return []
    const right = up.clone().cross(normal)
    const corner = (across: number, along: number) =>
      project(normal.clone().addScaledVector(right, across).addScaledVector(up, along))
    return [
      {
        view,
        label,
        middle: project(normal),
        corners: [corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)],
      },
    ]
  })
  const axes = Object.entries(AXES).map(([letter, axis]) => ({
    letter,
    at: project(new Vector3(...axis).multiplyScalar(LETTERS)),
  }))
  return { faces, axes }
}
