import type { KeyboardEvent } from 'react'
import { takesText } from '../../kit/focus/keys.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { BOARD_MODEL } from '../scene/model-ids.ts'

/** What was ticked by mistake can be undone at once. */
const TICKED = '[type="checkbox"], [type="radio"]'

/** Keys of the designer, wherever in it the focus is. Those of fields and dialogs are their own. */
export function handleDesignerKey(event: KeyboardEvent<HTMLElement>, designer: EnclosureDesigner): void {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = event
  const target = event.target as Element
  if ((takesText(target) && !target.matches(TICKED)) || target.closest('[role="dialog"]')) return
  const isCommand = ctrlKey || metaKey
  const letter = key.toLowerCase()
  if (isCommand && (letter === 'z' || letter === 'y')) designer.restoreHistory(letter === 'y' || shiftKey)
  else if (letter === 'f' && !isCommand && !altKey) focusSelection(designer)
  else if (key === 'Escape') {
    event.stopPropagation()
    return designer.view.getState().viewMenu ? designer.set({ viewMenu: false }) : designer.selectBoard(null)
  } else return
  event.preventDefault()
  event.stopPropagation()
}

/** Brings the selected board into view, or everything when none is selected. */
export function focusSelection({ camera: { scene }, view }: EnclosureDesigner): void {
  const { selectedBoard } = view.getState()
  if (selectedBoard === null) scene?.fit()
  else scene?.focusModel(`${BOARD_MODEL}${selectedBoard}`)
}
