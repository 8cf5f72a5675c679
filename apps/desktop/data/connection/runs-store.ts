import type { AgentId } from '@orvenix/model/agents'
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { jobIsActive, type JobStatus } from '@orvenix/model/jobs'
import { create } from 'zustand'

export interface RunUsage {
  inputTokens?: number
  outputTokens?: number
  costUsd?: number
}

/** An agent at work in a thread. */
export interface LiveRun {
  runId: string
  threadId: string
  agentId: AgentId
  /** In milliseconds since 1970. */
  startedAt: number
  usage?: RunUsage
  /** The last error that the run has reported. */
  error?: string
}

/** A job that the page has heard of. It stays here when it has ended. */
export interface LiveJob {
  jobId: string
  /** The base URL of the core service that runs it. */
  endpoint: string
  kind: string
  status: JobStatus
  startedAt: number
  projectId?: string
  board?: BoardSourceSelection
  /** From 0 to 1. */
  progress?: number
  note?: string
  result?: unknown
  error?: string
}

export interface RunsState {
  /** Each thread has one live run at most. */
  runsByThread: Readonly<Record<string, LiveRun>>
  /** Every run that the page has seen start, so that late parts of an ended one still find their thread. */
  threadByRun: Readonly<Record<string, string>>
  jobs: Readonly<Record<string, LiveJob>>
  startRun: (run: LiveRun) => void
  endRun: (runId: string) => void
  setRunUsage: (runId: string, usage: RunUsage) => void
  setRunError: (runId: string, error: string) => void
  upsertJob: (job: LiveJob) => void
  /** Changes nothing when the page doesn't know the job. */
  patchJob: (jobId: string, patch: Partial<LiveJob>) => void
}

/** What the core service is doing right now. One store for the page: it outlives a connection. */
export const useRunsStore = create<RunsState>((set) => {
  const patchRun = (runId: string, patch: (run: LiveRun) => LiveRun) =>
    set(({ runsByThread }) => {
      const run = Object.values(runsByThread).find((candidate) => candidate.runId === runId)
      return run ? { runsByThread: { ...runsByThread, [run.threadId]: patch(run) } } : {}
    })

  return {
    runsByThread: {},
    threadByRun: {},
    jobs: {},

    startRun: (run) =>
      set(({ runsByThread, threadByRun }) => ({
        runsByThread: { ...runsByThread, [run.threadId]: run },
        threadByRun: { ...threadByRun, [run.runId]: run.threadId },
      })),

    // Only the run of this id: the end of an earlier run may arrive when the next one works already.
    endRun: (runId) =>
      set(({ runsByThread }) => {
        const others = Object.entries(runsByThread).filter(([, run]) => run.runId !== runId)
        return others.length < Object.keys(runsByThread).length ? { runsByThread: Object.fromEntries(others) } : {}
      }),

    setRunUsage: (runId, usage) => patchRun(runId, (run) => ({ ...run, usage: { ...run.usage, ...usage } })),
    setRunError: (runId, error) => patchRun(runId, (run) => ({ ...run, error })),

    // A tool run learns the id of its job from an answer, which the events of a short job may overtake.
    upsertJob: (job) =>
      set(({ jobs }) => {
        const known = jobs[job.jobId]
        const status = known && !jobIsActive(known) ? known.status : job.status
        return { jobs: { ...jobs, [job.jobId]: { ...known, ...job, status } } }
      }),

    patchJob: (jobId, patch) =>
      set(({ jobs }) => {
        const job = jobs[jobId]
        return job ? { jobs: { ...jobs, [jobId]: { ...job, ...patch } } } : {}
      }),
  }
})
