import { useEffect, useEffectEvent, useRef } from 'react'

/** For a dialog that asks to choose from a list: the focus begins at its first row, as soon as there is one. */
export function useFirstRow(first: string | undefined) {
  const listRef = useRef<{ focusRow: (key: string) => void }>(null)
  const hasRows = first !== undefined
  const focusFirst = useEffectEvent(() => {
    if (first !== undefined) listRef.current?.focusRow(first)
  })
  useEffect(() => focusFirst(), [hasRows])
  return listRef
}
