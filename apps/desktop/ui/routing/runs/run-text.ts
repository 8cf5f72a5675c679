/*
 * Turns a recorded routing run into words for the user: the reason it stopped, a titled notice
 * with a hint, and the short state for a heading. The functions are pure and read only the run
 * they are given.
 */
import type { RouteRunRecord } from '@orvenix/model/core-answers'
import { ROUTING_CANCELLED } from '@orvenix/model/route-runs'

type Run = Pick<RouteRunRecord, 'status' | 'error' | 'candidate'>

const STOPPED = ['failed', 'timed_out', 'interrupted']

/** Why the run has stopped; null when it hasn't, or has ended well. */
export function runFailureText(run: Run | undefined): string | null {
  if (!run || !STOPPED.includes(run.status)) return null
  // A blank error counts as none, so a timed_out run without a message reads "the run ended as
  // timed out without an error message".
  return run.error?.trim() || `the run ended as ${run.status.replace('_', ' ')} without an error message`
}

export interface FailureWords {
  title: string
  hint: string
  /** The user has ended it: nothing is the matter. */
  isWanted?: boolean
}

export function runFailureNotice(run: Run | undefined, routerIsOff: boolean): FailureWords {
  // Tested before the status, so a cancelled run gets this notice whatever status it carries.
  if (run?.error === ROUTING_CANCELLED)
    return { title: 'You cancelled this run.', hint: 'The saved PCB is as it was.', isWanted: true }
  if (run?.status === 'failed' && run.candidate?.available) {
    return {
      title: 'Routing result not applied',
      hint: 'The router finished, but its result failed the board checks. Review the result and board constraints before trying again.',
    }
  }
  return {
    title: run?.status === 'timed_out' ? 'Routing timed out' : 'Routing stopped',
    hint: routerIsOff
      ? 'This router is currently unavailable.'
      : 'Review the saved result and board constraints before trying again.',
  }
}

/** What the heading says of a run, beside its router. */
export function runStateText({ status, result }: Pick<RouteRunRecord, 'status' | 'result'>): string {
  // The result's own state outranks the run's status: "partial" with two open nets reads "partial
  // · 2 unrouted nets in recorded result".
  const state = result?.state ?? status
  const isMeasured = result && (state === 'complete' || state === 'partial')
  return isMeasured ? `${state} · ${result.open.length} unrouted nets in recorded result` : state
}
