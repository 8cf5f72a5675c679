import type { BoardDiffReport } from '@orvenix/model/board-diff'
import { useEffect, useEffectEvent, useReducer, useRef, useState } from 'react'
import { useBoardSources, useRefreshProjectFiles } from '../../../data/accessors/projects.ts'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { type BoardRef, boardArguments } from '../../../data/connection/board-ref.ts'
import { toolFailure } from '../../../data/inspections/tool-reply.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { revisionsFrom, savedPointFrom, unlistedFrom } from './diff-report.ts'
import { FIRST_CHOICE, hasNoHistory, reduceRevisions } from './revision-choice.ts'

const LISTED_REVISIONS = 40

interface Subject {
  board: BoardRef
  /** What the board is called in the saved points. */
  sourceLabel: string
  /** Whether the board is certain to be the one that was chosen. */
  scopeReady: boolean
  /** The last comparison: the choice follows it. */
  report: BoardDiffReport | null
}

export type Revisions = ReturnType<typeof useRevisions>

/** The revisions of a board, the two that are chosen, and what can be done with them. */
export function useRevisions({ board, sourceLabel, scopeReady, report }: Subject) {
  const [choice, tell] = useReducer(reduceRevisions, FIRST_CHOICE)
  const listing = useRunTool()
  const saving = useRunTool()
  const comparing = useRunTool()
  const refreshFiles = useRefreshProjectFiles()
  const [isReading, setReading] = useState(false)
  /** The point that was just saved, until something is compared. */
  const [isPointSaved, setPointSaved] = useState(false)

  const { projectId } = board
  const isListing = listing.state.status === 'running' && !choice.isListed // again, it holds up nobody
  const isSaving = saving.state.status === 'running'
  const isComparing = comparing.state.status === 'running' || isReading
  const isBusy = isListing || isSaving || isComparing
  const hasHistory = !hasNoHistory(choice)
  const canAct = scopeReady && !isBusy

  const [followed, setFollowed] = useState<{ from?: string | undefined; to?: string | undefined }>({})
  const [from, to] = [report?.from?.ref, report?.to?.ref]
  if (from !== followed.from || to !== followed.to) {
    setFollowed({ from, to })
    tell({ type: 'chosen', from, to })
  }

  const readings = useRef(0)
  const loadRevisions = async () => {
    if (!scopeReady || isListing || !isActiveProject(projectId)) return
    const reading = ++readings.current
    const ended = await listing.run('board_revision_list', { ...boardArguments(board), limit: LISTED_REVISIONS })
    if (reading !== readings.current) return // a later one knows more, also when it was answered earlier
    if (toolFailure(ended) === null) tell({ type: 'listed', revisions: revisionsFrom(ended.result) })
  }
  const load = useEffectEvent(() => void loadRevisions())
  // Other windows and agents save points, too: whatever is told of the boards then is read again.
  const { dataUpdatedAt } = useBoardSources(projectId)
  useEffect(() => load(), [scopeReady, listing.run, dataUpdatedAt])

  const savePoint = async () => {
    if (!canAct || !isActiveProject(projectId)) return
    const label = `${sourceLabel} · before next edit`
    const ended = await saving.run('board_revision_checkpoint', { ...boardArguments(board), label })
    if (toolFailure(ended) !== null || !isActiveProject(projectId)) return
    const revision = savedPointFrom(ended.result)
    if (!revision) return
    tell({ type: 'saved', revision })
    setPointSaved(true)
  }

  const onCompare = async () => {
    if (!canAct || !hasHistory || !isActiveProject(projectId)) return
    setPointSaved(false)
    const { from, to } = choice
    const ended = await comparing.run('board_revision_diff', { ...boardArguments(board), from, to })
    if (toolFailure(ended) !== null) return
    setReading(true)
    await refreshFiles(projectId)
    setReading(false)
  }

  return {
    choice,
    choose: (chosen: { from?: string; to?: string }) => tell({ type: 'chosen', ...chosen }),
    hasHistory,
    isBusy,
    isSaving,
    isComparing,
    canAct,
    isPointSaved,
    comparingFailure: toolFailure(comparing.state),
    savingFailure: toolFailure(saving.state),
    listingFailure: toolFailure(listing.state),
    unlisted: unlistedFrom(listing.state.result),
    loadRevisions,
    savePoint,
    onCompare,
  }
}
