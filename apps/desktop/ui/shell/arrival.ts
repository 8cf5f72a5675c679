import { useEffect, useRef } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { focusIfLost } from '../kit/focus/focus.ts'
import { type UiState, useUiStore } from '../state/ui-store.ts'
import { WORKSPACE_AREAS } from '../state/view-facts.ts'

/**
 * What led to another view often goes with the one before, and the focus with it. Then the main part of the page takes it:
 * its name tells where one is, and Tab leads on from there.
 */
export function useArrival(): void {
  const place = useUiStore(useShallow(selectPlace))
  const left = useRef(place)
  useEffect(() => {
    if (left.current === place) return undefined
    left.current = place
    const main = document.querySelector('main')
    if (document.activeElement === main) main?.blur() // what is focused anew is named anew
    return focusIfLost(() => document.querySelector('main'))
  }, [place])
}

const selectPlace = (ui: UiState) => ({
  layout: ui.canvasMode,
  project: ui.activeProjectId,
  area: ui.workspaceArea,
  tab: ui.boardTab,
  board: ui.boardOpen,
  comparison: ui.boardComparisonByProject[ui.activeProjectId ?? ''],
  page: [ui.orderFlowOpen, ui.inventoryOpen, ui.activeOpenSourceId].join(),
})

/** The name of the view on show. */
export function placeName(ui: UiState): string | undefined {
  const { workspaceArea, boardTab } = ui
  if (ui.orderFlowOpen) return 'Order review'
  if (ui.inventoryOpen) return 'Parts Inventory'
  if (ui.activeOpenSourceId !== null) return 'Open source project'
  const area = WORKSPACE_AREAS.find(({ id }) => id === workspaceArea)
  return area?.views.find(({ tab }) => tab === boardTab)?.label ?? area?.label
}
