import type { BoardSourceSelection, ProjectBoardSources } from '@orvenix/model/assembly'
import { messageOf } from '@orvenix/common/message-of'
import { useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { namesBoard, restoreAssemblySelection, selectedSource } from '../../../data/inspections/assembly.ts'
import { drcFindings } from '../../../data/inspections/check-reports.ts'
import { useAssemblyPcbCheck } from '../../../data/inspections/inspections.ts'
import { pcbToolJson, toolFailure } from '../../../data/inspections/tool-reply.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { assemblyCheckFindingRow, captureAssemblyCheckFinding } from '../../../data/inspections/pinned-findings.ts'
import { leftBoard } from '../findings/left-finding.ts'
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

/** The board whose finding the user comes back to, or else the one on which the project's screens stand. */
function firstBoard(data: ProjectBoardSources, contextual: boolean): BoardSourceSelection | null {
  const left = contextual ? null : leftBoard(data.projectId)
  if (left && selectedSource(data, data.projectId, left)) return left
  const saved = restoreAssemblySelection(data, useUiStore.getState().assemblyBoardByProject[data.projectId])
  return saved && { sourceId: saved.sourceId, manifestSha256: saved.manifestSha256 }
}

/** The saved PCB check of one of several boards. Each board has a report of its own; none is about all of them. */
export function useMemberBoardChecks({ projectId, data, checking, failed }: MemberProject, contextual: boolean) {
  const [board, setBoard] = useState(() => firstBoard(data, contextual))
  const row = data.sources.find(({ source }) => source.id === board?.sourceId)
  const owned = board !== null && selectedSource(data, projectId, board) !== null
  const isKnown = !checking && !failed
  const check = useAssemblyPcbCheck(projectId, board, { enabled: owned && isKnown })
  const isAnswered = certain(check) !== undefined

  const { run: runTool, state: toolRun } = useRunTool()
  const busy = toolRun.status === 'running'
  const scope = board ? `${board.sourceId}:${board.manifestSha256}` : ''
  const [lastRun, setLastRun] = useState<{ scope: string; mismatch: string | null }>({ scope: '', mismatch: null })

  const report = owned ? check.data?.report : null
  const rows = report ? drcFindings(report) : NO_FINDINGS
  const isSettled = isKnown && !check.isFetching && !(check.isPending && owned)
  const { selected, select, unselect, leave, leavePinned } = useSelectedFinding(
    { projectId, board },
    rows,
    isSettled,
    () =>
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
      unselect(selected)
      await check.refetch()
    } catch (failure) {
      setLastRun({ scope, mismatch: messageOf(failure) })
    }
  }

  /** Of the selected finding; null where it has no place on the board as it is now. */
  const pinOf = (itemIndex: number, preferred?: Parameters<typeof captureAssemblyCheckFinding>[4]) =>
    selected && owned && check.data && !check.isError
      ? captureAssemblyCheckFinding(data, check.data, selected.row, itemIndex, preferred)
      : null
  const mayLocate = isKnown && isAnswered && !busy
  return {
    board,
    row,
    owned,
    scope,
    check,
    rows,
    selected,
    select,
    leave,
    busy,
    choose,
    canRun,
    run: () => void run(),
    /** Of the last run, while its board is the chosen one. */
    runError: board && scope === lastRun.scope ? (lastRun.mismatch ?? toolFailure(toolRun)) : null,
    pinOf,
    mayLocate,
    /** Shows an item of the selected finding on its board, at the instance that the user was viewing. */
    locate(itemIndex: number): boolean {
      const { assemblyBoardByProject, openAssemblyFinding } = useUiStore.getState()
      const pinned = mayLocate && isActiveProject(projectId) && pinOf(itemIndex, assemblyBoardByProject[projectId])
      if (pinned) openAssemblyFinding(pinned)
      return Boolean(pinned)
    },
  }
}

export type MemberBoard = ReturnType<typeof useMemberBoardChecks>
