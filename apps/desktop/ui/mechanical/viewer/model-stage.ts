import {
  Box3,
  type Camera,
  Group,
  MOUSE,
  type Object3D,
  OrthographicCamera,
  PerspectiveCamera,
  TOUCH,
  Vector3,
} from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { CameraGesture } from '../three/camera-gesture.ts'
import { fitModelCamera } from '../three/camera-fit.ts'
import { listenToKeys } from '../three/camera-keys.ts'
import { disposeModel } from '../three/dispose-model.ts'
import { BoardInspectionMaterials } from '../three/materials.ts'
import { pointerRay } from '../three/pointer-ray.ts'
import { PreviewFrames } from '../three/preview-frames.ts'
import { prefersStillness } from '../../kit/stillness.ts'
import { alignBoardCamera, type BoardView, lookStraight } from './board-view.ts'
import { BoardComponentVisibility, modelObjectVisible, ModelPartTint } from './model-parts.ts'
import { Studio } from './studio.ts'

const FIELD_OF_VIEW = 38
const MOTION_MS = 320
const TOOLS_HEIGHT = 72
/** A pointer that moves farther, in pixels, turns the model and selects nothing. */
const CLICK_REACH = 4

/** One model in its place, with the camera that the user moves. A new version of it is seen from where the last one was. */
export class ModelStage {
  readonly #studio = new Studio()
  #hit: (object: Object3D) => void = () => {}
  #zoomed: (percent: number) => void = () => {}
  readonly #frames = new PreviewFrames(() => this.#draw())
  readonly #ending = new AbortController()
  readonly #controls: OrbitControls
  readonly #gesture: CameraGesture
  readonly #free = new PerspectiveCamera(FIELD_OF_VIEW)
  readonly #straight = new OrthographicCamera()
  readonly #tint = new ModelPartTint()
  readonly #sizes: ResizeObserver

  #root = new Group()
  #size = new Vector3()
  #span = 0
  /** From where the free camera shows all of the model. */
  #fitDistance = 1
  /** That of the model to which the straight camera was fitted. */
  readonly #straightSize = new Vector3(1, 1, 1)
  #look: BoardInspectionMaterials | undefined
  #components: BoardComponentVisibility | undefined
  #isAssembled = true

  /** What the user is to see, and what the camera was last aimed at. */
  #view: BoardView | undefined
  #aimed: BoardView | undefined
  /** Cameras that have been set up: a place without a size has to wait for it. */
  readonly #fitted = new Set<Camera>()

  #highlight = new Box3()
  #highlighted = ''
  /** The highlighted part's frame and reference, over the picture. */
  readonly #mark = document.createElement('div')
  /** The highlighted part that the camera keeps in sight, until the user moves it. */
  #framed: string | undefined
  #motion = 0

