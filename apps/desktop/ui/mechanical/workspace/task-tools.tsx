/*
 * Fills two places in the bar above the canvas through slots: the view tabs and the ask button go
 * into one, the save status, reports and menu into the other. Nothing is kept here; the state
 * comes from the view store and the clicks call the workspace. Since the designer has a busy flag
 * and a panel of its own, both are read along with those of the assembly. What is offered also
 * depends on whether there is a designer at all.
 */
import { useStore } from 'zustand'
import { AskButton } from '../../kit/bars/ask-button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tabs } from '../../kit/bars/tabs.tsx'
import { TaskButton } from '../../kit/bars/task-button.tsx'
import { useToolbarSlot } from '../../kit/bars/toolbar-slot.ts'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { isBusy, isDesigning, reviewCount } from './mechanical-view.ts'
import { SaveStatus } from './save-status.tsx'
import { AT_PARTS } from './workspace-state.ts'
import type { Workspace } from './workspace.ts'

interface Props {
  workspace: Workspace
  /**
   * Called when the ask button is clicked; what opens then is up to the caller.
   */
  onAsk: () => void
}

/**
 * The ids are compared with the store's tab and decide which view is opened, so a third entry
 * would also need its own case in the change handler, where all but 'assembly' leads to the
 * connections.
 */
const VIEWS = [
  { id: 'assembly', label: 'Assembly' },
  { id: 'connections', label: 'Connections' },
] as const

/** The workspace's tools in the bar above the canvas: where one is at the left, what there is to do at the right. */
export function TaskTools({ workspace, onAsk }: Props) {
  // Each slot hook returns a function that takes the content for its place, so one component can
  // serve two separate parts of the bar.
  const inBar = useToolbarSlot('data-mechanical-toolbar-slot')
  const inActions = useToolbarSlot('data-area-toolbar-slot')
  // Inside the tabs' change handler the name view means the id of the chosen tab and hides this
  // store.
  const { go, view } = workspace
  // Without a designer the tabs and the two enclosure entries of the menu are left out, not
  // disabled.
  const hasDesigner = useStore(view, ({ designer }) => designer !== null)
  // Work in the designer counts as well, so tabs and export are locked during either. The review
  // button stays usable.
  const busy = useStore(view, (shown) => isBusy(shown) || shown.designer?.view.busy === true)
  // While designing, the open panel is the designer's, otherwise the workspace's report. It serves
  // to mark the matching button as expanded.
  const report = useStore(view, (shown) => (isDesigning(shown) ? shown.designer?.view.panel : shown.report))
  const tab = useStore(view, (shown) => shown.tab)
  // With 3 the button reads 'Fit review · 3' under a warning icon; with 0 the number is dropped
  // and a checklist is shown.
  const count = useStore(view, reviewCount)
  return (
    <>
      {inBar(
        <div className="flex items-center gap-0.5">
          {hasDesigner && (
            <Tabs
              label="Mechanical views"
              disabled={busy}
              tabs={VIEWS}
              value={tab}
              onChange={(view) => (view === 'assembly' ? workspace.openCanvasAssembly() : workspace.openConnections())}
            />
          )}
          <AskButton
            about="Ask about this mechanical view"
            hint="Ask about the current mechanical view"
            onClick={onAsk}
          />
        </div>,
      )}
      {inActions(
        <>
          <SaveStatus
            workspace={workspace}
            className="rounded-md bg-panel/85 px-2 py-1"
            yielding="max-[1000.01px]:hidden"
          />
          <div className="zq-float zq-toolbar">
            <TaskButton
              icon={count > 0 ? 'warning' : 'checklist'}
              label={`Fit review${count > 0 ? ` · ${count}` : ''}`}
              className={count > 0 ? '[&>svg]:text-warning' : ''}
              aria-expanded={report === 'review'}
              onClick={workspace.openReview}
            />
            <TaskButton
              icon="export"
              label="Export"
              aria-expanded={report === 'export'}
              disabled={busy}
              onClick={workspace.openExport}
            />
            <WorkspaceMenu
              align="end"
              ariaLabel="More mechanical tools"
              label={<Icon name="moreVertical" aria-hidden />}
            >
              <button type="button" onClick={workspace.openAssembly}>
                Add enclosure or model
              </button>
              <button type="button" onClick={() => go(AT_PARTS)}>
                Parts & arrangement
              </button>
              {hasDesigner && (
                <>
                  <button type="button" onClick={workspace.openEnclosure}>
                    Generate enclosure
                  </button>
                  <button type="button" onClick={workspace.saveDraft}>
                    Save enclosure settings
                  </button>
                </>
              )}
              <div className="zq-menu-divider" />
              <button type="button" onClick={() => go({ advancedOpen: true })}>
                Advanced CAD…
              </button>
            </WorkspaceMenu>
          </div>
        </>,
      )}
    </>
  )
}
