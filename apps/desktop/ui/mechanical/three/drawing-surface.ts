import { WebGLRenderer } from 'three'
import { previewPixelRatio } from './pixel-ratio.ts'
import { hasSoftwareGraphics } from './software-graphics.ts'

/** A canvas that is as large as the element it lies in, and what draws into it. */
export class DrawingSurface {
  readonly canvas = document.createElement('canvas')
  readonly renderer: WebGLRenderer
  readonly #isSoftware = hasSoftwareGraphics()
  #size = ''

  constructor() {
    const context = this.canvas.getContext('webgl2', {
      antialias: !this.#isSoftware,
      powerPreference: 'high-performance',
    })
    if (!context) {
      throw new Error(
        '3D views need WebGL, which this window doesn’t offer. Restart it, or allow graphics acceleration in its settings.',
      )
    }
    this.renderer = new WebGLRenderer({ canvas: this.canvas, context })
    Object.assign(this.canvas.style, { display: 'block', width: '100%', height: '100%' })
  }

  /** Call it right before drawing: from its new size on the picture is empty. False if there is no room for any. */
  resize(isMoving = false): boolean {
    const { clientWidth: width, clientHeight: height } = this.canvas.parentElement ?? this.canvas
    if (width < 1 || height < 1) return false
    const ratio = previewPixelRatio(width, height, window.devicePixelRatio, isMoving, this.#isSoftware)
    const size = [width, height, ratio].join()
    if (size !== this.#size) {
      this.renderer.setPixelRatio(ratio)
      this.renderer.setSize(width, height, false)
      this.#size = size
    }
    return true
  }

  dispose(): void {
    this.renderer.dispose()
    this.renderer.forceContextLoss() // browsers keep few of them, and would take away one that is in use
    this.canvas.remove()
  }
}
