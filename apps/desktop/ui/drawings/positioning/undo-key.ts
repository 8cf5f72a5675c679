import { useEffect, useEffectEvent } from 'react'
import { modalDialogs } from '../../kit/focus/focus.ts'
import { takesText } from '../../kit/focus/keys.ts'

/** Ctrl + Z or Cmd + Z, wherever the focus is, as long as nothing else there can be undone. */
export function useUndoKey(isActive: boolean, undo: () => void): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey, shiftKey, target } = event
    if (key.toLowerCase() !== 'z' || !(ctrlKey || metaKey) || altKey || shiftKey) return
    if (event.defaultPrevented || takesText(target) || modalDialogs().length > 0) return
    event.preventDefault()
    undo()
  })
  useEffect(() => {
    if (!isActive) return undefined
    const listener = (event: KeyboardEvent) => onKeyDown(event)
    addEventListener('keydown', listener)
    return () => removeEventListener('keydown', listener)
  }, [isActive])
}
