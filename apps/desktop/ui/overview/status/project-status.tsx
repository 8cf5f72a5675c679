/*
 * Shows the status page of a project: a table with the saved PCB checks and 3D state of each
 * board, and below it the workflow's measurements if they are in use. Four queries feed it, and
 * together they decide whether an error, a spinner, an empty state or the table appears. A value
 * in the table leads to the tab where it can be looked into, with projectStatusTarget choosing the
 * place and the UI store carrying out the move. While something is being fetched these values
 * can't be opened.
 */
import { counted } from '@orvenix/common/counted'
import type { SharedBoard } from '@orvenix/model/sharing'
import { sharedCheckLabel, sharedModelLabel, sharedSourceLabel } from '@orvenix/model/sharing'
import { useBoardChecks, useBoardSources, useProject, useProjectStatus } from '../../../data/accessors/projects.ts'
import { knownReason } from '../../../data/connection/http-error.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Icon } from '../../kit/icon.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { timeOfDayText } from '../../kit/times.ts'
import { PageHead } from '../../kit/page-head.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ProjectViews } from '../summary/project-views.tsx'
import { BoardCheckSection } from './board-check-section.tsx'
import { CheckAllBoards } from './check-all-boards.tsx'
import { projectStatusIsEmpty, projectStatusTarget, type StatusCell } from './status-target.ts'

