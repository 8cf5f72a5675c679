import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'

/** After a gesture, until the view is drawn as finely as it can be. */
const SETTLE_MS = 140

/** Tells whether the user is moving the camera, and has the view drawn once more when it has come to rest. */
export class CameraGesture {
  #isUnderWay = false
  #settling: ReturnType<typeof setTimeout> | undefined

  constructor(controls: OrbitControls, render: () => void) {
    controls.addEventListener('start', () => {
      clearTimeout(this.#settling)
      this.#isUnderWay = true
      render()
    })
    controls.addEventListener('end', () => {
      clearTimeout(this.#settling)
      this.#settling = setTimeout(() => {
        this.#isUnderWay = false
        render()
      }, SETTLE_MS)
    })
  }

  get isUnderWay(): boolean {
    return this.#isUnderWay
  }

  dispose(): void {
    clearTimeout(this.#settling)
  }
}
