import type { ReactNode } from 'react'

export interface Column<T> {
  id: string
  heading: string
  /** For a column of boxes or buttons, which speak for themselves to whoever sees them. */
  hidesHeading?: boolean
  /** In pixels, or as CSS has it. Columns without one share what is left. */
  width?: number | string
  /** Numbers end at the right. */
  isNumber?: boolean
  /** The order of two rows by this column, which makes its heading a button. */
  compare?: (a: T, b: T) => number
  /** May hold fields and buttons: Tab reaches them from their row, and Enter where it does nothing else. */
  cell: (item: T) => ReactNode
}

export interface SortOrder {
  column: string
  isDescending: boolean
}

/** What a press on a heading does: up, then down, then the order in which the rows came. */
export function nextOrder(order: SortOrder | undefined, column: string): SortOrder | undefined {
  if (order?.column !== column) return { column, isDescending: false }
  return order.isDescending ? undefined : { column, isDescending: true }
}

/** Rows that are alike in the column stay in the order in which they came. */
export function sorted<T>(items: readonly T[], columns: readonly Column<T>[], order: SortOrder | undefined) {
  const compare = columns.find(({ id }) => id === order?.column)?.compare
  if (!order || !compare) return items
  return items.toSorted(order.isDescending ? (a, b) => compare(b, a) : compare)
}
