import { useMemo } from 'react'
import { type ListProps, RowList } from './row-list.tsx'

/**
 * Things with one name each. Arrow keys and letters move in it, Enter opens, Space chooses, Tab goes on to the row's tools.
 * It scrolls where its height is limited, or with what is around it.
 */
export function List<T>({ items, keyOf, textOf, ...rest }: ListProps<T> & { items: readonly T[] }) {
  const rows = useMemo(
    () =>
      items.map((item, index) => ({
        item,
        key: keyOf(item),
        text: textOf(item),
        position: index + 1,
        size: items.length,
      })),
    [items, keyOf, textOf],
  )
  return <RowList {...rest} rows={rows} />
}
