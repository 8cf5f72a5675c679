import { useMemo } from 'react'
import { useStore } from 'zustand'
import type { PlacementController } from '../workspace/controller.ts'
import { isBlocked, shownSession, wholeSelection } from '../workspace/workspace-state.ts'

/** What can be done with the selection, and with the groups that move along. */
export function useSelectionLimits({ view }: PlacementController) {
  const blocked = useStore(view, isBlocked)
  const session = useStore(view, shownSession)
  const selection = useStore(view, (state) => state.selection)
  const parts = useMemo(() => wholeSelection(session, selection), [session, selection])
  /** One locked part holds its whole group. */
  const locked = parts.some((part) => part.locked)
  const edges = new Set(parts.map(({ anchor }) => anchor?.edge))
  return {
    blocked,
    locked,
    fixed: blocked || locked,
    /** Along which axes an anchor holds it. */
    anchoredX: edges.has('left') || edges.has('right'),
    anchoredY: edges.has('top') || edges.has('bottom'),
  }
}
