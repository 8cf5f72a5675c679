/*
 * Writes what the assistant is told about activity: JSON for the whole panel or for one job, and
 * the opening question about a job. The panel's summary is bounded in jobs and text length, while
 * the details of a single job go in uncut.
 */
import { projectJobBoard, type ProjectJobRow } from '../../../data/accessors/jobs.ts'
import type { AssistantRun } from '../../../data/accessors/project-threads.ts'

/**
 * These bounds apply to the panel's summary alone. 30 jobs on show are told as the first 20,
 * counted in jobs after the groups have been flattened.
 */
const JOBS_TOLD = 20
const LONGEST_NOTE = 1000
const LONGEST_ERROR = 2000

/** What the agent gets to know while the panel is open. */
export const panelDetails = (
  endpoint: string,
  filter: string,
  conversations: readonly AssistantRun[],
  jobs: readonly ProjectJobRow[],
): string =>
  JSON.stringify({
    endpoint,
    filter,
    assistants: conversations.map(({ thread, run }) => ({
      threadId: thread.id,
      title: thread.title,
      agentId: run.agentId,
      startedAt: run.startedAt,
    })),
    jobs: jobs.slice(0, JOBS_TOLD).map((job) => ({
      id: job.id,
      tool: job.kind,
      status: job.status,
      progress: job.progress,
      note: job.note?.slice(0, LONGEST_NOTE),
      error: job.error?.slice(0, LONGEST_ERROR),
      board: projectJobBoard(job),
    })),
  })

/**
 * Adds the recorded `result`, which the panel's summary leaves out, and passes note and error at
 * full length.
 */
export const jobDetails = (job: ProjectJobRow): string => {
  const { id, kind: tool, status, note, error, result } = job
  return JSON.stringify({ id, tool, status, board: projectJobBoard(job), note, error, result })
}

/**
 * Only a failed job is asked about as a failure; a cancelled one gets the same wording as a
 * finished one.
 */
export function jobQuestion({ status }: ProjectJobRow, title: string): string {
  const wanted =
    status === 'failed'
      ? 'Explain what failed and the safest next step.'
      : 'Explain its recorded result and what to do next.'
  return `Help me review this task: ${title.toLowerCase()}. ${wanted} Check the current sources before proposing changes: a finished task alone doesn’t show that the design is ready.`
}
