import { type RefObject, useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react'
import { RowView } from './row-view.ts'

interface DrawnRow {
  index: number
  /** What the rows between this one and the one drawn before would take. */
  gap: number
}

/**
 * Which rows to draw: those in view, and some that are kept wherever they are, such as the one at which Tab stops. `rest` is
 * what those after the last one would take.
 */
export function useDrawnRows(
  bodyRef: RefObject<HTMLElement | null>,
  rows: readonly { key: string }[],
  ...kept: readonly number[]
): { drawn: DrawnRow[]; rest: number } {
  const [store] = useState(() => new RowView())
  const { first, end, tops } = useSyncExternalStore(store.subscribe, () => store.view)
  useLayoutEffect(() => store.hasDrawn(bodyRef.current, rows))
  useEffect(() => (bodyRef.current ? store.watch(bodyRef.current) : undefined), [store, bodyRef])

  const topOf = (index: number) => tops[Math.min(index, tops.length - 1)]!
  const indices = [...new Set(kept)].filter((index) => index >= 0 && (index < first || index >= end))
  for (let index = first; index < Math.min(end, rows.length); index++) indices.push(index)
  indices.sort((a, b) => a - b)
  const drawn = indices.map((index, place) => {
    const before = indices[place - 1]
    return { index, gap: topOf(index) - (before === undefined ? 0 : topOf(before + 1)) }
  })
  return { drawn, rest: topOf(rows.length) - topOf((indices.at(-1) ?? -1) + 1) }
}
