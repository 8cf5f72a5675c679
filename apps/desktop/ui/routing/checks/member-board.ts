import type { BoardSourceSelection, ProjectBoardSources } from '@orvenix/model/assembly'
import { messageOf } from '@orvenix/common/message-of'
import { useState } from 'react'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { availableSource, namesBoard, restoreAssemblySelection } from '../../../data/inspections/assembly.ts'
import { drcFindings } from '../../../data/inspections/check-reports.ts'
import { useAssemblyPcbCheck } from '../../../data/inspections/inspections.ts'
import { pcbToolJson, toolFailure } from '../../../data/inspections/tool-reply.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { assemblyCheckFindingRow, captureAssemblyCheckFinding } from '../findings/pinned-findings.ts'
import { useSelectedFinding } from '../findings/selected-finding.ts'

export interface MemberProject {
  projectId: string
  /** The boards of an assembly. */
  data: ProjectBoardSources
  /** Whether these are being read again. */
  checking: boolean
  /** Whether that has failed. */
  failed: boolean
}

const NO_FINDINGS = drcFindings(null)

/** The board on which the project's screens stand, if its files can still be read. */
function rememberedBoard(data: ProjectBoardSources): BoardSourceSelection | null {
  const saved = restoreAssemblySelection(data, useUiStore.getState().assemblyBoardByProject[data.projectId])
  return saved && { sourceId: saved.sourceId, manifestSha256: saved.manifestSha256 }
}

/** The saved PCB check of one of several boards. Each board has a report of its own; none is about all of them. */
export function useMemberBoardChecks({ projectId, data, checking, failed }: MemberProject) {
  const [board, setBoard] = useState(() => rememberedBoard(data))
  const row = data.sources.find(({ source }) => source.id === board?.sourceId)
  const owned =
    board !== null && board.manifestSha256 === data.manifestSha256 && availableSource(data, board.sourceId) !== null
  const isKnown = !checking && !failed
  const check = useAssemblyPcbCheck(projectId, board, { enabled: owned && isKnown })
  const isAnswered = check.data !== undefined && !check.isFetching && !check.isError

  const { run: runTool, state: toolRun } = useRunTool()
  const busy = toolRun.status === 'running'
  const scope = board ? `${board.sourceId}:${board.manifestSha256}` : ''
  const [lastRun, setLastRun] = useState<{ scope: string; mismatch: string | null }>({ scope: '', mismatch: null })

  const report = owned ? check.data?.report : null
  const rows = report ? drcFindings(report) : NO_FINDINGS
  const isSettled = isKnown && !check.isFetching && !(check.isPending && owned)
  const { selected, select, leavePinned } = useSelectedFinding(rows, isSettled, () =>
    owned && check.data && !check.isError
      ? assemblyCheckFindingRow(data, check.data, useUiStore.getState().assemblyFinding)
      : null,
  )

  const choose = (sourceId: string) => {
    leavePinned()
    const { manifestSha256 } = data
    setBoard(sourceId && manifestSha256 ? { sourceId, manifestSha256 } : null)
    setLastRun({ ...lastRun, mismatch: null })
    select(null)
  }

  const canRun = owned && isKnown && isAnswered && !busy
  const run = async () => {
    if (!canRun || !check.data || !isActiveProject(projectId)) return
    setLastRun({ scope, mismatch: null })
    const outcome = await runTool('verify_drc', {
      projectId,
      board: { ...board },
      expectedSourceSha256: check.data.sourceSha256,
      schematicParity: false,
    })
    if (outcome.status !== 'done' || toolFailure(outcome) !== null) return
    try {
      if (!namesBoard(pcbToolJson(outcome.result)._board, projectId, board)) {
        throw new Error('The check result did not match this board source. Recheck sources before continuing.')
      }
      select(null)
      await check.refetch()
    } catch (failure) {
      setLastRun({ scope, mismatch: messageOf(failure) })
    }
  }

  /** Of the selected finding; null where it has no place on the board as it is now. */
  const pinOf = (itemIndex: number, preferred?: Parameters<typeof captureAssemblyCheckFinding>[4]) =>
    selected && owned && isKnown && isAnswered && !busy
      ? captureAssemblyCheckFinding(data, check.data, selected.row, itemIndex, preferred)
      : null
  return {
    board,
    row,
    owned,
    scope,
    check,
    rows,
    selected,
    select,
    busy,
    choose,
    canRun,
    run: () => void run(),
    /** Of the last run, while its board is the chosen one. */
    runError: board && scope === lastRun.scope ? (lastRun.mismatch ?? toolFailure(toolRun)) : null,
    pinOf,
    /** Shows an item of the selected finding on its board, at the instance that the user was viewing. */
    locate(itemIndex: number): boolean {
      const { assemblyBoardByProject, openAssemblyFinding } = useUiStore.getState()
      const pinned = isActiveProject(projectId) && pinOf(itemIndex, assemblyBoardByProject[projectId])
      if (pinned) openAssemblyFinding(pinned)
      return Boolean(pinned)
    },
  }
}

export type MemberBoard = ReturnType<typeof useMemberBoardChecks>
