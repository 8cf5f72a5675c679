/** A copy of the map with the key's value replaced, or without the key for null. */
export function withEntry<T>(map: Record<string, T>, key: string, value: T | null): Record<string, T> {
  if (value !== null) return { ...map, [key]: value }
  const { [key]: _, ...others } = map
  return others
}

/** The same with the entry at the end, and of all entries only the last ones. */
export const withLastEntry = <T>(map: Record<string, T>, key: string, value: T | null, limit: number) =>
  lastEntries(withEntry(withEntry(map, key, null), key, value), limit)

export const lastEntries = <T>(map: Record<string, T>, limit: number): Record<string, T> =>
  Object.fromEntries(Object.entries(map).slice(-limit))
