/*
 * Draws the ends of a measurement as round sprites and the way between them as a light line on a
 * wider dark one. The constructor fixes the places, but sizes in pixels depend on the camera and
 * the picture, so `updateViewport` has to run before the first drawing and again when either
 * changes. `dispose` releases the parts and empties the group.
 */
import {
  Color,
  DataTexture,
  Group,
  LinearFilter,
  type PerspectiveCamera,
  Sprite,
  SpriteMaterial,
  SRGBColorSpace,
  type Vector3,
} from 'three'
import { Line2 } from 'three/addons/lines/Line2.js'
import { LineGeometry } from 'three/addons/lines/LineGeometry.js'
import { LineMaterial } from 'three/addons/lines/LineMaterial.js'
import { disposeModel } from '../three/dispose-model.ts'

/** How high an end is in the picture, in pixels of the page. */
const ENDPOINT_PIXELS = 16
/** A dark line below a light one shows before everything. */
const [INK, ACCENT] = ['#152018', '#ffe29a']
const TEXTURE_SIZE = 64

const DRAWN_OVER = { transparent: true, depthTest: false, depthWrite: false, toneMapped: false }

/** The first point of a measurement, or both with a line between them. They are as large from near as from far. */
export class MeasurementOverlay extends Group {
  readonly #ends: Sprite[]
  readonly #strokes: Line2[]

  constructor(start: Vector3, end?: Vector3) {
    super()
    // On a group, this order sorts all its content against the rest of the scene; the orders 0 to
    // 2 of its parts count only within it.
    this.renderOrder = 50
    // Two ends in one place get no line, as it would have no direction.
    this.#strokes = end && !end.equals(start) ? strokesBetween(start, end) : []
    // Without attenuation a sprite's scale no longer shrinks with distance, which is what lets
    // `updateViewport` set one size for both ends.
    const dot = new SpriteMaterial({ map: endpointTexture(), sizeAttenuation: false, ...DRAWN_OVER })
    this.#ends = (end ? [start, end] : [start]).map((place) => {
      const sprite = new Sprite(dot)
      sprite.position.copy(place)
      sprite.renderOrder = 2
      sprite.frustumCulled = false
      return sprite
    })
    this.add(...this.#strokes, ...this.#ends)
  }

  updateViewport(camera: PerspectiveCamera, width: number, height: number): void {
    if (width <= 0 || height <= 0) return
    // Element 5 is the camera's vertical magnification, so a scale covers scale × element × height
    // / 2 pixels. With a height of 800 and an element of 2, 32 / 1600 = 0.02, which is 16 pixels.
    const size = (2 * ENDPOINT_PIXELS) / (height * camera.projectionMatrix.elements[5])
    for (const end of this.#ends) end.scale.setScalar(size)
    // The line material needs the size of the picture to turn its width into pixels.
    for (const { material } of this.#strokes) material.resolution.set(width, height)
  }

  override dispose(): void {
    disposeModel(this)
    this.clear()
  }
}

function strokesBetween(start: Vector3, end: Vector3): Line2[] {
  const geometry = new LineGeometry().setPositions([...start.toArray(), ...end.toArray()])
  const widths = [
    [INK, 7],
    [ACCENT, 3],
  ] as const
  return widths.map(([color, linewidth], order) => {
    const line = new Line2(geometry, new LineMaterial({ color, linewidth, ...DRAWN_OVER }))
    // The dark line comes first, 7 wide, and the light one of 3 on top leaves 2 dark pixels on
    // each side.
    line.renderOrder = order
    line.frustumCulled = false
    return line
  })
}

/** A dark disc with a light ring. */
export function endpointTexture(): DataTexture {
  const [ink, accent] = [INK, ACCENT].map((color) => {
    // `Color` holds linear values, while the texture is marked as sRGB, so the bytes are taken in
    // sRGB.
    const { r, g, b } = new Color(color).getRGB({ r: 0, g: 0, b: 0 }, SRGBColorSpace)
    return [r, g, b].map((part) => Math.round(part * 255))
  })
  const pixels = new Uint8Array(TEXTURE_SIZE ** 2 * 4)
  const middle = TEXTURE_SIZE / 2
  for (let at = 0; at < TEXTURE_SIZE ** 2; at++) {
    const [x, y] = [(at % TEXTURE_SIZE) + 0.5, Math.floor(at / TEXTURE_SIZE) + 0.5]
    const radius = Math.hypot(x - middle, y - middle)
    // Fades the rim over its last pixel: a radius of 31.5 gives 0.5 and an alpha of 128.
    const coverage = Math.min(1, Math.max(0, middle - radius))
    pixels.set([...(radius > 7 && radius < 21 ? accent! : ink!), Math.round(255 * coverage)], at * 4)
  }
  const texture = new DataTexture(pixels, TEXTURE_SIZE, TEXTURE_SIZE)
  texture.colorSpace = SRGBColorSpace
  texture.magFilter = LinearFilter
  texture.minFilter = LinearFilter
  texture.needsUpdate = true
  return texture
}