  /** `onLost` is called when the browser takes the graphics away. */
  constructor(viewport: HTMLElement, onLost: () => void) {
    const { surface, scene } = this.#studio
    surface.tabIndex = 0
    this.#mark.className = 'zq-selection zq-selection-frame'
    this.#mark.ariaHidden = 'true'
    this.#mark.append(document.createElement('b'))
    viewport.append(surface, this.#mark)
    scene.add(this.#root)
    this.#controls = new OrbitControls(this.#free, surface)
    listenToKeys(this.#controls, surface)
    this.#controls.zoomToCursor = true
    this.#controls.addEventListener('start', () => this.#takeCamera())
    this.#gesture = new CameraGesture(this.#controls, () => this.#frames.render())
    this.#controls.addEventListener('change', () => this.#frames.render())
    this.#listen(onLost)
    this.#sizes = new ResizeObserver(() => this.#resize())
    this.#sizes.observe(viewport)
  }

  /** From now on the listener hears which part of the model is clicked. */
  onHit(listener: (object: Object3D) => void): void {
    this.#hit = listener
  }

  /** From now on the listener hears how near the camera is: at 100 percent all of the model is in sight. */
  onZoom(listener: (percent: number) => void): void {
    this.#zoomed = listener
    this.#frames.render()
  }

  /** Takes over the model, and gives back the one before it. */
  show(model: Object3D): void {
    const box = new Box3().setFromObject(model)
    const [size, centre] = [box.getSize(new Vector3()), box.getCenter(new Vector3())]
    const span = Math.max(...size.toArray())
    if (!(span > 0 && span < Infinity)) {
      disposeModel(model)
      throw new Error('The model has no usable geometry.')
    }
    this.#tint.clear()
    this.#clearModel()
    // What hasn't moved on the board stays where it is in the picture.
    const shift = this.#root.position.clone().add(centre).negate()
    if (this.#span > 0) {
      for (const place of [this.#free.position, this.#straight.position, this.#controls.target]) place.add(shift)
    }
    this.#size = size
    this.#span = span
    this.#root.position.copy(centre).negate()
    this.#root.add(model)
    this.#root.updateMatrixWorld(true)
    this.#look = new BoardInspectionMaterials(model)
    this.#components = new BoardComponentVisibility(model)
    this.#components.setAssembled(this.#isAssembled)
    for (const camera of [this.#free, this.#straight]) {
      camera.near = span / 1000
      camera.far = span * 1000
    }
    this.#controls.minDistance = span * 0.08
    this.#controls.maxDistance = span * 60
    this.#applyView()
  }

  /** A board is looked at from its sides, every other model freely. */
  setView(view: BoardView | undefined): void {
    this.#view = view
    this.#stopMotion()
    if (this.#span > 0) this.#applyView()
  }

  setAssembled(isAssembled: boolean): void {
    this.#isAssembled = isAssembled
    this.#stopMotion()
    this.#components?.setAssembled(isAssembled)
    this.#frames.render()
  }

  /** Colours a part, or none. `name` tells it from all others, also while the model doesn't have it. */
  highlight(objects: readonly Object3D[], name: string, ref: string): void {
    this.#stopMotion()
    if (this.#framed !== name) this.#framed = undefined
    this.#highlighted = name
    this.#highlight = new Box3()
    for (const object of objects) this.#highlight.expandByObject(object)
    const { dataset } = this.#studio.surface
    dataset['tintedMeshes'] = String(this.#tint.apply(objects))
    dataset['selectedComponent'] = this.#highlight.isEmpty() ? '' : ref
    this.#mark.firstElementChild!.textContent = ref
    if (this.#framed !== undefined) this.frameHighlight(false)
    this.#frames.render()
  }

  /** Brings the highlighted part into sight, from where the camera looks now. */
  frameHighlight(isAnimated = true): void {
    const [width, height] = this.#place()
    if (this.#highlight.isEmpty() || width < 1 || height < 1) return
    this.#framed = this.#highlighted
    const [size, centre] = [this.#highlight.getSize(new Vector3()), this.#highlight.getCenter(new Vector3())]
    const { target, object: camera } = this.#controls
    if (camera === this.#straight) {
      const { left, right, top, bottom } = this.#straight
      this.#straight.zoom = Math.min(
        (right - left) / Math.max(this.#span * 1e-4, size.x * 1.3),
        (top - bottom) / Math.max(this.#span * 1e-4, size.z * 1.3),
      )
      this.#straight.updateProjectionMatrix()
    }
    const fit = fitModelCamera(size, {
      fieldOfView: FIELD_OF_VIEW,
      aspect: width / height,
      direction: camera.position.clone().sub(target),
    })
    this.#controls.minDistance = Math.max((this.#span / 1000) * 4, Math.min(this.#span * 0.08, fit.distance * 0.1))
    // Nearer to the board, a camera without perspective would only cut off what is higher than itself.
    const least = camera === this.#straight ? this.#span * 3 : this.#controls.minDistance
    const distance = Math.max(fit.distance, least)
    this.#move(centre, centre.clone().addScaledVector(fit.direction, distance), isAnimated)
  }

  /** Shows the whole model. */
  fit(): void {
    this.#takeCamera()
    const [width, height] = this.#place()
    if (width < 1 || height < 1) return
    const { target, object: camera } = this.#controls
    this.#controls.minDistance = this.#span * 0.08
    target.set(0, 0, 0)
    if (camera === this.#straight) this.#fitStraight(width / height)
    else {
      const { distance, direction } = fitModelCamera(this.#size, { fieldOfView: FIELD_OF_VIEW, aspect: width / height })
      this.#free.up.set(0, 1, 0)
      this.#free.position.copy(direction).multiplyScalar(distance)
      this.#fitDistance = distance
    }
    this.#fitted.add(camera)
    this.#update()
  }

  /** Above 1 it goes farther away. */
  zoom(factor: number): void {
    this.#takeCamera()
    const { target, object: camera } = this.#controls
    if (camera === this.#straight) this.#straight.zoom /= factor
    else camera.position.sub(target).multiplyScalar(factor).add(target)
    this.#update()
  }

  dispose(): void {
    this.#ending.abort()
    this.#stopMotion()
    this.#gesture.dispose()
    this.#frames.dispose()
    this.#sizes.disconnect()
    this.#controls.dispose()
    this.#tint.clear()
    this.#clearModel()
    this.#mark.remove()
    this.#studio.dispose()
  }

  #clearModel() {
    this.#look?.dispose()
    for (const model of this.#root.children) disposeModel(model)
    this.#root.clear()
    this.#highlight = new Box3()
  }

  /** What the tools over its lower edge leave of the surface: there the model is fitted and turned. */
  #place(): [width: number, height: number] {
    const { clientWidth, clientHeight } = this.#studio.surface.parentElement!
    return [clientWidth, clientHeight - Math.min(TOOLS_HEIGHT, clientHeight / 4)]
  }

  #applyView() {
    const [view, { surface }] = [this.#view, this.#studio]
    const isFlat = view?.mode === '2d'
    this.#look?.setFlat(isFlat)
    this.#studio.light(isFlat ? 'flat' : 'full')
    const camera = view ? this.#straight : this.#free
    this.#controls.object = camera
    this.#controls.enableRotate = !isFlat
    this.#controls.mouseButtons.LEFT = isFlat ? MOUSE.PAN : MOUSE.ROTATE
    this.#controls.touches.ONE = isFlat ? TOUCH.PAN : TOUCH.ROTATE
    surface.dataset['viewMode'] = isFlat ? '2d' : '3d'
    surface.ariaLabel = isFlat
      ? `${view.side} board view. Drag to pan, scroll to zoom.`
      : '3D model. Drag to orbit, scroll to zoom, right-drag to pan. Arrow keys pan, with Shift they turn.'
    if (!this.#fitted.has(camera)) this.fit()
    else if (view) alignBoardCamera(this.#straight, this.#controls.target, view, this.#aimed)
    this.#aimed = view ?? this.#aimed
    this.#update()
    this.#resize()
  }

  #fitStraight(aspect: number) {
    const camera = this.#straight
    camera.zoom = 1
    this.#straightSize.copy(this.#size)
    this.#frameStraight(aspect)
    lookStraight(camera, this.#controls.target, this.#view?.side ?? 'top', this.#span * 3)
  }

  /** At zoom 1 all of the model is in sight, whatever becomes of the place around it. */
  #frameStraight(aspect: number) {
    const half = Math.max(this.#straightSize.z, this.#straightSize.x / aspect) * 0.6
    Object.assign(this.#straight, { left: -half * aspect, right: half * aspect, top: half, bottom: -half })
  }

  /** After the camera was moved by anything but the controls. */
  #update() {
    const camera = this.#controls.object as PerspectiveCamera | OrthographicCamera
    camera.updateProjectionMatrix()
    this.#controls.update()
    this.#frames.render()
  }

  #resize() {
    this.#frames.renderWith(() => {
      const [width, height] = this.#place()
      if (width < 1 || height < 1 || this.#span === 0) return
      const { object: camera } = this.#controls
      if (!this.#fitted.has(camera)) this.fit()
      this.#frameStraight(width / height)
      // The surface goes on below its place.
      const { clientWidth, clientHeight } = this.#studio.surface.parentElement!
      this.#free.setViewOffset(width, height, 0, 0, clientWidth, clientHeight)
      this.#straight.setViewOffset(width, height, 0, 0, clientWidth, clientHeight)
      if (this.#framed !== undefined) this.frameHighlight(false)
    })
  }

  #draw() {
    const { object: camera, target } = this.#controls
    if (this.#span === 0 || !this.#fitted.has(camera)) return
    this.#studio.draw(camera, target, this.#span, this.#gesture.isUnderWay)
    this.#measureHighlight(camera)
    const nearness =
      camera === this.#straight ? this.#straight.zoom : this.#fitDistance / camera.position.distanceTo(target)
    this.#zoomed(Math.round(nearness * 100))
  }

  /** Tells where the part is in the picture. */
  #measureHighlight(camera: Camera) {
    const { dataset } = this.#studio.surface
    this.#mark.hidden = this.#highlight.isEmpty()
    if (this.#highlight.isEmpty()) {
      delete dataset['componentBounds']
      return
    }
    const seen = new Box3()
    const { min, max } = this.#highlight
    for (const x of [min.x, max.x])
      for (const y of [min.y, max.y])
        for (const z of [min.z, max.z]) seen.expandByPoint(new Vector3(x, y, z).project(camera))
    dataset['componentBounds'] = JSON.stringify({
      left: seen.min.x,
      right: seen.max.x,
      top: seen.max.y,
      bottom: seen.min.y,
    })
    const percent = (length: number) => `${50 * length}%`
    Object.assign(this.#mark.style, {
      left: percent(1 + seen.min.x),
      top: percent(1 - seen.max.y),
      width: percent(seen.max.x - seen.min.x),
      height: percent(seen.max.y - seen.min.y),
    })
  }

  #move(target: Vector3, position: Vector3, isAnimated: boolean) {
    this.#stopMotion()
    const { dataset } = this.#studio.surface
    const from = { target: this.#controls.target.clone(), position: this.#controls.object.position.clone() }
    const isStill = !isAnimated || prefersStillness()
    const start = performance.now()
    const step = () => {
      const done = isStill ? 1 : Math.min(1, (performance.now() - start) / MOTION_MS)
      const eased = 1 - (1 - done) ** 3
      this.#controls.target.lerpVectors(from.target, target, eased)
      this.#controls.object.position.lerpVectors(from.position, position, eased)
      this.#update()
      dataset['focusMotion'] = done < 1 ? 'running' : 'idle'
      this.#motion = done < 1 ? requestAnimationFrame(step) : 0
    }
    step()
  }

  #stopMotion() {
    cancelAnimationFrame(this.#motion)
    this.#motion = 0
    this.#studio.surface.dataset['focusMotion'] = 'idle'
  }

  /** The user decides from now on what is in sight. */
  #takeCamera() {
    this.#framed = undefined
    this.#stopMotion()
  }

  #listen(onLost: () => void) {
    const { surface } = this.#studio
    const { signal } = this.#ending
    let pressed: PointerEvent | undefined
    surface.addEventListener(
      'pointerdown',
      (event) => {
        pressed = event.isPrimary && event.button === 0 ? event : undefined
        this.#takeCamera()
      },
      { signal },
    )
    surface.addEventListener('pointercancel', () => (pressed = undefined), { signal })
    surface.addEventListener(
      'pointerup',
      (event) => {
        const began = pressed
        pressed = undefined
        if (!began || event.button !== 0) return
        if (Math.hypot(event.clientX - began.clientX, event.clientY - began.clientY) > CLICK_REACH) return
        const hit = this.#hitAt(event)
        if (hit) this.#hit(hit)
      },
      { signal },
    )
    surface.addEventListener(
      'keydown',
      ({ key }) => {
        if (/^Arrow(Up|Down|Left|Right)$/.test(key)) this.#takeCamera()
      },
      { signal },
    )
    surface.addEventListener(
      'webglcontextlost',
      (event) => {
        event.preventDefault()
        onLost()
      },
      { signal },
    )
  }

  #hitAt(event: PointerEvent): Object3D | undefined {
    const ray = pointerRay(event, this.#studio.surface, this.#controls.object)
    return ray.intersectObject(this.#root).find(({ object }) => modelObjectVisible(object))?.object
  }
}
