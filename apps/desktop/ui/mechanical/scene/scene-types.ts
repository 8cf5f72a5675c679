import type { Vector } from '../assembly/assembly-items.ts'
import type { ViewportInsets } from './viewport-frame.ts'

/** What the pointer does in a scene. */
export type SceneMode = 'orbit' | 'translate' | 'rotate' | 'measure'

export type SceneView = 'top' | 'bottom' | 'front' | 'back' | 'left' | 'right' | 'iso'

/** x, y, z, w */
export type Quaternion = [number, number, number, number]

/** What a scene reports. It selects and moves nothing by itself: its owner answers with what it accepts. */
export interface MechanicalSceneCallbacks {
  /** A model was clicked, or empty space. */
  select(id: string | null): void
  /** A model was moved or turned to here, in millimetres and degrees. */
  transform(id: string, position: Vector, rotation: Vector): void
  /** A distance in millimetres; null when measuring begins or ends. */
  measured(distance: number | null): void
  /** In percent of the view that shows everything. */
  zoom(percent: number): void
  /** The inverse of the camera's rotation. */
  orientation?(rotation: Quaternion): void
  /** After each drawn frame. */
  viewChanged?(): void
  error(message: string): void
}

/** Where the camera stands and what it looks at. */
export interface WorkspaceView {
  position: Vector
  target: Vector
  /** What panels covered when the camera was aimed: what it looks at is in the middle of the rest. */
  beside?: ViewportInsets | undefined
}

/** A ring around a mounting hole. */
export interface HoleMarker {
  x: number
  y: number
  z: number
  diameter: number
  /** Whether a post stands under it. */
  linked: boolean
}
