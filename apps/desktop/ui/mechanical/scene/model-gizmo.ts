import type { Camera, Object3D } from 'three'
import { TransformControls } from 'three/addons/controls/TransformControls.js'

interface GizmoHandlers {
  /** It has to be drawn anew. */
  changed(): void
  /** The user has let go of the model somewhere else. */
  moved(model: Object3D): void
}

/** The handles by which a model is moved and turned. */
export function modelGizmo(camera: Camera, surface: HTMLElement, on: GizmoHandlers): TransformControls {
  const gizmo = new TransformControls(camera, surface)
  gizmo.setSize(0.8)
  gizmo.setSpace('world')
  gizmo.addEventListener('change', () => on.changed())
  let hasMoved = false
  gizmo.addEventListener('mouseDown', () => (hasMoved = false))
  gizmo.addEventListener('objectChange', () => (hasMoved = true))
  gizmo.addEventListener('mouseUp', () => {
    if (hasMoved && gizmo.object) on.moved(gizmo.object)
  })
  return gizmo
}
