import type { Row } from './rows.ts'

/** A row with its place among those beside it, from 1, and how many these are. */
export interface ItemRow<T> extends Row {
  item: T
  position: number
  size: number
}

interface Shape<T> {
  keyOf: (item: T) => string
  textOf: (item: T) => string
  /** What lies in an item; nothing for one that can't hold any. */
  childrenOf: (item: T) => readonly T[] | undefined
  isOpen: (key: string) => boolean
}

/** The rows that a tree shows: those that lie in folded ones are left out. */
export function treeRows<T>(roots: readonly T[], { keyOf, textOf, childrenOf, isOpen }: Shape<T>): ItemRow<T>[] {
  const rows: ItemRow<T>[] = []
  const add = (items: readonly T[], level: number) => {
    items.forEach((item, index) => {
      const key = keyOf(item)
      const children = childrenOf(item)
      const shows = children && isOpen(key)
      rows.push({ item, key, text: textOf(item), level, isOpen: shows, position: index + 1, size: items.length })
      if (shows) add(children, level + 1)
    })
  }
  add(roots, 1)
  return rows
}
