/** A row of a list, tree or table, as keys see it. */
export interface Row {
  key: string
  /** What letters find. */
  text: string
  /** In trees, from 1. */
  level?: number
  /** Whether the rows below it show; absent where there are none. */
  isOpen?: boolean | undefined
}

/** What a key does: it leads to a row, or unfolds or folds the present one. */
export type Step = { to: number } | { fold: boolean }

/** `page` is how many rows fit into the view. */
export function stepFor(rows: readonly Row[], from: number, key: string, page: number): Step | undefined {
  const to = (index: number): Step => ({ to: Math.max(0, Math.min(index, rows.length - 1)) })
  const { level, isOpen } = rows[from] ?? {}
  switch (key) {
    case 'ArrowDown':
      return to(from + 1)
    case 'ArrowUp':
      return to(from - 1)
    case 'PageDown':
      return to(from + page)
    case 'PageUp':
      return to(from - page)
    case 'Home':
      return to(0)
    case 'End':
      return to(rows.length - 1)
    case 'ArrowRight':
      if (isOpen === false) return { fold: false }
      return levelOf(rows[from + 1]) > levelOf(rows[from]) ? to(from + 1) : undefined
    case 'ArrowLeft': {
      if (isOpen) return { fold: true }
      const parent = rows.findLastIndex((row, index) => index < from && levelOf(row) < (level ?? 1))
      return parent < 0 ? undefined : to(parent)
    }
    default:
      return undefined
  }
}

const levelOf = (row: Row | undefined): number => row?.level ?? 1

const LONGEST_PAUSE = 800 // ms between two letters of one word

/** Finds rows by their first letters. The same letter again and again goes through all that begin with it. */
export class LetterSearch {
  #typed = ''
  #lastTime = -Infinity

  /** Whether a key at this time goes on with a word. Then a blank belongs to it, too. */
  isTyping(time: number): boolean {
    return time - this.#lastTime < LONGEST_PAUSE
  }

  /** The next row, around the end. `time` is that of the key, in ms. */
  find(rows: readonly Row[], from: number, letter: string, time: number): number | undefined {
    this.#typed = (this.isTyping(time) ? this.#typed : '') + letter.toLocaleLowerCase()
    this.#lastTime = time
    const next = (start: string, first: number): number | undefined => {
      for (let step = 0; step < rows.length; step++) {
        const index = (first + step) % rows.length
        if (rows[index]!.text.slice(0, start.length).toLocaleLowerCase() === start) return index
      }
      return undefined
    }
    const [first = ''] = this.#typed
    const isRepeated = this.#typed === first.repeat(this.#typed.length)
    const found = next(this.#typed, this.#typed.length > 1 ? from : from + 1)
    return found ?? (isRepeated ? next(first, from + 1) : undefined)
  }
}

/** The keys of all rows between two, in their order. */
export function keysBetween(rows: readonly Row[], one: number, other: number): string[] {
  return rows.slice(Math.min(one, other), Math.max(one, other) + 1).map(({ key }) => key)
}
