/*
 * Shows the design checks of a project with one board: what was checked, the findings, and the
 * actions that lead from a finding to the PCB or schematic. useSingleBoardChecks supplies the
 * reports, the joined rows and the selection, while the filter by source, words and severity is
 * kept here. The filtered entries go to the table, and a change of filter drops the selection.
 * Ways off the page from an item first hand the filter to leave, and leftFinding gives it back at
 * the next mount.
 */
import { useMemo, useRef, useState } from 'react'
import { filterCheckFindings } from '../../../data/inspections/check-reports.ts'
import { hasOldSheets } from '../../../data/inspections/native-sources.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { Status } from '../../kit/feedback/status.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { CheckFindingFilters, FilterSelect } from '../findings/check-finding-filters.tsx'
import { ALL, NO_SEARCH } from '../findings/finding-words.ts'
import { leftFinding } from '../findings/left-finding.ts'
import { FindingsTable } from '../findings/findings-table.tsx'
import { CheckReportStatus } from './check-report-status.tsx'
import { ChecksPage, type ChecksPlace } from './checks-page.tsx'
import { checksSurface } from './checks-surface.ts'
import { ShowOnPcb } from './show-on-pcb.tsx'
import { ShowOnSchematic } from './show-on-schematic.tsx'
import { type SingleBoard, useSingleBoardChecks } from './single-board.ts'

/**
 * ChecksPlace brings contextual and onNavigate. The first also tells the table that it stands in a
 * dialog; the second is optional and is called before the board tab changes.
 */
interface Props extends ChecksPlace {
  projectId: string
  /** Whether the project is known to have one board. */
  scopeVerified: boolean
}

/**
 * Apart from ALL, the values must equal the source of a row, as they are compared directly.
 */
const SOURCES = [
  { value: ALL, label: 'All checks' },
  { value: 'drc', label: 'PCB · DRC' },
  { value: 'erc', label: 'Schematic · ERC' },
]

