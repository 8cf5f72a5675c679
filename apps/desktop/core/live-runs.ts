import type { CoreClient } from './client.ts'
import { type RunsState, useRunsStore } from './runs-store.ts'

/**
 * Brings the store of live runs in step with the core service, after events may have been missed. Resolves to the
 * threads whose run has changed, none when the core service doesn't answer.
 */
export async function syncLiveRuns(
  client: Pick<CoreClient, 'liveRuns'>,
  { runsByThread, startRun, endRun }: RunsState = useRunsStore.getState(),
): Promise<string[]> {
  const answer = await client.liveRuns().catch(() => null)
  if (!answer) return []
  const live = new Map(answer.map((run) => [run.threadId, run]))
  const ended = Object.values(runsByThread).filter((run) => live.get(run.threadId)?.runId !== run.runId)
  const started = [...live.values()].filter((run) => runsByThread[run.threadId]?.runId !== run.runId)
  for (const run of ended) endRun(run.runId)
  for (const run of started) startRun({ ...run, startedAt: Date.parse(run.startedAt) })
  return [...ended, ...started].map((run) => run.threadId)
}
