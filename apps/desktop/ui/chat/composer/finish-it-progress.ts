import {
  FINISH_IT_MILESTONE_LABELS,
  type FinishItMilestone,
  type FinishItMilestoneState,
  type FinishItSession,
  type FinishItStatus,
} from '@orvenix/model/finish-it'

export const FINISH_IT_STATUS_LABEL: Record<FinishItStatus, string> = {
  running: 'Finishing the board',
  stopping: 'Stopping…',
  completed: 'Board finished',
  stopped: 'Finish it stopped',
  failed: 'Finish it failed',
}

export const finishItActive = (session: FinishItSession | null | undefined): boolean =>
  session?.status === 'running' || session?.status === 'stopping'

/** All milestones are behind it, and the core service looks everything over once more. */
export const finishingFinalChecks = (session: FinishItSession): boolean =>
  finishItActive(session) &&
  session.milestones.length > 0 &&
  session.milestones.every(({ status }) => status === 'done' || status === 'skipped')

/** What the run does or has come to, in a line. `isOutdated`: the checks by which the board was finished no longer hold. */
export function finishItSummary(session: FinishItSession, isOutdated = false): string {
  const { status, error, currentMilestone, milestones } = session
  if (status === 'stopping') return 'Waiting for the agent to stop…'
  if (status === 'completed') {
    if (isOutdated) return 'The design or its checks have changed since.'
    const review = milestones.find(({ id }) => id === 'review')
    return (review?.status !== 'done' && review?.note) || 'All board checks complete.'
  }
  if (finishingFinalChecks(session)) return 'Finishing final checks…'
  if (status === 'failed' && error) return error
  if (!currentMilestone) return FINISH_IT_STATUS_LABEL[status]
  const current = milestones.find(({ id }) => id === currentMilestone)
  return current?.note || current?.label || FINISH_IT_MILESTONE_LABELS[currentMilestone]
}

/** The final checks verify the board again, so that milestone shows them. */
export const finishItDisplayedMilestoneStatus = (
  session: FinishItSession,
  { id, status }: FinishItMilestone,
): FinishItMilestoneState => (id === 'verify' && finishingFinalChecks(session) ? 'running' : status)