/** What is saved about each board of the project, and whether it still is about the board as it is. */
export function ProjectStatus({ projectId }: { projectId: string }) {
  const status = useProjectStatus(projectId)
  const boards = useBoardSources(projectId)
  const project = useProject(projectId)
  const checks = useBoardChecks(projectId)
  // The member board chosen earlier. It is handed to projectStatusTarget so that opening a design
  // used several times can keep to the same instance.
  const chosen = useUiStore((ui) => ui.assemblyBoardByProject[projectId])
  // Taken once from the store without subscribing, since only its actions are used.
  const { setWorkspaceArea, setBoardTab, setAssemblyBoard } = useUiStore.getState()

  // The workflow's checks are left out: if they can't be loaded, their section is missing but the
  // table still stands. A failure of one of these three replaces the table with the error.
  const needed = [status, boards, project]
  const queries = [...needed, checks]
  // True during a refetch as well as the first load, so the values are locked whenever newer data
  // may be on its way.
  const isChecking = queries.some(({ isFetching }) => isFetching)
  const hasFailed = needed.some(({ isError }) => isError)
  const isOff = isChecking || hasFailed
  // Serves the Refresh button, the retry after an error and CheckAllBoards. The last calls it
  // after each board, so the queries reload while its loop is still running.
  const refresh = () => {
    for (const query of queries) void query.refetch()
  }
  const { data } = boards
  const isAssembly = data?.mode === 'assembly'
  // Has three values: undefined until both the sources and the project have loaded, then true or
  // false. The undefined case counts as waiting below, so an unfinished load isn't taken for a
  // project without boards.
  const isEmpty = data && project.data ? projectStatusIsEmpty(project.data.files, data.mode) : undefined

  // Tells the assistant what the page shows. Until the status has loaded, boards is undefined and
  // JSON.stringify leaves the key out; checking says whether the data is still being fetched.
  useAssistantSurface({
    projectId,
    label: 'Project Status',
    priority: 10,
    details: JSON.stringify({
      boards: status.data?.boards,
      savedInformationOnly: true,
      checking: isChecking,
      instruction:
        'Saved checks and model inputs do not establish completion, compatibility or manufacturing approval.',
    }),
  })

  // Undefined while the sources are loading, null where nothing can be opened. The callers treat
  // both alike.
  const targetOf = (board: SharedBoard, cell: StatusCell) =>
    data && projectStatusTarget(projectId, board, data, cell, chosen)
  // Draws one value of the table. A check or 3D value that leads nowhere becomes plain text, while
  // a board's name stays a button and is merely disabled.
  const valueOf = (board: SharedBoard, cell: StatusCell, label: string, isWarning = false) => {
    const target = targetOf(board, cell)
    if (!target && cell !== 'design') return <span className={isWarning ? 'text-warning' : 'text-muted'}>{label}</span>
    const open = () => {
      // Whether the project is still the active one is asked at the click, not at render, so that
      // a late click doesn't move another project's view.
      if (!target || isOff || !isActiveProject(projectId)) return
      // The member board is set before the tab changes. A single project has no selection, and the
      // stored choice is left as it is.
      if (target.selection) setAssemblyBoard(target.selection)
      setBoardTab(target.tab)
    }
    return (
      <Button
        variant="ghost"
        size="sm"
        className={isWarning ? '-ml-2.5 text-warning' : '-ml-2.5'}
        disabled={isOff || !target}
        onClick={open}
      >
        {label}
      </Button>
    )
  }
  const count = status.data?.boards.length ?? 0
  // An assembly can use one design several times, so instances are counted apart from designs.
  // Three instances of two designs read "3 boards · 2 source designs"; with equal numbers the
  // second part is dropped. Without an assembly the number of designs stands for both.
  const built = data?.assembly?.instances.length ?? count
  const boardCount = isEmpty
    ? 'No saved boards'
    : `${counted(built, 'board')}${built === count ? '' : ` · ${count} source designs`}`
  // An empty project is believed only once fetching has ended, as a file may just have been added.
  // One with boards keeps its table during a refetch. An error is tested before this and wins over
  // waiting.
  const isWaiting = !status.data || isEmpty === undefined || (isEmpty && isChecking)
  return (
    <div className="zq-page flex h-full flex-col gap-4" data-testid="project-status">
      <ProjectViews
        views={[
          { label: 'Overview', onClick: () => setWorkspaceArea('overview') },
          { label: 'Status', current: true, onClick: () => {} },
          isAssembly
            ? {
                label: '3D assembly',
                icon: 'cube',
                // An assembly's 3D view is a workspace area of its own, that of a single board is
                // a board tab.
                onClick: () => setWorkspaceArea('mechanical'),
              }
            : { label: '3D', icon: 'cube', onClick: () => setBoardTab('3d') },
        ]}
      />
      <PageHead
        title="Project Status"
        text={`${status.data?.name ?? 'Saved board information'}${status.data && !isChecking ? ` · ${boardCount}` : ''}`}
      >
        <Button size="sm" disabled={isChecking} onClick={refresh}>
          <Icon name="refresh" width={16} height={16} aria-hidden />
          Refresh
        </Button>
        {isAssembly && <CheckAllBoards boards={data} disabled={hasFailed} onChecked={refresh} />}
      </PageHead>
      {hasFailed ? (
        <LoadError
          title="Could not check saved board status"
          reason={needed.map(({ error }) => knownReason(error)).find(Boolean)}
          onRetry={refresh}
        />
      ) : isWaiting ? (
        <p role="status" className="zq-late flex items-center gap-2 text-muted">
          <i className="zq-spin size-4" />
          Checking saved boards…
        </p>
      ) : isEmpty ? (
        <EmptyState
          icon="checklist"
          title="No board to check yet"
          action={<Button onClick={() => setWorkspaceArea('overview')}>Go to overview</Button>}
        >
          Add a schematic or PCB to see its saved checks and 3D status.
        </EmptyState>
      ) : (
        <>
          <div className="flex-none overflow-x-auto rounded-lg border border-border bg-panel">
            <table className="zq-table" aria-label="Board status" aria-busy={isOff}>
              <thead>
                <tr>
                  <th scope="col">Board</th>
                  <th scope="col">Saved PCB checks</th>
                  <th scope="col">Saved 3D</th>
                </tr>
              </thead>
              <tbody>
                {status.data?.boards.map((board) => {
                  // The count may be null, which is taken as 0 and gives no tint. A changed source
                  // tints the value even without findings.
                  const { state, findingCount } = board.checks
                  const { modelState } = board
                  return (
                    <tr key={board.id}>
                      <td>
                        {valueOf(board, 'design', board.name)}
                        <span className="block text-muted">{sharedSourceLabel(board)}</span>
                      </td>
                      <td>
                        {valueOf(
                          board,
                          'drc',
                          sharedCheckLabel(board.checks),
                          state === 'source-changed' || (findingCount ?? 0) > 0,
                        )}
                      </td>
                      <td>
                        {valueOf(
                          board,
                          '3d',
                          sharedModelLabel(board),
                          modelState === 'source-changed' || modelState === 'artifact-changed',
                        )}
                      </td>
                    </tr>
                  )
                })}
              </tbody>
            </table>
          </div>
          {checks.data?.used && <BoardCheckSection {...checks.data} />}
          <footer className="flex flex-wrap items-center gap-x-4 gap-y-2 text-sm text-muted">
            <Button size="sm" onClick={() => setBoardTab('bom')}>
              Parts & BOM
            </Button>
            {isAssembly && (
              <Button size="sm" onClick={() => setWorkspaceArea('overview')}>
                Connection map
              </Button>
            )}
            <p className="min-w-0 flex-1 basis-80">
              {isOff ? 'Checking saved information…' : `Checked ${timeOfDayText(status.data!.capturedAt)}.`} Local
              changes appear online after publishing. Saved checks and models do not establish manufacturing approval or
              connection compatibility.
            </p>
          </footer>
        </>
      )}
    </div>
  )
}
