/*
 * Keeps the state and the two actions of reviewing a routed candidate: putting it in place of the
 * saved board, and downloading it. Both fetch the review again before they act, so neither relies
 * on what was read when the dialog opened. Progress and errors come back as plain values, and an
 * apply is also reported through onBusyChange.
 */
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { messageOf } from '@orvenix/common/message-of'
import { useEffect, useEffectEvent, useState } from 'react'
import { useProjectReader } from '../../../data/accessors/projects.ts'
import { useRefreshRoutedBoard } from '../../../data/accessors/routing.ts'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { useRouteReview } from '../../../data/inspections/inspections.ts'
import { isRefusal, toolFailure } from '../../../data/inspections/tool-reply.ts'
import { offerDownload } from '../../kit/download.ts'
import { isActiveProject } from '../../state/navigation.ts'

export interface CandidateProps {
  projectId: string
  runId: string
  /** Off while something else happens to the board. */
  enabled: boolean
  board?: BoardSourceSelection | undefined
  /** While the candidate becomes the saved board. */
  onBusyChange: (busy: boolean) => void
  /** The saved board is another one now. */
  onChanged: () => void
}

const GONE = 'The saved candidate is no longer available. Refresh its review before downloading.'

/** The board that a run has made: whether it may take the place of the saved one, and the ways to take it. */
export function useCandidate(
  { projectId, runId, enabled, board, onBusyChange, onChanged }: CandidateProps,
  isOpen: boolean,
) {
  const review = useRouteReview(projectId, runId, { enabled: isOpen && enabled, board })
  const { run, state } = useRunTool()
  const refreshBoard = useRefreshRoutedBoard()
  const { readFileBlob } = useProjectReader()
  const [isApplying, setApplying] = useState(false)
  const [download, setDownload] = useState<{ isRunning: boolean; error: string | null }>({
    isRunning: false,
    error: null,
  })

  // The effect event calls the latest onBusyChange without making it a dependency. The cleanup
  // reports false, so unmounting in the middle of an apply doesn't leave the caller busy.
  const report = useEffectEvent((busy: boolean) => onBusyChange(busy))
  useEffect(() => {
    report(isApplying)
    return () => report(false)
  }, [isApplying])

  /** What holds at this moment. The dialog may have been open for long. */
  const lookAgain = async () => {
    // A failed refetch counts as no review even if it carries data, and so does one that ends
    // after the user has moved to another project.
    const { data, isError } = await review.refetch()
    return isError || !isActiveProject(projectId) ? undefined : data
  }

  const replaceSavedBoard = async () => {
    const fresh = await lookAgain()
    if (!fresh?.canApply) return
    const { expectedPcbRevision } = fresh
    const outcome = await run('route_apply', { projectId, runId, ...(board && { board }), expectedPcbRevision })
    // The review is renewed before the outcome is looked at, so a refused apply refreshes it too.
    // A call can be done and still carry a refusal, hence both checks below.
    await review.refetch()
    if (outcome.status !== 'done' || isRefusal(outcome.result)) return
    refreshBoard(projectId)
    onChanged()
  }

  const readCandidate = async () => {
    const fresh = await lookAgain()
    // This comes before the check for a missing candidate: lookAgain also gives undefined after a
    // change of project, which should end quietly rather than as an error.
    if (!isActiveProject(projectId)) return
    if (!fresh?.available) throw new Error(GONE)
    const file = await readFileBlob(projectId, fresh.candidatePath)
    if (isActiveProject(projectId)) offerDownload(file, `${board?.sourceId ?? 'board'}-${runId}-candidate.kicad_pcb`)
  }

  return {
    review,
    isApplying,
    applyError: isApplying ? null : toolFailure(state),
    apply: async () => {
      if (isApplying || !enabled || !isActiveProject(projectId)) return
      setApplying(true)
      await replaceSavedBoard().finally(() => setApplying(false))
    },
    isDownloading: download.isRunning,
    downloadError: download.error,
    download: async () => {
      if (download.isRunning || !isActiveProject(projectId)) return
      setDownload({ isRunning: true, error: null })
      // Both outcomes become a value, so a failed download ends as downloadError and isRunning is
      // reset either way.
      const error = await readCandidate().then(
        () => null,
        (failure: unknown) => messageOf(failure) || 'Candidate download failed. Try again.',
      )
      setDownload({ isRunning: false, error })
    },
  }
}
