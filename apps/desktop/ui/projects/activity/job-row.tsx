/*
 * Shows one job as an article: title, status badge, outcome, progress, time, actions and a fold
 * with the raw record. The row keeps no state of its own; what it offers follows from the job and
 * from `cancelling` and `result`, and each press goes back to the parent through a callback.
 */
import { jobIsActive } from '@orvenix/model/jobs'
import type { ProjectJobRow } from '../../../data/accessors/jobs.ts'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Badge, type BadgeTone } from '../../kit/marks.tsx'
import { dayAndTimeText } from '../../kit/times.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { activityNeedsAttention, activityOutcome, STATUS } from './activity.ts'

interface Props {
  job: ProjectJobRow
  /**
   * Also names the article and the progress bar for screen readers.
   */
  title: string
  /** The name of its board, where the project has several. */
  board: string | undefined
  /** "asked" while the core service hasn't answered yet; "off" while another task is being cancelled. */
  cancelling: 'asked' | 'accepted' | 'off' | null
  onCancel: () => void
  /** The way to what the job has made. */
  result: { label: string; onOpen: () => void } | null
  onAsk: () => void
}

/**
 * Activity is asked first, so a job still under way has the accent tone. Among ended jobs failure
 * comes before the attention check, which is true for failed jobs too and would otherwise make
 * them a mere warning.
 */
function toneOf(job: ProjectJobRow): BadgeTone {
  if (jobIsActive(job)) return 'accent'
  if (job.status === 'failed') return 'danger'
  return activityNeedsAttention(job) ? 'warning' : 'neutral'
}

export function JobRow({ job, title, board, cancelling, onCancel, result, onAsk }: Props) {
  // Guards the progress bar, the cancel button and the "Stopping…" badge. Once the job has ended,
  // an "accepted" left over from the cancel no longer shows, and the badge tells the real status.
  const isActive = jobIsActive(job)
  return (
    <article aria-label={title} className="border-t border-line py-2.5" data-testid={`activity-job-${job.id}`}>
      <header className="flex items-center gap-2">
        <h3 className="min-w-0 flex-1 truncate font-medium">{title}</h3>
        <Badge tone={toneOf(job)}>{isActive && cancelling === 'accepted' ? 'Stopping…' : STATUS[job.status]}</Badge>
      </header>
      <p className="text-sm wrap-anywhere">{activityOutcome(job)}</p>
      {isActive && job.progress !== null && (
        <progress className="my-1.5 w-full" aria-label={`${title} progress`} value={job.progress} />
      )}
      <p className="zq-hint">
        {board && `${board} · `}
        <JobTime time={job.endedAt ?? job.startedAt} />
      </p>
      <div className="mt-1 -ml-2.5 flex flex-wrap items-center">
        {isActive && (
          <Button variant="ghost" size="sm" disabled={cancelling !== null} onClick={onCancel}>
            {cancelling === 'asked' ? 'Requesting…' : 'Cancel task'}
          </Button>
        )}
        {result && (
          <Button variant="ghost" size="sm" onClick={result.onOpen}>
            {result.label}
          </Button>
        )}
        <Button variant="ghost" size="sm" onClick={onAsk}>
          <Icon name="sparkles" width={14} height={14} aria-hidden />
          Ask
        </Button>
      </div>
      <RunDetails job={job} />
    </article>
  )
}

/**
 * The tooltip holds the time as recorded, the text a readable form. A null time and one that
 * yields no text both end as "Time not recorded".
 */
function JobTime({ time }: { time: string | null }) {
  const shown = time && dayAndTimeText(time)
  return shown ? <Tooltip text={time}>{shown}</Tooltip> : 'Time not recorded'
}

/**
 * Shows the fields as recorded, uncut, while the outcome line above shortens a long error. Null
 * and undefined results are skipped, but false, 0 or an empty list would still be shown, since
 * those are results.
 */
function RunDetails({ job: { id, startedAt, endedAt, note, error, result } }: { job: ProjectJobRow }) {
  return (
    <details>
      <DisclosureSummary icon="info" label="Run details" variant="compact" />
      <div className="grid gap-1.5 py-2 text-sm wrap-anywhere text-muted select-text">
        <p>Task {id}</p>
        {startedAt && <p>Started {startedAt}</p>}
        {endedAt && <p>Finished {endedAt}</p>}
        {note && <p>{note}</p>}
        {error && <Recorded text={error} />}
        {result !== null && result !== undefined && <Recorded text={JSON.stringify(result, null, 2)} />}
      </div>
    </details>
  )
}

/**
 * The box scrolls once the text outgrows it. tabIndex 0 lets the keyboard reach it, so it can be
 * scrolled without a mouse.
 */
const Recorded = ({ text }: { text: string }) => (
  <pre tabIndex={0} className="max-h-48 overflow-auto rounded-md bg-code p-2 text-fg whitespace-pre-wrap">
    {text}
  </pre>
)
