import { type Box3, PerspectiveCamera, type Ray, Vector3 } from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { fittedCameraDistance } from '../three/camera-fit.ts'
import { listenToKeys } from '../three/camera-keys.ts'
import { pointerRay } from '../three/pointer-ray.ts'
import { assemblyClipRange } from './clip-range.ts'
import type { MechanicalSceneCallbacks, SceneView, WorkspaceView } from './scene-types.ts'
import { cleanInsets, viewportFrame, type ViewportFrame, type ViewportInsets } from './viewport-frame.ts'
import { parseWorkspaceView, VIEW_DIRECTIONS } from './workspace-view.ts'

const NOTHING: ViewportInsets = { left: 0, right: 0, top: 0, bottom: 0 }
const [NEAREST, FARTHEST] = [0.1, 100_000]

/** The camera of a scene with Z up, which the user turns around a point, and which shows things in what panels leave clear. */
export class SceneCamera {
  readonly lens = new PerspectiveCamera(38, 1, 0.01, 1_000_000)
  readonly orbit: OrbitControls
  readonly #host: HTMLElement
  readonly #surface: HTMLElement
  #insets: ViewportInsets = NOTHING
  /** What panels covered when the camera was aimed last: the middle of the picture is in the middle of what was clear then. */
  #aimedBeside: ViewportInsets = NOTHING
  /** Where all that was last fitted fills the view: 100 percent. */
  #fitDistance: number
  /** Waits until the host has a size. */
  #pendingFit: Box3 | undefined
  #zoom: number | undefined
  #orientation: string | undefined

  constructor(host: HTMLElement, surface: HTMLElement, onChange: () => void) {
    this.#host = host
    this.#surface = surface
    this.lens.up.set(0, 0, 1)
    this.lens.position.set(95, -125, 105)
    this.#fitDistance = this.lens.position.length()
    this.orbit = new OrbitControls(this.lens, surface)
    this.orbit.minDistance = NEAREST
    this.orbit.maxDistance = FARTHEST
    listenToKeys(this.orbit, surface)
    this.orbit.update()
    this.orbit.addEventListener('change', onChange)
  }

  get frame(): ViewportFrame {
    return this.#frameBeside(this.#insets)
  }

  /** A panel that opens or closes moves nothing. What is shown keeps clear of it from the next fit on. */
  setInsets(insets: ViewportInsets): void {
    this.#insets = cleanInsets(insets)
  }

  #frameBeside(insets: ViewportInsets): ViewportFrame {
    return viewportFrame(this.#host.clientWidth, this.#host.clientHeight, insets)
  }

