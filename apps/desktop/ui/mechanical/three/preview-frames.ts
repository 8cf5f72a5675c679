/** Draws when asked, at most once for each picture that the screen shows. */
export class PreviewFrames {
  readonly #draw: () => void
  #pending = 0
  #prepare: (() => void) | undefined

  constructor(draw: () => void) {
    this.#draw = draw
  }

  render(): void {
    this.#pending ||= requestAnimationFrame(() => {
      this.#pending = 0
      const prepare = this.#prepare
      this.#prepare = undefined
      prepare?.()
      this.#draw()
    })
  }

  /** Changes something right before the drawing: a buffer is empty from its new size on until it is drawn. */
  renderWith(prepare: () => void): void {
    this.#prepare = prepare
    this.render()
  }

  dispose(): void {
    cancelAnimationFrame(this.#pending)
    this.#pending = 0
    this.#prepare = undefined
  }
}
