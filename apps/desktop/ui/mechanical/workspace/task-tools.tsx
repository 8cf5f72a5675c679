import { CanvasToolButton } from '../../kit/canvas-tool-button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tabs } from '../../kit/tabs.tsx'
import { TaskButton } from '../../kit/task-button.tsx'
import { useToolbarSlot } from '../../kit/toolbar-slot.ts'
import { WorkspaceMenu } from '../../kit/workspace-menu.tsx'
import { SaveStatus } from './save-status.tsx'
import type { Workspace } from './use-workspace.ts'
import { AT_PARTS } from './workspace-state.ts'

interface Props {
  workspace: Workspace
  onAsk: () => void
}

const VIEWS = [
  { id: 'assembly', label: 'Assembly' },
  { id: 'connections', label: 'Connections' },
] as const

/** The workspace's tools in the bar above the canvas: where one is at the left, what there is to do at the right. */
export function TaskTools({ workspace, onAsk }: Props) {
  const inBar = useToolbarSlot('data-mechanical-toolbar-slot')
  const inActions = useToolbarSlot('data-area-toolbar-slot')
  const { designer, go, assembly, report, reviewCount } = workspace
  const isBusy = assembly.busy !== '' || designer?.view.busy === true
  const shows = (name: 'review' | 'export') => (workspace.isDesigning ? designer?.view.panel === name : report === name)
  return (
    <>
      {inBar(
        <div className="flex items-center gap-0.5">
          {designer && (
            <Tabs
              label="Mechanical views"
              disabled={isBusy}
              tabs={VIEWS}
              value={workspace.tab}
              onChange={(view) => (view === 'assembly' ? workspace.openCanvasAssembly() : workspace.openConnections())}
            />
          )}
          <CanvasToolButton
            icon="sparkles"
            label="Ask about this mechanical view"
            hint="Ask about the current mechanical view"
            onClick={onAsk}
          />
        </div>,
      )}
      {inActions(
        <>
          <SaveStatus workspace={workspace} className="px-1" yielding="max-[1000.01px]:hidden" />
          <div className="zq-float zq-toolbar">
            <TaskButton
              icon={reviewCount > 0 ? 'warning' : 'checklist'}
              label={`Fit review${reviewCount > 0 ? ` · ${reviewCount}` : ''}`}
              className={reviewCount > 0 ? '[&>svg]:text-warning' : ''}
              aria-expanded={shows('review')}
              onClick={workspace.openReview}
            />
            <TaskButton
              icon="export"
              label="Export"
              aria-expanded={shows('export')}
              disabled={isBusy}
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
              {designer && (
                <>
                  <button type="button" onClick={workspace.openEnclosure}>
                    Generate enclosure
                  </button>
                  <button type="button" onClick={() => designer.controllerRef.current?.saveDraft()}>
                    Save enclosure settings
                  </button>
                </>
              )}
              <div className="zq-menu-divider" />
              <button type="button" onClick={() => workspace.setAdvancedOpen(true)}>
                Advanced CAD…
              </button>
            </WorkspaceMenu>
          </div>
        </>,
      )}
    </>
  )
}