  #aim(beside = this.#insets): void {
    this.#aimedBeside = beside
    this.updateProjection()
  }

  updateProjection(): void {
    const { width, height, left, right, top, bottom } = this.#frameBeside(this.#aimedBeside)
    this.lens.aspect = width / height
    if (left || right || top || bottom) {
      this.lens.setViewOffset(width, height, (right - left) / 2, (bottom - top) / 2, width, height)
    } else this.lens.clearViewOffset()
    this.lens.updateProjectionMatrix()
  }

  fittedDistance(box: Box3): number {
    const { height, availableWidth, availableHeight } = this.frame
    const tan = Math.tan((this.lens.fov * Math.PI) / 360)
    const fieldOfView = (Math.atan((tan * availableHeight) / height) * 360) / Math.PI
    const aspect = availableWidth / availableHeight
    return clampDistance(fittedCameraDistance(box, this.lens.quaternion, fieldOfView, aspect))
  }

  /** Shows the whole box, from the side where the camera is. */
  fitBox(box: Box3): void {
    if (!this.#hasSize) {
      this.#pendingFit = box.clone()
      return
    }
    this.#pendingFit = undefined
    this.#aim()
    this.#fitDistance = this.fittedDistance(box)
    const { target } = this.orbit
    const direction = this.lens.position.clone().sub(target).normalize()
    box.getCenter(target)
    this.lens.position.copy(target).addScaledVector(direction, this.#fitDistance)
    this.orbit.update()
  }

  forgetFit(): void {
    this.#pendingFit = undefined
  }

  /** Does what had to wait for the host's size, and draws no farther and nearer than there is anything to see. */
  prepareFrame(visible: Box3): void {
    this.updateProjection()
    if (this.#pendingFit) this.fitBox(this.#pendingFit)
    const { near, far } = assemblyClipRange(visible, this.lens.position, this.lens.quaternion)
    if (near === this.lens.near && far === this.lens.far) return
    this.lens.near = near
    this.lens.far = far
    this.lens.updateProjectionMatrix()
  }

  /** Above 1 it goes farther away. */
  zoom(factor: number): void {
    if (!(factor > 0 && factor < Infinity)) return
    const { target } = this.orbit
    const away = this.lens.position.clone().sub(target)
    this.lens.position.copy(target).add(away.setLength(clampDistance(away.length() * factor)))
    this.orbit.update()
  }

  /** Looks from a side, as far away as before. */
  turnTo(view: SceneView): void {
    const { target } = this.orbit
    const distance = this.lens.position.distanceTo(target)
    const direction = new Vector3(...VIEW_DIRECTIONS[view]).normalize()
    this.lens.position.copy(target).addScaledVector(direction, distance)
    this.orbit.update()
  }

  /** Looks at the same place as steeply as before, but from this side. */
  lookFrom(side: 'above' | 'below'): void {
    const { target } = this.orbit
    const away = Math.abs(this.lens.position.z - target.z)
    this.lens.position.z = target.z + (side === 'above' ? away : -away)
    this.orbit.update()
  }

  getView(): WorkspaceView {
    return { position: this.lens.position.toArray(), target: this.orbit.target.toArray(), beside: this.#aimedBeside }
  }

  /** Takes over a saved view. The zoom is still told by what a fit of `everything` would show. */
  restoreView(value: unknown, everything: Box3): boolean {
    const view = parseWorkspaceView(value)
    if (!view) return false
    this.#pendingFit = undefined
    this.#aim(view.beside)
    this.lens.position.set(...view.position)
    this.orbit.target.set(...view.target)
    this.orbit.update()
    if (!everything.isEmpty()) this.#fitDistance = this.fittedDistance(everything)
    return true
  }

  /** Where a point is in the host, in pixels of the page; null if it is out of sight. */
  projectPoint(x: number, y: number, z: number): { x: number; y: number } | null {
    if (!this.#hasSize || ![x, y, z].every(Number.isFinite)) return null
    this.lens.updateMatrixWorld()
    const point = new Vector3(x, y, z).project(this.lens)
    if (!point.toArray().every((at) => Math.abs(at) <= 1)) return null
    const { clientWidth, clientHeight } = this.#host
    return { x: ((point.x + 1) * clientWidth) / 2, y: ((1 - point.y) * clientHeight) / 2 }
  }

  /** From the camera through what the pointer is on. */
  rayAt(event: PointerEvent): Ray {
    return pointerRay(event, this.#surface, this.lens).ray
  }

  /** Tells of the camera what has changed since the last time. */
  report({ zoom, orientation }: Pick<MechanicalSceneCallbacks, 'zoom' | 'orientation'>): void {
    const distance = this.lens.position.distanceTo(this.orbit.target)
    const percent = Math.max(1, Math.round((this.#fitDistance / distance) * 100))
    if (percent !== this.#zoom) zoom((this.#zoom = percent))
    const rotation = this.lens.quaternion.toArray().join()
    if (!orientation || rotation === this.#orientation) return
    this.#orientation = rotation
    orientation(this.lens.quaternion.clone().invert().toArray())
  }

  get #hasSize(): boolean {
    return this.#host.clientWidth > 0 && this.#host.clientHeight > 0
  }
}

const clampDistance = (distance: number) => Math.min(FARTHEST, Math.max(NEAREST, distance))
