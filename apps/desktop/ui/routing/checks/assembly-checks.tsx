import { useMemo, useState } from 'react'
import { type CheckFinding, filterCheckFindings } from '../../../data/inspections/check-reports.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Status } from '../../kit/feedback/status.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { SourceSelect } from '../../widgets/source-select.tsx'
import { CheckFindingFilters } from '../findings/check-finding-filters.tsx'
import { NO_SEARCH } from '../findings/finding-words.ts'
import { leftFinding } from '../findings/left-finding.ts'
import { FindingsTable } from '../findings/findings-table.tsx'
import { AssemblySchematicSources } from './assembly-schematic-sources.tsx'
import { ChecksPage, type ChecksPlace } from './checks-page.tsx'
import { checksSurface } from './checks-surface.ts'
import { type MemberBoard, type MemberProject, useMemberBoardChecks } from './member-board.ts'
import { ShowOnPcb } from './show-on-pcb.tsx'
import { ShowOnSchematic } from './show-on-schematic.tsx'

interface Props extends ChecksPlace, MemberProject {
  /** Reads the boards of the project again. */
  onRetry: () => void
}

/** The saved PCB check of one board of several. */
export function AssemblyChecks({ contextual = false, onNavigate, onRetry, ...project }: Props) {
  const { projectId, data, checking, failed } = project
  const member = useMemberBoardChecks(project, contextual)
  const { board, row, owned, check, busy } = member
  const [search, setSearch] = useState(() => leftFinding({ projectId, board })?.search ?? NO_SEARCH)
  const choose = (sourceId: string) => {
    setSearch(NO_SEARCH)
    member.choose(sourceId)
  }
  const recheck = () => {
    onRetry()
    if (owned) void check.refetch()
  }

  useAssistantSurface(
    checksSurface(projectId, contextual, member.selected?.finding, {
      board,
      source: row?.source,
      sourceReady: owned && !checking && !failed,
      reportSourceState: check.data?.state,
      checking: busy,
    }),
  )

  return (
    <ChecksPage
      contextual={contextual}
      title="Board checks"
      text="Review saved PCB findings for this source design."
      actions={
        <>
          {!contextual && (
            <SourceSelect
              size="sm"
              aria-label="Board source for checks"
              placeholder="Choose a board source…"
              clearable
              offersUnavailable={false}
              sources={data.sources}
              value={board?.sourceId}
              disabled={busy || checking || failed}
              onChoose={choose}
            />
          )}
          <Button size="sm" disabled={busy || checking} onClick={recheck}>
            Recheck sources
          </Button>
          {owned && (
            <Button variant="primary" size="sm" disabled={!member.canRun} onClick={member.run}>
              {busy ? 'Checking PCB…' : 'Run PCB-only DRC'}
            </Button>
          )}
        </>
      }
    >
      {board && owned && (
        <>
          <p className="flex-none text-sm">
            <b>{row?.source.name}</b>{' '}
            <span className="text-muted">
              {check.data?.comparesSchematic
                ? 'The saved report compared it with its schematic · Assembly compatibility is not checked.'
                : 'PCB-only report · Electrical parity and assembly compatibility are not checked.'}
            </span>
          </p>
          <AssemblySchematicSources
            key={`${projectId} ${member.scope}`}
            projectId={projectId}
            board={board}
            data={data}
            disabled={busy || checking || failed}
            onNavigate={onNavigate}
          />
        </>
      )}
      {failed ? (
        <LoadError title="Board sources could not be verified" onRetry={onRetry} />
      ) : checking && !(owned && check.data) ? (
        <Status state="checking">Checking project sources…</Status>
      ) : !board ? (
        <EmptyState icon="checklist" title="Select a board to review its checks">
          Reports stay with their source design. No project-wide compatibility result is inferred.
        </EmptyState>
      ) : !owned ? (
        <EmptyState
          icon="warning"
          title="Board source changed or is unavailable"
          action={
            <Button
              disabled={row?.status !== 'available' || !data.manifestSha256}
              onClick={() => choose(board.sourceId)}
            >
              Select source again
            </Button>
          }
        >
          Select the source again before checking it.
        </EmptyState>
      ) : (
        <MemberReport {...member} {...{ projectId, checking, search, setSearch, contextual, onNavigate }} />
      )}
      {member.runError && <ErrorNotice error={member.runError} />}
    </ChecksPage>
  )
}

