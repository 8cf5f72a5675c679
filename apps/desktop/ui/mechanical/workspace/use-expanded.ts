import { useState } from 'react'
import { useUiStore } from '../../state/ui-store.ts'

/** Whether the workspace covers the chat. It makes room again with the board panel. */
export function useExpanded() {
  const [expanded, setExpanded] = useState(false)
  const isShown = useUiStore((ui) => ui.boardOpen && !ui.activeOpenSourceId && !ui.inventoryOpen)
  if (expanded && !isShown) setExpanded(false)
  return [expanded, setExpanded] as const
}
