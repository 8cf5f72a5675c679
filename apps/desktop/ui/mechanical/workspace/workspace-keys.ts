import type { KeyboardEvent } from 'react'
import { takesText } from '../../kit/focus/keys.ts'
import { isDesigning, isEditable } from './mechanical-view.ts'
import type { Workspace } from './workspace.ts'

/** Keys of the assembly, also from its tools in the bar above. Those of fields and dialogs are their own. */
export function handleKey(event: KeyboardEvent<HTMLElement>, { closeSelection, go, scene, session, view }: Workspace) {
  const { key, target, ctrlKey, metaKey, altKey, shiftKey } = event
  if ((target as Element).closest('[role="dialog"]') || takesText(target)) return
  const isCommand = ctrlKey || metaKey
  const letter = key.toLowerCase()
  const shown = view.getState()
  if (isDesigning(shown)) {
    if (letter !== 'z' || !isCommand) return
    shown.designer?.lent.undo(shiftKey) // its own keys don't get here, only those pressed in the bar above it
  } else if (key === 'Escape') {
    closeSelection()
    go({ report: null })
  } else if (letter === 'f' && !isCommand && !altKey) scene()?.fit()
  else if (letter === 'z' && isCommand && isEditable(shown)) session.undo(shiftKey)
  else return
  event.preventDefault()
  event.stopPropagation()
}
