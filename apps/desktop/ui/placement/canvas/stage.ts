import { messageOf } from '@orvenix/common/message-of'
import type { Box, Point } from '@orvenix/common/polygons'
import { flushSync } from 'react-dom'
import { listenToInterruption, listenToPinch, type Pinch } from '../../kit/fingers.ts'
import { readDrop } from './drops.ts'
import { framedBox } from './framed.ts'
import {
  ARROWS,
  beginGesture,
  continueGesture,
  finishGesture,
  type Gesture,
  nudged,
  partAt,
  pressedSelection,
} from './gesture.ts'
import type { CanvasCallbacks, CanvasInputs } from './inputs.ts'
import { CanvasPicture } from './picture.ts'
import { shownParts } from './shown.ts'
import { fittedView, pannedView, type Size, toBoard, toCanvas, type View, wheelFactor, zoomedView } from './view.ts'

type Inputs = CanvasInputs & CanvasCallbacks

const HANDLE_REACH = 12
/** Whatever of these has changed is drawn at once. */
const DRAWN = ['session', 'baseline', 'selection', 'edges', 'net', 'side', 'gap', 'findings', 'disabled'] as const
const [PRIMARY_BUTTON, MIDDLE_BUTTON] = [0, 1]

/**
 * The canvas of the placement editor, from when it appears until it is disposed of: how the board is seen, and what is done
 * with pointer and keys. It changes no layout; it tells those around it what has become of one.
 */
export class PlacementStage {
  readonly #canvas: HTMLCanvasElement
  readonly #picture: CanvasPicture
  readonly #ending = new AbortController()
  #inputs: Inputs
  #view: View = { x: 0, y: 0, scale: 1 }
  /** The scale at which the whole board was fitted last: 100 %. */
  #fitScale = 1
  /** How the whole board was shown then. As long as it still is, it stays whole when panels take room from the canvas. */
  #fitted: View | null = null
  #size: Size = { width: 0, height: 0 }
  #gesture: Gesture | null = null
  /** What was selected before it. */
  #selectedBefore: readonly string[] = []
  #holdsSpace = false
  #drawing = 0
  #fitting = 0

