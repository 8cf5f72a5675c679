/** What is at a place now, or the text that has been added to what was there. Without a value nothing is there any more. */
export type Change = [at: string[], value?: unknown, isMore?: true]

type Fields = Record<string, unknown>

const isNested = (value: unknown, depth: number): value is Fields =>
  depth > 0 && typeof value === 'object' && value !== null

/** A copy of records and lists down to a depth. What lies below is shared. */
export function copyOf<T>(value: T, depth: number): T {
  if (!isNested(value, depth)) return value
  if (Array.isArray(value)) return value.map((item: unknown) => copyOf(item, depth - 1)) as T
  return Object.fromEntries(Object.entries(value).map(([field, item]) => [field, copyOf(item, depth - 1)])) as T
}

/** Makes an earlier copy the same as its original is now, and tells what that took. */
export function catchUp<T extends object>(copy: T, now: T, depth: number): Change[] {
  const changes: Change[] = []
  const look = (old: Fields, fresh: Fields, left: number, at: string[]) => {
    if (Array.isArray(old) && Array.isArray(fresh) && old.length > fresh.length) {
      changes.push([[...at, 'length'], (old.length = fresh.length)])
    }
    for (const field in old) {
      if (old[field] === undefined || fresh[field] !== undefined) continue
      delete old[field]
      changes.push([[...at, field]])
    }
    for (const field in fresh) {
      const [before, value] = [old[field], fresh[field]]
      if (before === value) continue
      if (isNested(before, left) && isNested(value, left) && Array.isArray(before) === Array.isArray(value)) {
        look(before, value, left - 1, [...at, field])
        continue
      }
      old[field] = copyOf(value, left)
      const isMore = typeof value === 'string' && typeof before === 'string' && value.startsWith(before)
      changes.push(isMore ? [[...at, field], value.slice(before.length), true] : [[...at, field], value])
    }
  }
  look(copy as Fields, now as Fields, depth - 1, [])
  return changes
}

/** Does the same to a record that has been stored before. */
export function applyChanges(stored: object, changes: readonly Change[]): void {
  for (const [at, value, isMore] of changes) {
    let place = stored as Fields
    for (const field of at.slice(0, -1)) place = place[field] as Fields
    const last = at.at(-1)!
    if (value === undefined) delete place[last]
    else place[last] = isMore ? [place[last], value].join('') : value
  }
}
