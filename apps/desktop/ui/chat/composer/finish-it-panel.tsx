/*
 * Shows a Finish it session either as a full panel with its milestones or, once it has ended,
 * folded to a single button. An active session is kept unfolded, and so is one that replaces
 * another while the panel is mounted. Texts and displayed states come from finish-it-progress.ts;
 * the panel itself remembers only which session is unfolded and which it saw last.
 */
import type { FinishItMilestoneState, FinishItSession } from '@orvenix/model/finish-it'
import { useId, useState } from 'react'
import { Button, IconButton } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import {
  FINISH_IT_STATUS_LABEL,
  finishItActive,
  finishItDisplayedMilestoneStatus,
  finishItSummary,
} from './finish-it-progress.ts'

interface Props {
  session: FinishItSession
  /** Whether the checks by which the board was finished no longer hold. */
  isOutdated: boolean
  /**
   * Disables the Stop button while a stop is under way, so it isn't requested twice.
   */
  stopping: boolean
  onStop: () => void
}

/** Some fail as soon as they begin. */
const hasJustEnded = ({ endedAt }: FinishItSession): boolean =>
  endedAt !== null && Date.now() - Date.parse(endedAt) < 30_000

/** How far the agent has come with the board. */
export function FinishItPanel({ session, isOutdated, stopping, onStop }: Props) {
  // Both the folded button and the full panel carry this id, so show can find whichever of them is
  // drawn next.
  const id = useId()
  // Whoever has begun it or seen it at work reads what came of it. In chats that are opened later a word is enough.
  const [shownId, setShownId] = useState(() => (hasJustEnded(session) ? session.id : null))
  // The initial value above is worked out only on mounting: a session that ended 20 seconds
  // earlier starts unfolded, one that ended 45 seconds earlier starts folded. Remembering the last
  // id is what reveals a change of session after that.
  const [knownId, setKnownId] = useState(session.id)
  // Setting state while rendering makes React render again at once, before the old view is
  // painted. Storing the new id makes the condition false, which keeps this from looping. The new
  // session is unfolded even if it has ended already.
  if (knownId !== session.id) {
    setKnownId(session.id)
    setShownId(session.id)
  }
  const isCompleted = session.status === 'completed'
  // An outdated board keeps its "Board finished" label but loses the check mark and the green.
  const isFinished = isCompleted && !isOutdated
  const hasEnded = !finishItActive(session)
  // Folding and unfolding each remove the button that was pressed, and the keyboard focus with it.
  // The full panel has a button inside to take the focus; the folded form is itself the button, so
  // the query finds nothing and falls back to the element.
  const show = (details: boolean) => {
    setShownId(details ? session.id : null)
    focusIfLost(() => {
      const panel = document.getElementById(id)
      return panel?.querySelector('button') ?? panel
    })
  }
  // Marks a running or stopping session as unfolded, so that the panel stays open when it ends and
  // its outcome can be read. The check on shownId stops the repeated rendering.
  if (!hasEnded && shownId !== session.id) setShownId(session.id)

  if (hasEnded && shownId !== session.id) {
    return (
      <Button
        id={id}
        size="sm"
        className="self-start"
        data-testid="finish-it-panel"
        aria-label={
          isCompleted ? 'Show finished board details' : `${FINISH_IT_STATUS_LABEL[session.status]}: show details`
        }
        aria-expanded={false}
        onClick={() => show(true)}
      >
        {isFinished && <Icon name="check" width={14} height={14} className="text-success" aria-hidden />}
        {FINISH_IT_STATUS_LABEL[session.status]}
        <Icon name="chevronDown" width={14} height={14} aria-hidden />
      </Button>
    )
  }
  return (
    <section
      id={id}
      aria-live="polite"
      data-testid="finish-it-panel"
      className="rounded-lg border border-border px-3 py-2.5 text-sm"
    >
      <div className="flex items-start gap-2">
        {isFinished && <Icon name="check" width={16} height={16} className="text-success" aria-hidden />}
        <div className="min-w-0 flex-1">
          <b className={cn(isFinished && 'text-success')}>{FINISH_IT_STATUS_LABEL[session.status]}</b>
          <p className="wrap-anywhere text-muted">{finishItSummary(session, isOutdated)}</p>
        </div>
        {hasEnded && (
          <IconButton
            size="sm"
            title="Hide details"
            aria-label={isCompleted ? 'Hide finished board details' : 'Hide details'}
            aria-expanded
            aria-controls={id}
            onClick={() => show(false)}
          >
            <Icon name="close" width={15} height={15} aria-hidden />
          </IconButton>
        )}
        {finishItActive(session) && (
          <Button size="sm" variant="danger" aria-label="Stop Finish it" disabled={stopping} onClick={onStop}>
            <Icon name="stop" width={12} height={12} aria-hidden />
            Stop
          </Button>
        )}
      </div>
      <ol className="mt-1.5 flex flex-col gap-x-3 gap-y-1 [@media(height<=640px)]:flex-row [@media(height<=640px)]:flex-wrap">
        {session.milestones.map((milestone) => {
          // May differ from the stored status: a verify milestone that is done shows as running
          // during the final checks. Mark, prefix and aria-busy all follow this value.
          const status = finishItDisplayedMilestoneStatus(session, milestone)
          return (
            <li
              key={milestone.id}
              data-milestone={milestone.id}
              data-status={status}
              aria-busy={status === 'running'}
              className={cn('flex items-center gap-2', ['pending', 'skipped'].includes(status) && 'text-muted')}
            >
              <span aria-hidden className="flex w-4 justify-center">
                {MARKS[status]}
              </span>
              <span>
                <span className="sr-only">{PREFIXES[status]}</span>
                {milestone.label}
              </span>
            </li>
          )
        })}
      </ol>
    </section>
  )
}

/**
 * The type check demands a mark for each milestone state, so a new state can't be forgotten here.
 * The marks are hidden from screen readers.
 */
const MARKS = {
  running: <Spinner className="size-3" />,
  done: <span className="text-success">✓</span>,
  failed: <span className="text-danger">!</span>,
  skipped: '–',
  pending: '○',
} satisfies Record<FinishItMilestoneState, unknown>

/**
 * Spoken in place of the marks. The trailing space separates the prefix from the milestone's
 * label.
 */
const PREFIXES: Record<FinishItMilestoneState, string> = {
  running: 'In progress: ',
  done: 'Complete: ',
  failed: 'Failed: ',
  skipped: 'Skipped: ',
  pending: 'Pending: ',
}
