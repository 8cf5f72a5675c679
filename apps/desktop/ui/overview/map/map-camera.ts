import { handMoved } from '../../../data/connection/hand.ts'
import type { DrawingBox, Point } from '../../drawings/viewer/svg-geometry.ts'
import { clamp, fitBox, type Size } from './map-geometry.ts'

const CLOSEST = 120
const FURTHEST = 10_000_000
const FIRST_ASPECT = 1.7
const WHEEL_SPEED = 0.0025
const MOST_PER_EVENT = 120
/** As long after its last step the camera has come to rest. */
const REST_MS = 200

/**
 * Which rectangle of the map is seen. It lives outside of React: a pan moves it with every frame, and only what follows it
 * is drawn anew.
 */
export class MapCamera {
  /** In units of the map. */
  box: DrawingBox
  /** Around all boards. */
  bounds: DrawingBox
  /** In pixels. */
  viewport: Size = { width: 1000, height: 600 }
  /** With the wheel or a drag, the next change comes with the next frame. */
  isMoving = false
  /** What was seen when it stood still last. */
  restedAt: DrawingBox
  #isMeasured = false
  #rest: ReturnType<typeof setTimeout> | undefined
  readonly #listeners = new Set<() => void>()

  constructor(bounds: DrawingBox) {
    this.bounds = bounds
    this.box = this.restedAt = fitBox(bounds, FIRST_ASPECT)
  }

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  /** Goes on showing the same height around the same middle. The first time, everything is shown. */
  measure({ width, height }: Size): void {
    if (width === 0 || height === 0) return
    this.viewport = { width, height }
    if (!this.#isMeasured) {
      this.#isMeasured = true
      return this.fit()
    }
    const { box } = this
    const across = (box.height * width) / height
    this.show({ ...box, width: across, x: box.x + (box.width - across) / 2 })
  }

  fit(): void {
    this.show(fitBox(this.bounds, this.viewport.width / this.viewport.height))
  }

  /** Nearer with a factor above 1. The anchor keeps its place on the screen. */
  zoom(factor: number, anchor?: Point, isMoving = false): void {
    const { x, y, width, height } = this.box
    const across = width / factor
    if (across < CLOSEST || across > FURTHEST) return
    const held = anchor ?? { x: x + width / 2, y: y + height / 2 }
    const next = { x: held.x - (held.x - x) / factor, y: held.y - (held.y - y) / factor }
    this.show({ ...next, width: across, height: height / factor }, isMoving)
  }

  /** `place` is that of the pointer, in fractions of the viewport. */
  turnWheel(delta: number, place: Point): void {
    this.zoomAt(Math.exp(-clamp(delta, -MOST_PER_EVENT, MOST_PER_EVENT) * WHEEL_SPEED), place)
  }

  /** In the middle of a movement, around a place in fractions of the viewport. */
  zoomAt(factor: number, place: Point): void {
    const { x, y, width, height } = this.box
    this.zoom(factor, { x: x + place.x * width, y: y + place.y * height }, true)
  }

  /** Moves by fractions of what is seen. */
  pan({ x, y }: Point, from = this.box): void {
    this.show({ ...from, x: from.x + x * from.width, y: from.y + y * from.height }, true)
  }

  /** Moves no further than it takes to see the whole of it. */
  reveal({ x, y, width, height }: DrawingBox): void {
    const { box } = this
    const into = (from: number, length: number, start: number, size: number) =>
      length > size || (start <= from && from + length <= start + size)
        ? start
        : clamp(start, from + length - size, from)
    const next = { ...box, x: into(x, width, box.x, box.width), y: into(y, height, box.y, box.height) }
    if (next.x !== box.x || next.y !== box.y) this.show(next)
  }

  show(box: DrawingBox, isMoving = false): void {
    this.box = box
    this.isMoving = isMoving
    clearTimeout(this.#rest)
    if (isMoving) {
      handMoved()
      this.#rest = setTimeout(() => this.show(this.box), REST_MS)
    } else {
      this.restedAt = box
    }
    this.#tell()
  }

  /** Pixels for each unit of the map. */
  scaleOf({ width }: DrawingBox): number {
    return this.viewport.width / width
  }

  /** The boards have been arranged anew. The camera stays; whoever stands beside one of them goes along. */
  arranged(bounds: DrawingBox): void {
    this.bounds = bounds
    this.#tell()
  }

  #tell(): void {
    for (const listener of this.#listeners) listener()
  }
}