  constructor(canvas: HTMLCanvasElement, inputs: Inputs) {
    this.#canvas = canvas
    this.#inputs = inputs
    this.#picture = new CanvasPicture(canvas)
    const { signal } = this.#ending
    const listen = <Kind extends keyof HTMLElementEventMap>(
      kind: Kind,
      act: (event: HTMLElementEventMap[Kind]) => void,
    ) => canvas.addEventListener(kind, act, { signal, passive: false })
    listen('wheel', (event) => this.#turnWheel(event))
    listen('pointerdown', (event) => this.#press(event))
    listen('pointermove', (event) => this.#move(event))
    listen('pointerup', (event) => this.#release(event))
    listen('pointercancel', () => this.#cancel())
    listen('blur', () => this.#cancel())
    signal.addEventListener(
      'abort',
      listenToInterruption(() => this.#interrupt()),
    )
    listenToPinch(canvas, (pinch) => this.#pinch(pinch), signal)
    listen('keydown', (event) => this.#pressKey(event))
    listen('keyup', (event) => {
      if (event.key === ' ') this.#holdsSpace = false
    })
    listen('dragover', (event) => {
      event.preventDefault()
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'copy'
    })
    listen('drop', (event) => void this.#drop(event))
    const sizes = new ResizeObserver(() => this.#measure())
    sizes.observe(canvas)
    const themes = new MutationObserver(() => {
      this.#picture.forgetTheme()
      this.#schedule()
    })
    themes.observe(document.documentElement, { attributeFilter: ['class', 'data-skin'] })
    signal.addEventListener('abort', () => {
      sizes.disconnect()
      themes.disconnect()
      cancelAnimationFrame(this.#drawing)
      cancelAnimationFrame(this.#fitting)
    })
    this.#fitSoon()
  }

  dispose(): void {
    this.#ending.abort()
  }

  update(inputs: Inputs): void {
    const before = this.#inputs
    this.#inputs = inputs
    // What is dragged is a copy of a layout that is gone, and would bring it back.
    if (this.#gesture && this.#gesture.mode !== 'pan' && inputs.session !== before.session) this.#cancel()
    if (inputs.focus.nonce !== before.focus.nonce) this.#fitSoon()
    if (inputs.zoom.nonce !== before.zoom.nonce && inputs.zoom.nonce !== 0) {
      const { width, height } = this.#size
      this.#look(zoomedView(this.#view, inputs.zoom.factor, [width / 2, height / 2]))
      this.#draw()
    } else if (DRAWN.some((name) => inputs[name] !== before[name])) this.#draw()
  }

  /** Frames parts or a reserved area; without any, the whole board. */
  fit(ids: readonly string[] = []): void {
    const { clientWidth: width, clientHeight: height } = this.#canvas
    if (width === 0 || height === 0) return
    this.#size = { width, height }
    const view = this.#fittedView(framedBox(this.#inputs.session, ids))
    if (ids.length === 0) {
      this.#fitScale = view.scale
      this.#fitted = view
    }
    this.#look(view)
    this.#draw()
  }

  /** In what the tools and panels over its edges leave of the canvas: the style sheet tells. */
  #fittedView(box: Box): View {
    const { scrollPaddingLeft, scrollPaddingRight, scrollPaddingBottom } = getComputedStyle(this.#canvas)
    const [left = 0, right = 0, bottom = 0] = [scrollPaddingLeft, scrollPaddingRight, scrollPaddingBottom].map(
      (covered) => parseFloat(covered) || 0,
    )
    const { width, height } = this.#size
    const view = fittedView(box, { width: width - left - right, height: height - bottom })
    return { ...view, x: view.x + left }
  }

  #look(view: View): void {
    this.#view = view
    this.#inputs.onZoom(Math.round((view.scale / this.#fitScale) * 100))
  }

  #fitSoon(): void {
    cancelAnimationFrame(this.#fitting)
    this.#fitting = requestAnimationFrame(() => this.fit(this.#inputs.focus.ids))
  }

  /** What is in the middle stays there, unless all of the board was in sight. */
  #measure(): void {
    const { clientWidth: width, clientHeight: height } = this.#canvas
    const before = this.#size
    if (width === 0 || height === 0 || (width === before.width && height === before.height)) return
    if (before.width === 0) return this.fit(this.#inputs.focus.ids)
    if (this.#view === this.#fitted) return this.fit()
    this.#size = { width, height }
    const { x, y, scale } = this.#view
    this.#view = { x: x + (width - before.width) / 2, y: y + (height - before.height) / 2, scale }
    this.#draw()
  }

  #schedule(): void {
    cancelAnimationFrame(this.#drawing)
    this.#drawing = requestAnimationFrame(() => this.#draw())
  }

  #draw(): void {
    cancelAnimationFrame(this.#drawing)
    this.#picture.draw(this.#inputs, this.#gesture, this.#view, this.#size)
  }

  /** Where on the canvas something happens, in pixels. */
  #place({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>): Point {
    const { left, top } = this.#canvas.getBoundingClientRect()
    return [clientX - left, clientY - top]
  }

  #turnWheel(event: WheelEvent): void {
    event.preventDefault()
    if (this.#gesture) return
    this.#look(zoomedView(this.#view, wheelFactor(event), this.#place(event)))
    this.#schedule()
  }

  #pinch({ from, to, factor }: Pinch): void {
    const { x, y, scale } = this.#view
    const moved = { x: x + to.x - from.x, y: y + to.y - from.y, scale }
    this.#look(zoomedView(moved, factor, this.#place({ clientX: to.x, clientY: to.y })))
    this.#schedule()
  }

  #press(event: PointerEvent): void {
    const { button, shiftKey, pointerId } = event
    if (this.#gesture || (button !== PRIMARY_BUTTON && button !== MIDDLE_BUTTON)) return
    event.preventDefault()
    // A field that is left here may still change the layout, and it is the new one that is dragged.
    flushSync(() => this.#canvas.focus({ preventScroll: true, focusVisible: false }))
    const inputs = this.#inputs
    const place = this.#place(event)
    const at = toBoard(this.#view, place)
    const pans = button === MIDDLE_BUTTON || this.#holdsSpace || inputs.mode === 'pan'
    if (inputs.disabled && !pans) return
    const draws = !pans && inputs.mode === 'area'
    const resizes = !pans && !draws && this.#isOnHandle(place)
    const part = pans || draws || resizes ? undefined : partAt(inputs, at)
    let ids = (this.#selectedBefore = inputs.selection)
    if (part) ids = pressedSelection(inputs, part, shiftKey)
    else if (!pans && !shiftKey) ids = []
    const isHeld = !part || (!shiftKey && !inputs.swapActive)
    if (part || (!pans && !shiftKey)) inputs.onSelection(ids, isHeld ? 'down' : this.#atEnd(place))
    if (!isHeld) return
    const mode = pans ? 'pan' : resizes ? 'resize' : draws ? 'area' : part ? 'move' : 'box'
    this.#gesture = beginGesture(mode, inputs.session, ids, at, shiftKey)
    this.#canvas.setPointerCapture(pointerId)
  }

  #isOnHandle([px, py]: Point): boolean {
    const { x, y, w, h } = this.#inputs.session.board
    const [cornerX, cornerY] = toCanvas(this.#view, [x + w, y + h])
    return Math.hypot(px - cornerX, py - cornerY) < HANDLE_REACH
  }

  #move(event: PointerEvent): void {
    const gesture = this.#gesture
    if (!gesture) return
    const at = toBoard(this.#view, this.#place(event))
    if (gesture.mode === 'pan') this.#view = pannedView(this.#view, gesture.start, at)
    else continueGesture(gesture, this.#inputs, at, event.timeStamp)
    this.#schedule()
  }

  /** Half a part more than the inspector is wide. */
  #atEnd([x]: Point): 'at end' | undefined {
    const wide = parseFloat(getComputedStyle(this.#canvas).getPropertyValue('--zq-side'))
    return x > this.#size.width - wide - 60 ? 'at end' : undefined
  }

  #release(event: PointerEvent): void {
    const gesture = this.#gesture
    if (!gesture) return
    this.#gesture = null
    this.#canvas.releasePointerCapture(event.pointerId)
    this.#attempt(() => finishGesture(gesture, this.#inputs, this.#atEnd(this.#place(event))))
    this.#schedule()
  }

  /** The first of two fingers has meant nothing by itself, nor has it selected anything. */
  #interrupt(): void {
    if (!this.#gesture) return
    this.#cancel()
    this.#inputs.onSelection(this.#selectedBefore, 'down')
  }

  /** Drops what is being done with the pointer, with all that it has moved. */
  #cancel(): void {
    this.#gesture = null
    this.#holdsSpace = false
    this.#schedule()
  }

  #attempt(act: () => void): void {
    try {
      act()
    } catch (error) {
      this.#inputs.onError(messageOf(error))
    }
  }

  #pressKey(event: KeyboardEvent): void {
    const act = this.#keyAction(event.key.toLowerCase(), event)
    if (!act) return
    event.preventDefault()
    event.stopPropagation()
    this.#attempt(act)
  }

  /** What a key does here; none for keys that belong to others. */
  #keyAction(key: string, { ctrlKey, metaKey, shiftKey }: KeyboardEvent): (() => void) | undefined {
    const inputs = this.#inputs
    const edit = (act: () => void) => (inputs.disabled ? () => {} : act)
    const hasModifier = ctrlKey || metaKey
    if (key === 'a' && hasModifier)
      return () => inputs.onSelection(shownParts(inputs.session, inputs.side).map(({ id }) => id))
    if (key === ' ') return () => void (this.#holdsSpace = true)
    if (key === 'escape') {
      return () => {
        this.#cancel()
        inputs.onEscape()
      }
    }
    if (key === 'home') return () => this.fit()
    if (key === 'f') return () => this.fit(inputs.selection)
    if (key === 'z') return edit(() => hasModifier && (shiftKey ? inputs.onRedo() : inputs.onUndo()))
    if (key === 'r') return edit(inputs.onRotate)
    if (key in ARROWS) {
      return edit(() => {
        const session = inputs.selection.length > 0 ? nudged(inputs, key, shiftKey) : null
        if (session) inputs.onCommit(session)
      })
    }
    return undefined
  }

  async #drop(event: DragEvent): Promise<void> {
    event.preventDefault()
    const inputs = this.#inputs
    if (inputs.disabled || !event.dataTransfer) return
    const at = toBoard(this.#view, this.#place(event))
    const target = partAt(inputs, at)?.id ?? null
    try {
      const dropped = await readDrop(event.dataTransfer)
      if (this.#ending.signal.aborted) return
      if (dropped instanceof File) inputs.onFile(dropped)
      else if (dropped) inputs.onFootprint(dropped, target, at)
    } catch (error) {
      inputs.onError(messageOf(error))
    }
  }
}
