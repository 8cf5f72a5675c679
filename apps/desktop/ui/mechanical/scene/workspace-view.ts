import * as z from 'zod'
import type { Vector } from '../assembly/assembly-items.ts'
import type { SceneView, WorkspaceView } from './scene-types.ts'

const coordinate = z.number().min(-10_000_000).max(10_000_000)
const vector = z.tuple([coordinate, coordinate, coordinate])
const covered = z.number().nonnegative()
const WorkspaceViewSchema = z.object({
  position: vector,
  target: vector,
  beside: z.object({ left: covered, right: covered, top: covered, bottom: covered }).optional(),
})

/** A view that was saved by whoever wrote it, or null if no camera can take it. */
export function parseWorkspaceView(value: unknown): WorkspaceView | null {
  const view = WorkspaceViewSchema.safeParse(value).data
  if (!view) return null
  const { position, target } = view
  return Math.hypot(...position.map((at, axis) => at - target[axis]!)) < 0.01 ? null : view
}

/**
 * From what is looked at to the camera. None is quite straight: a camera exactly above its target wouldn't know which way is
 * up.
 */
export const VIEW_DIRECTIONS: Record<SceneView, Vector> = {
  top: [0, -0.0001, 1],
  bottom: [0, -0.0001, -1],
  front: [0, -1, 0.0001],
  back: [0, 1, 0.0001],
  left: [-1, 0, 0.0001],
  right: [1, 0, 0.0001],
  iso: [1, -1, 1],
}