type ReportState = NonNullable<MemberBoard['check']['data']>['state']

const REPORT_STATES: Record<ReportState, string> = {
  'source-changed': 'PCB changed since DRC · Findings below are from the older saved PCB.',
  'checked-otherwise': 'Rules or schematic changed since DRC · Run the check again.',
  'source-unchanged': 'PCB unchanged since this report · Review the findings below.',
  'scope-unverified': 'Saved report ownership is unverified · Run a new check for this source.',
  'missing-report': 'No saved PCB check for this source.',
}

const STATUS_FACES = {
  'source-changed': 'outdated',
  'checked-otherwise': 'outdated',
  'source-unchanged': 'saved',
  'scope-unverified': 'outdated',
  'missing-report': 'missing',
} as const satisfies Record<ReportState, string>

type ReportProps = MemberBoard &
  Pick<Props, 'projectId' | 'checking' | 'onNavigate'> & {
    contextual: boolean
    search: typeof NO_SEARCH
    setSearch: (search: typeof NO_SEARCH) => void
  }

function MemberReport({ check, checking, rows, ...props }: ReportProps) {
  if (check.isError) {
    return <LoadError title="Could not verify this source’s report" onRetry={() => void check.refetch()} />
  }
  const isReading = checking || check.isFetching
  const reading = (
    <Status state="checking" className="flex-none">
      {checking ? 'Checking project sources…' : 'Checking saved PCB and report…'}
    </Status>
  )
  if (!check.data) return reading
  const { state, report } = check.data
  // The findings stay while they are read again: somebody may be searching among them.
  return (
    <>
      {isReading ? (
        reading
      ) : (
        <Status state={STATUS_FACES[state]} className="flex-none">
          {REPORT_STATES[state]}
        </Status>
      )}
      {rows.length > 0 && <MemberFindings rows={rows} {...props} />}
      {report !== null && rows.length === 0 && (
        <EmptyState icon="checklist" title="No findings listed in this report">
          {check.data.comparesSchematic
            ? 'This report does not establish assembly compatibility.'
            : 'This PCB-only report does not establish schematic parity or assembly compatibility.'}
        </EmptyState>
      )}
    </>
  )
}

function MemberFindings({
  projectId,
  board,
  row,
  busy,
  rows,
  selected,
  select,
  leave,
  pinOf,
  mayLocate,
  locate,
  search,
  setSearch,
  contextual,
  onNavigate,
}: Omit<ReportProps, 'check' | 'checking'> & { rows: readonly CheckFinding[] }) {
  const goOn = () => {
    leave(search)
    onNavigate?.()
  }
  const entries = useMemo(() => filterCheckFindings(rows, search), [rows, search])
  return (
    <>
      <CheckFindingFilters
        rows={rows}
        count={entries.length}
        {...search}
        onChange={(query, severity) => {
          setSearch({ query, severity })
          select(null)
        }}
      />
      {entries.length === 0 ? (
        <EmptyState icon="checklist" title="No findings match these filters">
          Clear the filters to see the other saved findings.
        </EmptyState>
      ) : (
        <FindingsTable
          projectId={projectId}
          entries={entries}
          inDialog={contextual}
          rowAttribute="data-member-check-row"
          typeHeading="Rule"
          selected={selected}
          onSelect={select}
          noItems="No item details in this report."
          itemAction={(index, part) => (
            <>
              {pinOf(index) && (
                <ShowOnPcb
                  disabled={!mayLocate}
                  hint={`Locate item ${index + 1} on this board source`}
                  onClick={() => locate(index) && goOn()}
                />
              )}
              {part && row?.schematicPath && (
                <ShowOnSchematic projectId={projectId} board={board} reference={part} disabled={busy} onShown={goOn} />
              )}
            </>
          )}
        />
      )}
    </>
  )
}
