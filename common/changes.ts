import { record } from './record.ts'

/** What is changed in a record: of the records within it, too, only the fields that differ. Lists are changed as a whole. */
export type Changes<T> = T extends readonly unknown[]
  ? T
  : T extends object
    ? { [Field in keyof T]?: Changes<T[Field]> }
    : T

/** The record with the changes laid over it: whatever they don't name stays as it is. */
export function withChanges<T>(value: T, changes: Changes<NoInfer<T>>): T {
  const [fields, changed] = [record(value), record(changes)]
  if (!fields || !changed) return changes as T
  if (Object.keys(changed).length === 0) return value // whoever shows it needn't draw it anew
  const laidOver = Object.entries(changed).map(([field, change]) => [
    field,
    change === undefined ? fields[field] : withChanges(fields[field], change),
  ])
  return { ...fields, ...Object.fromEntries(laidOver) } as T
}

/** What leads from one state of a record to another. Fields can't be taken away: those to empty are set to null. */
export function changesBetween<T extends object>(before: T, after: T): Changes<T> {
  const changes = Object.entries(after).flatMap(([field, value]) => {
    const old = (before as Record<string, unknown>)[field]
    if (value === undefined || JSON.stringify(value) === JSON.stringify(old)) return []
    const [fields, oldFields] = [record(value), record(old)]
    return [[field, fields && oldFields ? changesBetween(oldFields, fields) : value] as const]
  })
  return Object.fromEntries(changes) as Changes<T>
}

interface Item {
  id: string
}

/**
 * The items of `now` with all that has been done to others between `before` and `after`: what was added, taken away or changed
 * there. So two who have changed the same list each keep what they did; of an item that both have changed, each keeps the fields
 * that the other has left alone. An item that either has taken away is gone.
 */
export function withItemChanges<T extends Item>(now: readonly T[], before: readonly T[], after: readonly T[]): T[] {
  const [old, next] = [byId(before), byId(after)]
  const kept = now.flatMap((item) => {
    const [from, to] = [old.get(item.id), next.get(item.id)]
    if (!to) return from ? [] : [item]
    return [withChanges(item, changesBetween(from ?? item, to))]
  })
  const present = byId(now)
  return [...kept, ...after.filter(({ id }) => !old.has(id) && !present.has(id))]
}

const byId = <T extends Item>(items: readonly T[]) => new Map(items.map((item) => [item.id, item]))
