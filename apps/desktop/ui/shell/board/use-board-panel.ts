import { useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { useProjectOrder } from '../../../data/accessors/project-order.ts'
import { useBoardSources } from '../../../data/accessors/projects.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { hasUnfinishedPin } from '../../drawings/pins/pin-edit.ts'
import { partEditView } from '../../drawings/positioning/part-edit.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { type UiState, useUiStore } from '../../state/ui-store.ts'

/** What both forms of the board panel show and do. */
export function useBoardPanel(openChecks: () => void) {
  const projectId = useUiStore((state) => state.activeProjectId)
  const tab = useUiStore((state) => state.boardTab)
  const sources = useBoardSources(projectId)
  const { data: order, isError: orderFailed } = useProjectOrder(projectId)
  const drawing = useNativeDrawing(projectId)

  const isSettledSingle = certain(sources)?.mode === 'single'
  const checks = () => projectId && isActiveProject(projectId) && openChecks()
  return {
    projectId,
    tab,
    sources,
    order,
    orderUnavailable: orderFailed || !isSettledSingle,
    drawing,
    /** Which picture of the saved board answers the view, if one does. */
    preview: tab === '3d' || tab === 'layers' || (tab === 'pcb' && !drawing.needed) ? tab : null,
    openChecks: () => void checks(),
    /** An order is made from one known board. Until that is certain, the checks say what is the matter. */
    openOrder: () => {
      if (!isSettledSingle) return void checks()
      if (isActiveProject(projectId)) useUiStore.getState().setOrderFlowOpen(true)
    },
  }
}

const pinsFinding = ({ rootFinding, activeProjectId }: UiState) =>
  rootFinding !== null && rootFinding.projectId === activeProjectId

const revealsComment = ({ commentToReveal: comment, activeProjectId }: UiState) =>
  comment?.projectId === activeProjectId && comment?.view === 'pcb'

/** Whether the PCB is drawn as it is saved, with its comments and findings, or as it will look. */
function useNativeDrawing(projectId: string | null) {
  const { baseUrl } = useCore()
  const finding = useUiStore(pinsFinding)
  const reveal = useUiStore(revealsComment)
  const [chosen, setChosen] = useState(() => {
    // All screens begin anew when the core service has been started again. What was begun there must not be out of sight.
    const hasWork =
      projectId !== null &&
      (partEditView(baseUrl, { projectId }).getState().move !== null || hasUnfinishedPin(baseUrl, projectId))
    return { projectId, native: hasWork }
  })
  const native = chosen.projectId === projectId && chosen.native
  // It stays when the comment has been found, and when the finding is closed, as by a click on its part.
  if ((reveal || finding) && !native) setChosen({ projectId, native: true })
  const show = (isNative: boolean) => {
    setChosen({ projectId, native: isNative })
    useUiStore.getState().setWorkspaceTab('pcb')
  }
  return {
    native,
    toggle: () => show(!native),
    show: () => show(true),
    /** Findings and comments show only there. */
    needed: native || finding || reveal,
  }
}
