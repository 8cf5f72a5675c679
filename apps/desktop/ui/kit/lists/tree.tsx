import { useMemo } from 'react'
import { type ListProps, RowList } from './row-list.tsx'
import { treeRows } from './tree-rows.ts'

interface Props<T> extends ListProps<T> {
  roots: readonly T[]
  /** What lies in an item; nothing for one that can't hold any. */
  childrenOf: (item: T) => readonly T[] | undefined
  /** The keys of the items that show what lies in them. */
  open: ReadonlySet<string>
  onFold: (item: T, isOpen: boolean) => void
}

/** Things that lie in others. Like a `List`; Right opens or goes in, Left closes or goes out, and so does a click where nothing can be chosen. */
export function Tree<T>({ roots, keyOf, textOf, childrenOf, open, onOpen, ...rest }: Props<T>) {
  const { onChoose, onFold } = rest
  const rows = useMemo(
    () => treeRows(roots, { keyOf, textOf, childrenOf, isOpen: (key) => open.has(key) }),
    [roots, keyOf, textOf, childrenOf, open],
  )
  const foldOrOpen = (item: T) => {
    if (childrenOf(item)) onFold(item, !open.has(keyOf(item)))
    else onOpen?.(item)
  }
  return <RowList {...rest} isTree rows={rows} onOpen={onChoose ? onOpen : foldOrOpen} />
}
