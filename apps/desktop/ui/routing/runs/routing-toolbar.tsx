/*
 * Places the routing tools into a toolbar slot elsewhere in the layout and wires them to the
 * shared interface store. The tabs and the two task buttons change the board tab, while the
 * sparkles button sends a question to the assistant. One disabled flag turns all of these off
 * together, though the caller's own children must look after themselves.
 */
import type { ReactNode } from 'react'
import { CanvasToolButton } from '../../kit/bars/canvas-tool-button.tsx'
import { TaskButton } from '../../kit/bars/task-button.tsx'
import { useToolbarSlot } from '../../kit/bars/toolbar-slot.ts'
import { askAboutSurface, focusedSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { BoardViewTabs } from '../../widgets/board-view-tabs.tsx'

interface Props {
  projectId: string
  /** While the board is worked on. */
  disabled: boolean
  /**
   * Replaces the usual step of Checks, which is to switch to the "drc" tab.
   */
  onOpenChecks?: (() => void) | undefined
  /** Stand before the tools. */
  children?: ReactNode
}

const QUESTION =
  'Review this board’s saved source and routing needs. Explain the remaining connections, current candidate and router settings before proposing changes.'

/** The routing view's tools, in the row above the canvas. */
export function RoutingToolbar({ projectId, disabled, onOpenChecks, children }: Props) {
  const inSlot = useToolbarSlot('data-routing-toolbar-slot')
  // Taken from the store once per render without subscribing, since only the setter is needed and
  // store changes need not redraw the toolbar.
  const { setBoardTab } = useUiStore.getState()
  const openChecks = onOpenChecks ?? (() => setBoardTab('drc'))
  // The hook returned a function that decides where the tools are rendered, so its result is what
  // the component returns.
  return inSlot(
    <div className="flex items-center gap-0.5">
      {children}
      <BoardViewTabs value="pcb" disabled={disabled} onChange={setBoardTab} />
      <hr className="mx-1 h-5 w-px border-0 bg-border" />
      <CanvasToolButton
        icon="sparkles"
        label="Ask about routing this board"
        disabled={disabled}
        onClick={() => askAboutRouting(projectId)}
      />
      <TaskButton
        icon="route"
        label="Routing"
        hint="Close routing and return to PCB"
        variant="secondary"
        aria-current="page"
        disabled={disabled}
        onClick={() => setBoardTab('pcb')}
      />
      <TaskButton icon="checkCircle" label="Checks" disabled={disabled} onClick={openChecks} />
    </div>,
  )
}

/** With what the screen in front tells of itself. */
function askAboutRouting(projectId: string) {
  if (!isActiveProject(projectId)) return
  // Read at the moment of the click, so the question goes out with the current surface and board.
  const state = useUiStore.getState()
  // With no board recorded for the project, the key drops out of the JSON and the details are just
  // an empty object.
  const details = JSON.stringify({ board: state.assemblyBoardByProject[projectId] })
  askAboutSurface(focusedSurface(state) ?? { projectId, label: 'Board / Routing', details }, QUESTION)
}
