import { defaultFilter } from 'cmdk'
import type { Command } from './app-actions.ts'

export interface PaletteItem {
  /** Tells the items apart; two projects may have one name. */
  id: string
  label: string
  /** What a query is compared with. */
  terms: string
  /** The keys that do the same. */
  hint?: string | null | undefined
  /** A word about the item, at its end. */
  note?: string | null | undefined
  /** Absent when the item only tells something. */
  run?: Command
  /** The palette stays open, or is closed by the command itself when it succeeds. */
  keepsOpen?: boolean
}

export interface PaletteGroup {
  /** Where two groups can have one heading. */
  id?: string
  heading: string
  items: PaletteItem[]
}

/** Items in which every word of the query occurs, in their own order. */
export const withEveryWord = (terms: string, query: string): number =>
  Number(
    query
      .toLowerCase()
      .split(/\s+/)
      .every((word) => terms.toLowerCase().includes(word)),
  )

/**
 * What the query leaves, the best matches first, and of equal ones those that are called so; groups without any are left
 * out.
 */
export function filterPalette(
  groups: PaletteGroup[],
  query: string,
  score: (terms: string, query: string) => number = defaultFilter,
): PaletteGroup[] {
  const text = query.trim()
  const isCalledSo = ({ label }: PaletteItem) => label.toLowerCase().startsWith(text.toLowerCase())
  const scored = groups.map((group) => ({
    group,
    items: group.items
      .map((item) => ({ item, score: text ? score(item.terms, text) : 1 }))
      .filter((entry) => entry.score > 0)
      .toSorted((a, b) => b.score - a.score || Number(isCalledSo(b.item)) - Number(isCalledSo(a.item))),
  }))
  return scored
    .filter(({ items }) => items.length > 0)
    .toSorted((a, b) => b.items[0]!.score - a.items[0]!.score)
    .map(({ group, items }) => ({ ...group, items: items.map(({ item }) => item) }))
}
