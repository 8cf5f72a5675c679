/*
 * Shows a live run as one strip with its stage, elapsed time, latest outcome, cost and plan, and a
 * button that stops it. Two selectors over the thread's messages supply the work summary and the
 * plan. The name of the running tool then picks a job from the runs store, whose note follows the
 * stage.
 */
import type { MessageRecord } from '@orvenix/model/threads'
import { useCallback } from 'react'
import { jobIsActive } from '@orvenix/model/jobs'
import { type LiveJob, type LiveRun, useRunsStore } from '../../../data/connection/runs-store.ts'
import { useMessages, useStopRun } from '../../../data/accessors/threads.ts'
import { Button } from '../../kit/button.tsx'
import { useTooltip } from '../../kit/popups/tooltip.tsx'
import { useElapsed } from '../../kit/use-elapsed.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { planOf, type RunWorkSummary, summarizeRunWork } from './run-work.ts'

interface Props {
  run: LiveRun
  /** It can't go on without the user. */
  waiting?: boolean
}

/** What the live run is doing, for how long and at what cost, and the way to stop it. */
export function RunActivity({ run, waiting = false }: Props) {
  const { mutate: stop, isIdle, isError } = useStopRun()
  // useCallback keeps the selector the same until startedAt changes, so that a mere redraw hands
  // useMessages no new function. findPlan below does the same for the run's id.
  const summarize = useCallback(
    (messages: MessageRecord[]) => summarizeRunWork(messages, run.startedAt),
    [run.startedAt],
  )
  const work = useMessages(run.threadId, summarize).data
  const findPlan = useCallback((messages: MessageRecord[]) => planOf(messages, run.runId), [run.runId])
  const plan = useMessages(run.threadId, findPlan).data
  const elapsed = useElapsed(run.startedAt)
  // Once the latest call has its result, undefined is passed, so a job of that tool no longer
  // lends its note to the stage.
  const note = useProgressNote(work?.state === 'running' ? work.tool : undefined)
  // A stop request that succeeded still counts as stopping; only an error frees the button for
  // another try.
  const isStopping = !isIdle && !isError // until the core service tells that the run has ended, and this goes away
  const { usage } = run
  // Without usage there is no text for the tooltip, while a count missing from usage reads as 0.
  const [tokens, tokensLabel] = useTooltip({
    text: usage && `${usage.inputTokens ?? 0} input tokens / ${usage.outputTokens ?? 0} output tokens`,
  })
  const [tip, tipLabel] = useTooltip({ text: 'Stop current run. Queued messages stay scheduled.' })
  return (
    <div {...tokens} className="zq-run">
      <b>
        {waiting ? 'Waiting for your response' : [work?.stage ?? 'Working', note].filter(Boolean).join(': ')} ·{' '}
        {elapsed}
      </b>
      {work && <span role="status">{workText(work)}</span>}
      {usage?.costUsd !== undefined && <span>· ${usage.costUsd.toFixed(3)}</span>}
      <Button
        {...tip}
        variant="ghost"
        size="sm"
        aria-label="Stop current run; queued messages stay scheduled"
        disabled={isStopping}
        onClick={() => stop(run.threadId)}
      >
        {isStopping ? 'Stopping…' : 'Stop'}
        {tipLabel}
      </Button>
      {tokensLabel}
      {plan && <p className="order-1 w-full whitespace-pre-wrap">{plan}</p>}
      {isError && (
        <span role="alert" className="order-1 w-full text-danger">
          Could not stop. Try again.
        </span>
      )}
    </div>
  )
}

/** How far the tool has come that is at work in the open project, such as "Routing GND". */
function useProgressNote(tool: string | undefined): string | undefined {
  const projectId = useUiStore((state) => state.activeProjectId)
  // A job must be active, of the running tool's kind and in the open project. Where several match,
  // the last in the order of the object's entries wins.
  return useRunsStore(({ jobs }) => {
    const isShown = (job: LiveJob) => jobIsActive(job) && job.kind === tool && job.projectId === projectId
    return Object.values(jobs).findLast(isShown)?.note
  })
}

/**
 * Two attempts in a row after a finished routing call give "Routing the board: finished; result
 * recorded · 2 consecutive attempts (history in details)". A first call that still runs gives an
 * empty string. The advice in next is added only when the state is blocked.
 */
function workText({ completed, attempts, state, next }: RunWorkSummary): string {
  const repeated = attempts > 1 ? ` · ${attempts} consecutive attempts (history in details)` : ''
  return (completed ?? '') + repeated + (state === 'blocked' ? ` · ${next}` : '')
}
