import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'

/** Of what a drag over the whole height turns, for each press: about ten degrees. By itself it is half a degree. */
const KEY_TURN = 20

/** Lets arrow keys move the camera while the surface has the focus, and turn it with Shift. */
export function listenToKeys(controls: OrbitControls, surface: HTMLElement): void {
  surface.role = 'application' // screen readers would keep the arrow keys for themselves
  controls.listenToKeyEvents(surface)
  controls.keyRotateSpeed = KEY_TURN
}
