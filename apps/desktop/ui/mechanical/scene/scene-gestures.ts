import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import type { TransformControls } from 'three/addons/controls/TransformControls.js'

interface GestureHandlers {
  /** The pointer rests on the picture, or null when it is busy or gone. */
  hover(event: PointerEvent | null): void
  click(event: PointerEvent): void
  /** A gesture was cut short: what it has moved goes back. */
  interrupted(): void
}

/** A pointer that moves farther, in pixels of the page, doesn't click. */
const CLICK_REACH = 4
const HOVER_MS = 80

/** Tells clicks from drags on the picture, and ends drags that the user can't end any more. */
export class SceneGestures {
  readonly #surface: HTMLElement
  readonly #orbit: OrbitControls
  readonly #gizmo: TransformControls
  readonly #on: GestureHandlers
  readonly #ending = new AbortController()
  readonly #pointers = new Set<number>()
  #start = { x: 0, y: 0 }
  #hasDragged = false
  #lastHover = 0

  constructor(surface: HTMLElement, orbit: OrbitControls, gizmo: TransformControls, on: GestureHandlers) {
    this.#surface = surface
    this.#orbit = orbit
    this.#gizmo = gizmo
    this.#on = on
    const { signal } = this.#ending
    surface.addEventListener('pointerdown', this.#pointerDown, { signal, capture: true })
    surface.addEventListener('pointermove', this.#pointerMove, { signal })
    surface.addEventListener('pointerup', this.#pointerUp, { signal })
    surface.addEventListener('pointerleave', () => on.hover(null), { signal })
    surface.addEventListener('pointercancel', this.#pointerInterrupted, { signal })
    surface.addEventListener('lostpointercapture', this.#pointerInterrupted, { signal })
    surface.addEventListener('dragstart', (event) => event.preventDefault(), { signal })
    window.addEventListener('blur', () => this.interrupt(), { signal })
    document.addEventListener('visibilitychange', () => document.hidden && this.interrupt(), { signal })
    gizmo.addEventListener('dragging-changed', ({ value }) => {
      orbit.enabled = !value
      this.#hasDragged = true
    })
  }

  interrupt(): void {
    if (this.#pointers.size === 0 && !this.#gizmo.dragging) return
    const pointers = [...this.#pointers]
    this.#pointers.clear()
    this.#gizmo.dragging = false
    this.#gizmo.axis = null
    // Both forget what they were doing only when they are taken off.
    this.#orbit.disconnect()
    this.#gizmo.disconnect()
    for (const pointer of pointers) {
      if (this.#surface.hasPointerCapture(pointer)) this.#surface.releasePointerCapture(pointer)
    }
    this.#orbit.dispatchEvent({ type: 'end' }) // which it doesn't tell by itself then
    this.#orbit.connect(this.#surface)
    this.#gizmo.connect(this.#surface)
    this.#orbit.enabled = true
    this.#hasDragged = true // what is left of the gesture is no click
    this.#on.interrupted()
  }

  dispose(): void {
    this.#ending.abort()
  }

  /** Comes before the listeners of the controls. */
  readonly #pointerDown = (event: PointerEvent) => {
    event.preventDefault()
    // A second finger: both would pull at the handle.
    if (this.#gizmo.dragging) {
      event.stopImmediatePropagation()
      return this.interrupt()
    }
    this.#pointers.add(event.pointerId)
    this.#on.hover(null)
    this.#surface.focus({ preventScroll: true })
    this.#start = { x: event.clientX, y: event.clientY }
    this.#hasDragged = false
  }

  readonly #pointerMove = (event: PointerEvent) => {
    const now = performance.now()
    if (event.buttons !== 0 || now - this.#lastHover < HOVER_MS) return
    this.#lastHover = now
    this.#on.hover(event)
  }

  readonly #pointerUp = (event: PointerEvent) => {
    if (!this.#pointers.delete(event.pointerId) || event.button !== 0 || this.#hasDragged) return
    const way = Math.hypot(event.clientX - this.#start.x, event.clientY - this.#start.y)
    if (way <= CLICK_REACH) this.#on.click(event)
  }

  readonly #pointerInterrupted = ({ pointerId }: PointerEvent) => {
    if (this.#pointers.has(pointerId)) this.interrupt()
  }
}
