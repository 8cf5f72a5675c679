interface Entry<T> {
  value: T
  /** Names the edit that led away from the value. */
  label: string
}

/**
 * Earlier and undone states of something that is edited, each with the name of its edit. It keeps copies of its own: whoever
 * goes on editing a value that went in or came out changes none of them.
 */
export class UndoHistory<T extends object> {
  /** Absent until the first reset. */
  current: T | undefined
  /** Newest last, as in `future`. */
  past: Entry<T>[] = []
  future: Entry<T>[] = []

  /** As many steps are kept. */
  limit: number

  constructor(limit = 50) {
    this.limit = limit
  }

  get undoLabel(): string | null {
    return this.past.at(-1)?.label ?? null
  }

  get redoLabel(): string | null {
    return this.future.at(-1)?.label ?? null
  }

  reset(value: T): void {
    this.current = structuredClone(value)
    this.past = []
    this.future = []
  }

  /** Changes every state alike, so that no step takes back what others have done. */
  revise(change: (value: T) => T): void {
    const revised = (entries: Entry<T>[]) => entries.map((entry) => ({ ...entry, value: change(entry.value) }))
    this.current = this.current && change(this.current)
    this.past = revised(this.past)
    this.future = revised(this.future)
  }

  /** Tells whether there is a new step: a value like the current one makes none. */
  commit(value: T, label: string): boolean {
    if (!this.current) {
      this.reset(value)
      return false
    }
    if (isSameJson(value, this.current)) return false
    this.past = [...this.past, { value: this.current, label }].slice(-this.limit)
    this.current = structuredClone(value)
    this.future = []
    return true
  }

  /** The value that is current now, or null when there is nothing to undo. */
  undo(): T | null {
    return this.#step(this.past, this.future)
  }

  redo(): T | null {
    return this.#step(this.future, this.past)
  }

  #step(from: Entry<T>[], to: Entry<T>[]): T | null {
    const entry = this.current && from.pop()
    if (!this.current || !entry) return null
    to.push({ value: this.current, label: entry.label })
    this.current = entry.value
    return structuredClone(entry.value)
  }
}

/** Whether two values are the same when stored: the order of keys doesn't count, and an unset field is an absent one. */
export const isSameJson = (one: unknown, other: unknown): boolean => sortedJson(one) === sortedJson(other)

const sortedJson = (value: unknown): string =>
  JSON.stringify(value, (_key, part: unknown) =>
    part && typeof part === 'object' && !Array.isArray(part)
      ? Object.fromEntries(Object.entries(part).sort(([one], [other]) => (one < other ? -1 : 1)))
      : part,
  )