/** The checks of a project with one board, and what they have found. */
export function SingleBoardChecks({ projectId, scopeVerified, contextual = false, onNavigate }: Props) {
  const checks = useSingleBoardChecks(projectId, scopeVerified)
  // The initialiser runs only at mount, so a filter that was left behind seeds the state and never
  // overwrites later choices.
  const [source, setSource] = useState(() => leftFinding({ projectId })?.source ?? ALL)
  const [search, setSearch] = useState(() => leftFinding({ projectId })?.search ?? NO_SEARCH)
  const pageRef = useRef<HTMLDivElement>(null)
  const { rows, selected, select, revision, busy, loading, sourceReady } = checks

  // Narrowed by source alone, so the filter bar counts within the chosen source. With 3 DRC and 2
  // ERC rows, the source "drc" and one hit, it says "1 of 3".
  const scoped = useMemo(() => rows.filter((row) => source === ALL || row.source === source), [rows, source])
  // Filters all rows instead of the scoped ones, because the index of an entry is its place among
  // all rows and is what select receives. After 3 DRC rows the first ERC row has index 3; counted
  // within ERC it would be 0 and select a DRC finding.
  const entries = useMemo(() => filterCheckFindings(rows, { ...search, source }), [rows, search, source])
  // Every change of filter goes through here. The selection is dropped because the table shows
  // details for whatever is selected, even when its row is filtered out. Without nextSource the
  // source stays as it is.
  const find = (next: typeof search, nextSource = source) => {
    setSource(nextSource)
    setSearch(next)
    select(null)
  }
  // The button that calls this disappears once findings show again, so the focus moves to the
  // search field first and isn't lost. That field belongs to the filter bar, hence the query from
  // the page's element.
  const clear = () => {
    pageRef.current?.querySelector<HTMLElement>('input[type="search"]')?.focus()
    // Resets the source as well, whereas the clear button in the filter bar keeps it.
    find(NO_SEARCH, ALL)
  }

  // For item actions that have succeeded. The filter is handed over before onNavigate, which may
  // take this page away.
  const goOn = () => {
    checks.leave(search, source)
    onNavigate?.()
  }

  useAssistantSurface(
    checksSurface(projectId, contextual, selected?.finding, {
      filter: source,
      query: search.query,
      reportSourceState: revision,
      checking: busy || loading,
      sourceReady,
    }),
  )

  // Returns the handler for one tab. Whether the project is active is asked at the press, since
  // setBoardTab is given no project and would otherwise act for another one.
  const open = (tab: 'pcb' | 'schematic') => () => {
    if (!sourceReady || busy || !isActiveProject(projectId)) return
    onNavigate?.()
    useUiStore.getState().setBoardTab(tab)
  }

  // Failure is tested before loading, and loading before emptiness, so "nothing found" is never
  // said of reports that are unread. One failed report is enough to replace the findings of both,
  // while the report status above stays.
  return (
    <ChecksPage
      ref={pageRef}
      contextual={contextual}
      title="Design checks"
      text="Check the saved PCB and schematic. Review findings after each design change."
      actions={
        !sourceReady &&
        !checks.project.isError && (
          <Status state="checking" className="zq-late">
            Checking project sources…
          </Status>
        )
      }
    >
      <SourceNote {...checks} />
      {checks.toolError && <ErrorNotice error={checks.toolError} />}
      {/* What there is to check may be there all the same. */}
      {(checks.project.data || !checks.project.isError) && (
        <CheckReportStatus
          projectId={projectId}
          {...checks.reports}
          hasPcb={checks.hasPcb}
          hasSchematic={checks.hasSchematic}
          sourceReady={sourceReady}
          loading={loading}
          runningCheck={checks.running}
          pcbAction={(isMain) => <RunPcbButton {...checks} isMain={isMain} />}
          schematicAction={(isMain) => <RunSchematicButton {...checks} isMain={isMain} />}
          onOpenPcb={open('pcb')}
          onOpenSchematic={open('schematic')}
        />
      )}
      <div className="mt-2 flex flex-none flex-wrap items-baseline gap-x-3">
        <h2 className="text-lg">Saved findings</h2>
        <p className="zq-hint">Findings belong to the saved reports above. Re-run a check when its source changes.</p>
      </div>
      {!loading && !checks.failed && rows.length > 0 && (
        <CheckFindingFilters
          rows={scoped}
          count={entries.length}
          {...search}
          onChange={(query, severity) => find({ query, severity })}
        >
          <FilterSelect
            label="Findings"
            name="Filter saved check findings"
            value={source}
            options={SOURCES}
            onChange={(value) => find(NO_SEARCH, value)}
          />
        </CheckFindingFilters>
      )}
      {checks.failed ? (
        <LoadError
          title="Checks could not be verified"
          reason={checks.isDamaged ? 'A saved report is damaged. Run the check again.' : undefined}
          onRetry={checks.refetchReports}
        />
      ) : loading ? (
        <Spinner className="mx-auto my-6" />
      ) : entries.length === 0 ? (
        <NoFindings {...checks} onClear={clear} />
      ) : (
        <FindingsTable
          projectId={projectId}
          entries={entries}
          inDialog={contextual}
          rowAttribute="data-check-row"
          typeHeading="Type"
          showsSource
          selected={selected}
          onSelect={select}
          noItems="No item details."
          itemAction={(index, part) => (
            <>
              {checks.pinOf(index) && (
                <ShowOnPcb
                  disabled={!checks.mayLocate}
                  hint={
                    checks.isCurrent
                      ? `Locate item ${index + 1} on the saved PCB`
                      : 'Re-run PCB checks before locating a finding on the changed board'
                  }
                  onClick={() => checks.locate(index) && goOn()}
                />
              )}
              {part && checks.hasSchematic && (
                <ShowOnSchematic
                  projectId={projectId}
                  reference={part}
                  disabled={!sourceReady || busy}
                  onShown={goOn}
                />
              )}
            </>
          )}
        />
      )}
    </ChecksPage>
  )
}

/** What keeps the checks from being complete. */
function SourceNote({ project, hasPcb, hasSchematic }: SingleBoard) {
  // Comes before the look at data: after a failed refetch older data may still be there, and the
  // retry must show all the same.
  if (project.isError) {
    return <LoadError title="Could not inspect saved design files" onRetry={() => void project.refetch()} />
  }
  // Until the project is read, both flags are false, which doesn't yet mean that the files are
  // missing.
  if (!project.data || (hasPcb && hasSchematic)) return null
  // Used only where there is a PCB but no schematic; the other two cases have texts of their own.
  const noSchematic = hasOldSheets(project.data.files, '.')
    ? 'The schematic is in the format of KiCad 5. Save it in a newer KiCad to check it; PCB checks are available.'
    : 'No saved schematic yet. PCB checks are available; electrical rule checking needs a schematic.'
  return (
    <p className="text-muted">
      {hasPcb
        ? noSchematic
        : hasSchematic
          ? 'No saved PCB yet. Schematic checks are available; PCB design rules need a board.'
          : 'Save a PCB or schematic to start checking your design.'}
    </p>
  )
}

