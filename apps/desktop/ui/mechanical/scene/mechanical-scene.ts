import { ACESFilmicToneMapping, Box3, MathUtils, type Object3D, PCFShadowMap, Scene, Vector3 } from 'three'
import type { TransformControls } from 'three/addons/controls/TransformControls.js'
import { mechanicalItem, type Vector } from '../assembly/assembly-items.ts'
import { CameraGesture } from '../three/camera-gesture.ts'
import { disposeModel } from '../three/dispose-model.ts'
import { DrawingSurface } from '../three/drawing-surface.ts'
import { PreviewFrames } from '../three/preview-frames.ts'
import { worldStl } from '../three/stl-file.ts'
import { decodeModel } from './decode-model.ts'
import { createFitOverlay, usableSpaceOutline } from './fit-overlay.ts'
import { holeRings } from './hole-rings.ts'
import { MeasurementOverlay } from './measurement-overlay.ts'
import { modelGizmo } from './model-gizmo.ts'
import { poseModel, Translucency } from './model-pose.ts'
import type { FitRegion, MechanicalModelSource } from './model-source.ts'
import { SceneCamera } from './scene-camera.ts'
import { SceneGestures } from './scene-gestures.ts'
import { SceneModels } from './scene-models.ts'
import type { HoleMarker, MechanicalSceneCallbacks, SceneMode, SceneView, WorkspaceView } from './scene-types.ts'
import { boxOutline, type ModelOutline, outlineModel } from './selection-outline.ts'
import { Surroundings } from './surroundings.ts'
import type { ViewportFrame, ViewportInsets } from './viewport-frame.ts'

const LABEL =
  'Interactive mechanical assembly. Drag to orbit, scroll to zoom, right-drag to pan. Arrow keys pan, with Shift they turn.'
const LOST = 'The 3D graphics session was interrupted. Reopen the CAD tab to restore it.'
const HOVER_COLOR = '#7a9790'
/** Around what the camera is brought to, in millimetres. */
const ROOM = 3

/**
 * An assembly in 3D: millimetres, Z up, degrees. It shows the models that it is given, and reports what the user does with
 * them. A failure to begin means that the window offers no 3D.
 */
export class MechanicalScene {
  readonly #on: MechanicalSceneCallbacks
  readonly #drawing = new DrawingSurface()
  readonly #frames = new PreviewFrames(() => this.drawFrame())
  readonly #scene = new Scene()
  readonly #models = new SceneModels(this.#scene)
  readonly #surroundings = new Surroundings(this.#scene)
  readonly #camera: SceneCamera
  readonly #gesture: CameraGesture
  readonly #gizmo: TransformControls
  readonly #gestures: SceneGestures
  readonly #translucency = new Translucency()
  readonly #ending = new AbortController()
  readonly #observers: { disconnect(): void }[]

  #selected: string | null = null
  #mode: SceneMode = 'orbit'
  #isPlanar = false
  #look = { caseVisible: true, explode: 0, translucent: false }
  /** Around all visible models. */
  #extent = new Box3()

  #outline: ModelOutline | undefined
  #hover: { id: string; outline: ModelOutline | undefined } | undefined
  #measureStart: Vector3 | undefined
  #measurement: MeasurementOverlay | undefined
  #fitRisks: Object3D | undefined
  #space: Object3D | undefined
  #holes: Object3D | undefined

  constructor(host: HTMLElement, callbacks: MechanicalSceneCallbacks) {
    this.#on = callbacks
    const { canvas, renderer } = this.#drawing
    renderer.toneMapping = ACESFilmicToneMapping
    renderer.shadowMap.enabled = true
    renderer.shadowMap.type = PCFShadowMap
    renderer.shadowMap.autoUpdate = false
    canvas.ariaLabel = LABEL
    canvas.tabIndex = 0
    host.append(canvas)

    const render = () => this.render()
    this.#camera = new SceneCamera(host, canvas, render)
    this.#gesture = new CameraGesture(this.#camera.orbit, render)
    this.#gizmo = modelGizmo(this.#camera.lens, canvas, { changed: render, moved: (model) => this.#reportPose(model) })
    this.#scene.add(this.#gizmo.getHelper())
    this.#gestures = new SceneGestures(canvas, this.#camera.orbit, this.#gizmo, {
      hover: (event) => this.#hoverAt(event),
      click: (event) => this.#clickAt(event),
      interrupted: () => {
        this.updateTransforms()
        this.select(this.#selected)
      },
    })

