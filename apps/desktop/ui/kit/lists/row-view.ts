import { RowHeights } from './row-heights.ts'
import { visiblePart } from './visible-part.ts'

const AHEAD = 12 // rows beyond each end of the view, drawn before they are needed
const FIRST = 24

interface View {
  first: number
  end: number
  /** Where each row begins, and at last where all end. */
  tops: Float64Array
  /** The height of most rows. */
  usual: number
}

/** Finds out which rows of a list are in view. They are the elements with `data-row` in its body, which doesn't scroll itself. */
export class RowView {
  #heights = new RowHeights()
  #body: HTMLElement | null = null
  #listener: (() => void) | undefined
  view: View = { first: 0, end: FIRST, tops: this.#heights.tops, usual: 0 }

  readonly subscribe = (listener: () => void) => {
    this.#listener = listener
    return () => (this.#listener = undefined)
  }

  /** To be told whenever rows have been drawn: any of them may have got another height. */
  hasDrawn(body: HTMLElement | null, rows: readonly { key: string }[]): void {
    this.#body = body
    this.#heights.arrange(rows)
    this.#update()
  }

  /** Follows everything that moves or resizes the list, until the result is called. */
  watch(body: HTMLElement): () => void {
    const onScroll = ({ target }: Event) => {
      if (target instanceof Node && target.contains(body)) this.#update()
    }
    let width = body.offsetWidth
    const sizes = new ResizeObserver(() => {
      if (body.offsetWidth !== width) this.#heights.forget()
      width = body.offsetWidth
      this.#update()
    })
    for (let box: Element | null = body; box; box = box.parentElement) sizes.observe(box)
    document.addEventListener('scroll', onScroll, { capture: true, passive: true })
    return () => {
      sizes.disconnect()
      document.removeEventListener('scroll', onScroll, true)
    }
  }

  #update(): void {
    if (!this.#body) return
    const part = visiblePart(this.#body)
    if (part.bottom <= part.top) return // hidden
    for (const row of this.#body.querySelectorAll<HTMLElement>('[data-row]')) {
      this.#heights.measure(row.dataset['row']!, row.offsetHeight)
    }
    const { tops, usual } = this.#heights
    const [first, end] = [this.#heights.at(part.top), this.#heights.at(part.bottom) + 1]
    const { view } = this
    const isDrawn = view.first <= first && end <= view.end
    if (isDrawn && view.tops.length === tops.length && view.usual === usual) return
    this.view = { first: Math.max(0, first - AHEAD), end: end + AHEAD, tops, usual }
    this.#listener?.()
  }
}
