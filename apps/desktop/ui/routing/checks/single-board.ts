/*
 * Joins the saved DRC and ERC reports of a project with one board to its files, the state of its
 * board and the selected finding. Reports become one list of rows, and row numbers link the
 * selection to pins on the PCB. A run starts only with a ready source, drops the old selection,
 * reads the reports again and stays busy until that is done. Locating needs a settled report that
 * matches the current board.
 */
import { DRC_REPORT_PATH, ERC_REPORT_PATH, PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { useMemo, useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { useProject, useProjectJson } from '../../../data/accessors/projects.ts'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { drcFindings, ercFindings } from '../../../data/inspections/check-reports.ts'
import { hasCheckedPcb } from '../../../data/inspections/check-state.ts'
import { usePcbCheckRevision } from '../../../data/inspections/inspections.ts'
import { toolFailure } from '../../../data/inspections/tool-reply.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { captureRootCheckFinding, rootCheckFindingRow } from '../../../data/inspections/pinned-findings.ts'
import { useSelectedFinding } from '../findings/selected-finding.ts'
import { drcArguments } from '../runs/run-arguments.ts'

type Kind = 'drc' | 'erc'

/** The two checks of a project with one board: what they were made from, what they have found, and how to run them. */
export function useSingleBoardChecks(projectId: string, scopeVerified: boolean) {
  const { baseUrl } = useCore()
  const project = useProject(projectId)
  const drc = useProjectJson(projectId, DRC_REPORT_PATH)
  const erc = useProjectJson(projectId, ERC_REPORT_PATH)
  const revision = usePcbCheckRevision(projectId, { enabled: Boolean(drc.data) })
  const { run: runTool, state: toolRun } = useRunTool()
  /** The check at work, until its report is read. */
  const [running, setRunning] = useState<Kind>()

  const has = (path: string) => project.data?.files.some((file) => file.path === path) ?? false
  const [hasPcb, hasSchematic] = [has(PCB_PATH), has(SCHEMATIC_PATH)]
  const busy = running !== undefined
  // Having project data isn't enough: certain must accept it, and the project must be known to
  // have one board.
  const sourceReady = scopeVerified && certain(project) !== undefined
  // A report that arrives but can't be parsed counts as failed too.
  const drcFailed = drc.isError || drc.parseError !== null
  const ercFailed = erc.isError || erc.parseError !== null

  // DRC comes first, so ERC row numbers start at the number of DRC findings and shift when that
  // changes.
  const rows = useMemo(() => [...drcFindings(drc.data), ...ercFindings(erc.data)], [drc.data, erc.data])
  const isCurrent = !revision.isError && hasCheckedPcb(revision.data)
  const isSettled = sourceReady && !drc.isFetching && !revision.isFetching
  // Waits for ERC as well, since either report can change the rows. The pinned finding is offered
  // only while the DRC report is readable and matches the board.
  const { selected, select, unselect, leave } = useSelectedFinding(
    { projectId },
    rows,
    isSettled && !erc.isFetching,
    () =>
      isCurrent && !drcFailed
        ? rootCheckFindingRow(baseUrl, projectId, drc.data, useUiStore.getState().rootFinding)
        : null,
  )

  const refetchReports = () => Promise.all([drc.refetch(), erc.refetch()])
  const run = async (kind: Kind) => {
    const hasSource = kind === 'drc' ? hasPcb : hasSchematic
    if (busy || !sourceReady || !hasSource || !isActiveProject(projectId)) return
    setRunning(kind)
    const outcome = await runTool(kind, kind === 'drc' ? drcArguments(projectId, hasSchematic) : { projectId })
    // Before the refetch, because the same row number may mean another finding in the new report.
    // A failed run keeps the selection.
    if (toolFailure(outcome) === null) unselect(selected)
    if (outcome.status === 'done') await refetchReports()
    // Only now, so that no second run starts while the new reports are being read.
    setRunning(undefined)
  }

  /** Of the selected finding; null where it has no place on the board. */
  const pinOf = (itemIndex: number) =>
    selected?.finding.source === 'drc'
      ? captureRootCheckFinding(baseUrl, projectId, drc.data, selected.row, itemIndex)
      : null
  // A refetch of ERC doesn't matter here, as only DRC findings have pins.
  const mayLocate = isSettled && !busy && !drc.isError && isCurrent
  return {
    project,
    reports: { drc: drc.data, erc: erc.data, drcError: drcFailed, ercError: ercFailed },
    revision: revision.data,
    rows,
    selected,
    select,
    leave,
    hasPcb,
    hasSchematic,
    sourceReady,
    busy,
    running,
    loading: drc.isLoading || erc.isLoading,
    failed: drcFailed || ercFailed,
    /** Whether there is a report that no further look can read. */
    isDamaged: drc.parseError !== null || erc.parseError !== null,
    toolError: toolFailure(toolRun),
    run: (kind: Kind) => void run(kind),
    refetchReports: () => void refetchReports(),
    /** Whether places in the report are those of the board as it is now. */
    isCurrent,
    mayLocate,
    pinOf,
    /** Shows an item of the selected finding on its board. */
    locate(itemIndex: number): boolean {
      // Tests everything again at the press; the result tells the caller whether to leave the
      // page.
      const pinned = mayLocate && isActiveProject(projectId) && pinOf(itemIndex)
      if (pinned) useUiStore.getState().openRootFinding(pinned)
      return Boolean(pinned)
    },
  }
}

export type SingleBoard = ReturnType<typeof useSingleBoardChecks>
