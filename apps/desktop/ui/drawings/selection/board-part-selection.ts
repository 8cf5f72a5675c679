import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { use } from 'react'
import { useCore } from '../../../data/connection/provider.tsx'
import { usePartSelectionIndex } from '../../../data/inspections/inspections.ts'
import { TOO_LARGE } from '../../../data/inspections/selection-index.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ComparisonControls, type PaneControls } from './comparison-controls.ts'
import { partScopeKey, usePartSelection } from './part-selection.ts'

/** The board on which parts are selected. */
export interface SelectionSource {
  projectId: string
  /** A member board of an assembly. */
  board?: BoardSourceSelection | undefined
  /** Off while parts may not be selected, as during an edit. */
  enabled?: boolean | undefined
}

export type BoardPartSelection = ReturnType<typeof useBoardPartSelection>

/** The part selected on this board, whichever view it was selected in. */
export function useBoardPartSelection(source: SelectionSource | null | undefined) {
  const { baseUrl } = useCore()
  const isActive = useUiStore((ui) => ui.activeProjectId === source?.projectId)
  const scope = source ? partScopeKey({ endpoint: baseUrl, projectId: source.projectId, ...source.board }) : ''
  const enabled = Boolean(source) && source?.enabled !== false && isActive
  const index = usePartSelectionIndex(source?.projectId, scope, { board: source?.board, enabled })
  const ref = usePartSelection(({ selection }) => (selection?.scope === scope ? selection.ref : null))
  const pane = use(ComparisonControls)
  const isKnown = enabled && !index.isError && index.data !== undefined
  const ready = isKnown && !index.isFetching
  const canRetry = index.isError && index.error.message !== TOO_LARGE
  return {
    scope,
    ref,
    index,
    /** Where the parts lie on the drawings that there are. The board may have changed since. */
    isKnown,
    /** The same, and the board is known to be unchanged: places of a drawing stand for its parts. */
    ready,
    /** Why its parts aren't known, where that has failed. */
    problem: canRetry ? 'Could not load components · retry inspection' : index.error?.message,
    /** Whether another look may help. */
    canRetry,
    /** The selection in another view that this one is to bring into sight; each has a number of its own. */
    linkedFocus: ready && pane ? linkedFocus(pane, ref) : null,
    select: (chosen: string) => {
      if (!isKnown || !isActiveProject(source?.projectId)) return
      usePartSelection.getState().select(scope, chosen)
      pane?.onSelect(chosen, pane.view)
    },
    clear: () => usePartSelection.getState().clear(scope),
  }
}

/** The 3D view brings its own selections into sight as well: there, a part may lie behind the board. */
function linkedFocus({ focus, view }: PaneControls, ref: string | null): number | null {
  return focus && focus.ref === ref && (view === '3d' || focus.origin !== view) ? focus.id : null
}
