import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { PlacementController } from '../workspace/controller.ts'
import { isBlocked, isSelectionLocked, wholeSelection } from '../workspace/workspace-state.ts'

/** What can be done with the selection, and with the groups that move along. */
export const useSelectionLimits = ({ view }: PlacementController) =>
  useStore(
    view,
    useShallow((state) => {
      const blocked = isBlocked(state)
      const locked = isSelectionLocked(state)
      const edges = wholeSelection(state).flatMap(({ anchor }) => anchor?.edge ?? [])
      return {
        blocked,
        locked,
        fixed: blocked || locked,
        /** Along which axes an anchor holds it. */
        anchoredX: edges.some((edge) => edge === 'left' || edge === 'right'),
        anchoredY: edges.some((edge) => edge === 'top' || edge === 'bottom'),
      }
    }),
  )
