const FIRST_GUESS = 32

/** Where rows stand, although only those that have been drawn have a known height. */
export class RowHeights {
  #rows: readonly { key: string }[] = []
  /** That of a row which has not been measured: as high as the first that was. */
  #usual = 0
  #known = new Map<string, number>()
  #tops: Float64Array | undefined

  arrange(rows: readonly { key: string }[]): void {
    if (rows === this.#rows) return
    this.#rows = rows
    this.#tops = undefined
  }

  get usual(): number {
    return this.#usual || FIRST_GUESS
  }

  measure(key: string, height: number): void {
    if (height === 0 || (this.#known.get(key) ?? this.#usual) === height) return
    if (this.#usual === 0) this.#usual = height
    else if (height === this.#usual) this.#known.delete(key)
    else this.#known.set(key, height)
    this.#tops = undefined
  }

  /** The rows have got another width. */
  forget(): void {
    this.#known.clear()
    this.#usual = 0
    this.#tops = undefined
  }

  /** Where each row begins, and at last where all end. */
  get tops(): Float64Array {
    if (this.#tops) return this.#tops
    const tops = new Float64Array(this.#rows.length + 1)
    const { usual } = this
    this.#rows.forEach(({ key }, index) => {
      tops[index + 1] = tops[index]! + (this.#known.get(key) ?? usual)
    })
    return (this.#tops = tops)
  }

  /** The row at a height; the first or last one for what lies beyond them. */
  at(height: number): number {
    const { tops } = this
    let low = 0
    let high = Math.max(0, this.#rows.length - 1)
    while (low < high) {
      const middle = (low + high + 1) >> 1
      if (tops[middle]! <= height) low = middle
      else high = middle - 1
    }
    return low
  }
}