    const sizes = new ResizeObserver(render)
    sizes.observe(host)
    const themes = new MutationObserver(render)
    themes.observe(document.documentElement, { attributeFilter: ['class', 'data-skin'] })
    this.#observers = [sizes, themes]
    const { signal } = this.#ending
    window.addEventListener('resize', render, { signal })
    canvas.addEventListener(
      'webglcontextlost',
      (event) => {
        event.preventDefault()
        callbacks.error(LOST)
      },
      { signal },
    )
  }

  clearMeasure(): void {
    this.#measurement?.removeFromParent()
    this.#measurement?.dispose()
    this.#measurement = undefined
    this.#measureStart = undefined
    this.#on.measured(null)
    this.render()
  }

  /** Draws with the next picture of the screen, however often it is asked. */
  render(): void {
    if (!this.#ending.signal.aborted) this.#frames.render()
  }

  drawFrame(): void {
    if (!this.#drawing.resize(this.#gesture.isUnderWay || this.#gizmo.dragging)) return
    const { lens } = this.#camera
    this.#camera.prepareFrame(this.#drawnExtent())
    this.#outline?.update()
    const { width, height } = this.#camera.frame
    this.#measurement?.updateViewport(lens, width, height)
    this.#drawing.renderer.render(this.#scene, lens)
    this.#camera.report(this.#on)
    this.#on.viewChanged?.()
  }

  /** Shows these models and no others. Those that can't be shown are reported, and the rest appears. */
  async setModels(sources: readonly MechanicalModelSource[], autoFit = true): Promise<void> {
    if (this.#ending.signal.aborted) return
    this.#endDrag()
    this.#clearHover()
    const change = await this.#models.replace(sources)
    if (!change) return
    this.#endDrag() // one may have begun meanwhile
    this.updateTransforms()
    this.select(this.#selected)
    if (change.hasChanged && autoFit) this.fit()
    if (change.errors.length > 0) this.#on.error(change.errors.join('\n'))
  }

  /** Fails with a sentence for the user if a model can't be shown. */
  async validate(source: MechanicalModelSource): Promise<void> {
    disposeModel(await decodeModel(source, false))
  }

  /** A board's model as a file, in millimetres. */
  static async boardStl(path: string, bytes: ArrayBuffer): Promise<Blob> {
    const model = await decodeModel({ item: mechanicalItem(path, 'board'), data: bytes, origin: [0, 0, 0] }, false)
    try {
      return worldStl(model)
    } finally {
      disposeModel(model)
    }
  }

  /** An imported model as a file, where it lies now. */
  exportModelStl(id: string): Blob {
    const model = this.#models.get(id)
    if (model?.source.item.kind !== 'import' || !model.source.data) {
      throw new Error('Select a loaded imported STL, OBJ or GLB model to use as an enclosure.')
    }
    return worldStl(model.object)
  }

  static readonly worldStl = worldStl

  static readonly decode = decodeModel

  /** Puts every model where its item says, as the case is looked at. */
  updateTransforms(): void {
    this.#drawing.renderer.shadowMap.needsUpdate = true
    for (const { source, object } of this.#models.values()) {
      poseModel(object, source, this.#look)
      if (source.item.kind !== 'board') this.#translucency.apply(object, this.#look.translucent)
    }
    this.updateGround()
    this.render()
  }

  updateGround(): void {
    this.#extent = this.#models.extent()
    this.#surroundings.follow(this.#extent, this.#look.translucent)
  }

  clearSelectionOutline(): void {
    this.#replace(this.#outline?.lines, undefined)
    this.#outline = undefined
  }

  canTransform(id: string): boolean {
    const source = this.#models.get(id)?.source
    return source !== undefined && (source.transformable ?? !source.enclosure)
  }

  outlineSelection(object: Object3D, isEnclosure: boolean, showsHidden = false): void {
    this.clearSelectionOutline()
    this.#outline = outlineModel(object, isEnclosure, showsHidden)
    this.#scene.add(this.#outline.lines)
  }

  /** Marks a model, and gives it handles where the mode and the model allow it. One that is still missing follows later. */
  select(id: string | null): void {
    this.#clearHover()
    this.#selected = id
    this.#gizmo.detach()
    const model = id === null ? undefined : this.#models.get(id)
    if (!model?.object.visible) this.clearSelectionOutline()
    else {
      const { source, object } = model
      if (this.#outline?.object !== object) {
        // An import comes to lie in the middle, where a case may hide it.
        this.outlineSelection(object, source.enclosure === true, source.item.kind === 'import')
      }
      // A lifted lid isn't where its item says. Boards stay in their plane.
      const isInPlace = this.#look.explode === 0 || (this.#isPlanar && source.item.kind === 'board')
      if ((this.#mode === 'translate' || this.#mode === 'rotate') && isInPlace && this.canTransform(source.item.id)) {
        this.#gizmo.setMode(this.#mode)
        this.#gizmo.attach(object)
      }
    }
    this.render()
  }

  setMode(mode: SceneMode): void {
    this.#endDrag()
    const hasChanged = mode !== this.#mode
    this.#mode = mode
    const isFree = !(this.#isPlanar && mode === 'rotate')
    this.#gizmo.showX = isFree
    this.#gizmo.showY = isFree
    if (hasChanged) this.clearMeasure()
    this.select(this.#selected)
  }

  /** Boards lie in a plane: they turn about Z only, and can be moved while the lid is lifted. */
  setPlanarPlacement(isPlanar: boolean): void {
    if (isPlanar === this.#isPlanar) return
    this.#isPlanar = isPlanar
    this.setMode(this.#mode)
  }

  setCaseVisible(isVisible: boolean): void {
    this.#look.caseVisible = isVisible
    this.updateTransforms()
    this.select(this.#selected)
  }

  focusModel(id: string): void {
    const box = this.bounds(id)
    if (box && !box.isEmpty()) this.fitBox(box.expandByScalar(ROOM))
  }

  /** Lifts lids, in millimetres. */
  setExplode(distance: number, autoFit = true): void {
    this.#look.explode = distance
    this.updateTransforms()
    this.select(this.#selected)
    if (autoFit) this.fit()
  }

  /** Boards show through everything else. */
  setTranslucent(isTranslucent: boolean): void {
    this.#look.translucent = isTranslucent
    this.updateTransforms()
  }

  /** Marks where boards don't fit, and the space that the case leaves them. */
  setFitOverlay(regions: readonly FitRegion[], space: FitRegion | null): void {
    this.#fitRisks = this.#replace(this.#fitRisks, createFitOverlay(regions))
    this.#space = this.#replace(this.#space, space ? usableSpaceOutline(space) : undefined)
  }

  focusFitRegions(regions: readonly FitRegion[]): void {
    const box = new Box3()
    for (const { x, y, z, width, depth, height } of regions) {
      box.expandByPoint(new Vector3(x, y, z)).expandByPoint(new Vector3(x + width, y + depth, z + height))
    }
    if (!box.isEmpty()) this.fitBox(box.expandByScalar(ROOM))
  }

  setMountingHoles(holes: readonly HoleMarker[]): void {
    this.#holes = this.#replace(this.#holes, holes.length > 0 ? holeRings(holes) : undefined)
  }

  /** The box around a model in the scene, exact also if the model is turned. */
  bounds(id: string): Box3 | null {
    const model = this.#models.get(id)
    return model ? new Box3().setFromObject(model.object, true) : null
  }

  /** Tells what panels cover of the view, in pixels of the page. */
  setViewportInsets(insets: ViewportInsets): void {
    this.#camera.setInsets(insets)
  }

  viewportFrame(): ViewportFrame {
    return this.#camera.frame
  }

  updateViewportProjection(): void {
    this.#camera.updateProjection()
  }

  fittedDistance(box: Box3): number {
    return this.#camera.fittedDistance(box)
  }

  /** Where a point of the scene is in the host, in pixels of the page; null if it is out of sight. */
  projectPoint(x: number, y: number, z: number): { x: number; y: number } | null {
    return this.#camera.projectPoint(x, y, z)
  }

  /** Shows everything. */
  fit(): void {
    const box = this.#everything()
    if (box.isEmpty()) this.#camera.forgetFit()
    else this.fitBox(box)
  }

  fitBox(box: Box3): void {
    this.#camera.fitBox(box)
    this.render()
  }

  /** Above 1 it goes farther away. */
  zoom(factor: number): void {
    this.#camera.zoom(factor)
    this.render()
  }

  getView(): WorkspaceView {
    return this.#camera.getView()
  }

  /** False if the value is no view; then the camera stays where it is. */
  restoreView(value: unknown): boolean {
    const isRestored = this.#camera.restoreView(value, this.#everything())
    if (isRestored) this.render()
    return isRestored
  }

  view(view: SceneView): void {
    this.#camera.turnTo(view)
    this.fit()
    this.render()
  }

  lookFrom(side: 'above' | 'below'): void {
    this.#camera.lookFrom(side)
    this.render()
  }

  dispose(): void {
    if (this.#ending.signal.aborted) return
    this.#ending.abort()
    this.#frames.dispose()
    for (const observer of this.#observers) observer.disconnect()
    this.#gestures.dispose()
    this.#gesture.dispose()
    this.#camera.orbit.dispose()
    this.#gizmo.detach()
    this.#gizmo.dispose()
    this.clearMeasure()
    this.#clearHover()
    this.clearSelectionOutline()
    this.#models.dispose()
    for (const overlay of [this.#fitRisks, this.#space, this.#holes]) this.#replace(overlay, undefined)
    this.#surroundings.dispose()
    this.#drawing.dispose()
  }

  #endDrag() {
    if (this.#gizmo.dragging) this.#gestures.interrupt()
  }

  #reportPose(model: Object3D) {
    const id = this.#selected
    if (id === null || !this.canTransform(id)) return
    const { x, y, z } = model.rotation
    this.#on.transform(id, model.position.toArray(), [x, y, z].map(MathUtils.radToDeg) as Vector)
  }

  #everything(): Box3 {
    const box = this.#extent.clone()
    return this.#space ? box.expandByObject(this.#space) : box
  }

  /** What the camera must not cut off: also a model that is being dragged, and its handles. */
  #drawnExtent(): Box3 {
    const box = this.#everything()
    const { object, dragging } = this.#gizmo
    if (!object) return box
    if (dragging) box.expandByObject(object)
    const handles = this.#camera.lens.position.distanceTo(object.position) * 0.3
    return box.union(new Box3().setFromCenterAndSize(object.position, new Vector3().setScalar(handles)))
  }

  #replace(old: Object3D | undefined, next: Object3D | undefined): Object3D | undefined {
    if (old) {
      old.removeFromParent()
      disposeModel(old)
    }
    if (next) this.#scene.add(next)
    this.render()
    return next
  }

  #clearHover() {
    this.#replace(this.#hover?.outline?.lines, undefined)
    this.#hover = undefined
    this.#drawing.canvas.style.cursor = ''
  }

  #pick(event: PointerEvent) {
    return this.#models.pick(this.#camera.rayAt(event))
  }

  #hoverAt(event: PointerEvent | null) {
    const id = event && this.#mode === 'orbit' ? (this.#pick(event)?.id ?? null) : null
    if (id === (this.#hover?.id ?? null)) return
    this.#clearHover()
    if (id === null) return
    const outline = id === this.#selected ? undefined : boxOutline(this.#models.get(id)!.object, HOVER_COLOR)
    this.#hover = { id, outline }
    this.#drawing.canvas.style.cursor = 'pointer'
    if (outline) this.#scene.add(outline.lines)
    this.render()
  }

  #clickAt(event: PointerEvent) {
    const hit = this.#pick(event)
    if (this.#mode !== 'measure') return this.#on.select(hit?.id ?? null)
    if (!hit) return
    const start = this.#measureStart
    this.clearMeasure()
    this.#measureStart = start ? undefined : hit.point
    this.#measurement = new MeasurementOverlay(start ?? hit.point, start && hit.point)
    this.#scene.add(this.#measurement)
    this.#on.measured(start ? start.distanceTo(hit.point) : null)
  }
}
