import { jobIsActive } from '@orvenix/model/jobs'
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

/** The same for jobs: one that the core service no longer knows ended together with it. */
export async function syncLiveJobs(client: Pick<CoreClient, 'baseUrl' | 'listJobs'>): Promise<void> {
  const { jobs, patchJob } = useRunsStore.getState()
  const active = Object.values(jobs).filter((job) => job.endpoint === client.baseUrl && jobIsActive(job))
  const answer = active.length > 0 && (await client.listJobs().catch(() => null))
  if (!answer) return
  const saved = new Map(answer.map((job) => [job.id, job]))
  for (const { jobId } of active) {
    const job = saved.get(jobId)
    if (!job) patchJob(jobId, { status: 'cancelled' })
    else if (!jobIsActive(job))
      patchJob(jobId, { status: job.status, result: job.result, error: job.error ?? undefined })
  }
}
