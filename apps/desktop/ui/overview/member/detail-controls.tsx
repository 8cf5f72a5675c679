/*
 * Fills two slots of the bar above with the controls of one board: picker, view tabs, menu and
 * question in one, tasks in the other. It keeps no state of its own; the tab comes from the UI
 * store, and the rest from its parent. Tasks take a detour through `begin`, which first makes this
 * board the chosen one.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import type { AssemblySelection } from '../../../data/inspections/assembly.ts'
import { AskButton } from '../../kit/bars/ask-button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useToolbarSlot } from '../../kit/bars/toolbar-slot.ts'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { AssemblyBoardPicker } from '../../widgets/assembly-board-picker.tsx'
import { BoardTasks } from '../../widgets/board-tasks.tsx'
import { BoardViewTabs } from '../../widgets/board-view-tabs.tsx'
import { askAboutBoard } from '../map/asking.ts'

interface Props {
  projectId: string
  selection: AssemblySelection
  current: ProjectBoardSources
  instanceName: string
  enabled: boolean
  /** The board is being changed. */
  busy: boolean
  /** The PCB is drawn as it is saved, not as it will look. */
  native: boolean
  onToggleNative: () => void
  onOpenChecks: () => void
  onBack: () => void
}

/** Which board is shown and in which view, with the tasks for it: in the bar above. */
export function DetailControls(props: Props) {
  const { projectId, selection, current, instanceName, enabled, busy, native } = props
  const inAreaBar = useToolbarSlot('data-area-views-slot')
  const inAreaActions = useToolbarSlot('data-area-toolbar-slot')
  const tab = useUiStore((ui) => ui.boardTab)
  // Taken without subscribing, since these are actions to call. The tab above is read through the
  // hook because a change of it must render again.
  const { setAssemblyBoard, setWorkspaceTab, setBoardTab } = useUiStore.getState()

  /** The task finds the board as the chosen one. */
  const begin = (task: () => void) => {
    // Checked on the click itself, so that a task can't set its board while another project is the
    // active one.
    if (!isActiveProject(projectId)) return
    // Must come before the task: neither `setBoardTab(view)` nor `onOpenChecks()` is handed a
    // board.
    setAssemblyBoard(selection)
    task()
  }
  // The locks differ on purpose of each control: picker and tabs wait while the board is being
  // changed, a question needs `enabled` alone, and tasks need both conditions.
  return (
    <>
      {inAreaBar(
        <>
          <hr />
          <AssemblyBoardPicker
            projectId={projectId}
            data={current}
            selection={selection}
            disabled={busy}
            onChoose={setAssemblyBoard}
            onBack={props.onBack}
          />
          <BoardViewTabs value={tab} disabled={busy} onChange={setWorkspaceTab} />
          <hr />
          <WorkspaceMenu ariaLabel="More board tools" label={<Icon name="more" aria-hidden />}>
            <button type="button" onClick={props.onToggleNative}>
              {native ? 'Realistic board view' : 'PCB drawing & comments'}
            </button>
          </WorkspaceMenu>
          <AskButton
            about="Ask about this board"
            disabled={!enabled}
            onClick={() => askAboutBoard(selection, instanceName, true)}
          />
        </>,
      )}
      {inAreaActions(
        <div className="zq-float zq-toolbar">
          <BoardTasks
            tab="pcb"
            disabled={!enabled || busy}
            onOpen={(view) => begin(() => setBoardTab(view))}
            onOpenChecks={() => begin(props.onOpenChecks)}
          />
        </div>,
      )}
    </>
  )
}