/**
 * The buttons get the whole result of the hook; isMain only decides how prominent they look.
 */
type RunProps = SingleBoard & { isMain: boolean }

/**
 * Either check at work disables both buttons through busy, but only the one whose kind is running
 * changes its label. The conditions mirror those that run tests again.
 */
function RunPcbButton({ busy, running, sourceReady, hasPcb, hasSchematic, run, isMain }: RunProps) {
  const hint = !hasPcb
    ? 'Save a native PCB before running DRC'
    : hasSchematic
      ? 'Check PCB design rules and available schematic parity'
      : 'Check PCB design rules only; schematic parity is unavailable'
  // DRC also runs without a schematic, only without parity, so the label announces the smaller
  // scope.
  const label = hasSchematic ? 'Run PCB checks' : 'Run PCB-only checks'
  return (
    <Tooltip text={hint}>
      <Button
        variant={isMain ? 'primary' : 'secondary'}
        size="sm"
        disabled={busy || !sourceReady || !hasPcb}
        onClick={() => run('drc')}
      >
        {running === 'drc' ? 'Checking PCB…' : label}
      </Button>
    </Tooltip>
  )
}

/**
 * Unlike DRC, this check has no reduced form: without a schematic it can't run, whether or not
 * there is a PCB.
 */
function RunSchematicButton({ busy, running, sourceReady, hasSchematic, run, isMain }: RunProps) {
  const hint = hasSchematic
    ? 'Check the complete saved schematic hierarchy'
    : 'Save a native schematic before running ERC'
  return (
    <Tooltip text={hint}>
      <Button
        variant={isMain ? 'primary' : 'secondary'}
        size="sm"
        disabled={busy || !sourceReady || !hasSchematic}
        onClick={() => run('erc')}
      >
        {running === 'erc' ? 'Checking schematic…' : 'Run schematic checks'}
      </Button>
    </Tooltip>
  )
}

function NoFindings({ reports, rows, revision, onClear }: SingleBoard & { onClear: () => void }) {
  // Shown only when no entry passes the filter, so any row at all means that the filter hides it.
  // Null stands for a report that doesn't exist; loading and failure were dealt with before.
  const { title, text } = nothingFound(reports.drc === null && reports.erc === null, rows.length > 0, revision)
  return (
    <section aria-label="Saved finding results">
      <EmptyState
        icon={revision === 'source-changed' ? 'warning' : 'checklist'}
        title={title}
        action={rows.length > 0 && <Button onClick={onClear}>Clear finding filters</Button>}
      >
        {text}
      </EmptyState>
    </section>
  )
}

/**
 * The order of the cases matters: a filter that hides findings is named before a changed board, as
 * clearing it brings saved findings back.
 */
function nothingFound(hasNoReports: boolean, isFiltered: boolean, revision: SingleBoard['revision']) {
  if (hasNoReports) {
    return {
      title: 'No saved results yet',
      text: 'Start with PCB checks or schematic checks above. Each reviews a different part of your design.',
    }
  }
  if (isFiltered) {
    return {
      title: 'No findings match these filters',
      text: 'Clear the finding filters to see the other saved findings.',
    }
  }
  // Reached only with no rows at all, such as an empty DRC report from before the board was
  // changed.
  if (revision === 'source-changed') {
    return {
      title: 'Run PCB checks again',
      text: 'The current PCB has not been checked against this saved report. An empty older report does not establish a pass for the changed board.',
    }
  }
  // Also covers a single report: with an empty DRC report and no ERC report, hasNoReports is
  // false. The text therefore claims no pass.
  return {
    title: 'No findings listed in the saved reports',
    text: 'Review each report’s source status above. Missing, incomplete or outdated checks do not establish a pass.',
  }
}
