import * as z from 'zod'
import { anyJson } from './fields.ts'
import { ProjectId } from './projects.ts'

export const JobStatus = z.enum(['queued', 'running', 'done', 'failed', 'cancelled'])
export type JobStatus = z.infer<typeof JobStatus>

/** Whether the job waits or runs: any other has ended for good. */
export const jobIsActive = ({ status }: { status: JobStatus }): boolean => status === 'queued' || status === 'running'

/** A long tool call that the core service runs in the background. */
export const Job = z.object({
  id: z.string(),
  /** What the job does, as a rule the name of its tool. */
  kind: z.string(),
  projectId: ProjectId.nullable(),
  status: JobStatus,
  progress: z.number().nullable(),
  note: z.string().nullable(),
  result: anyJson,
  error: z.string().nullable(),
  startedAt: z.string().nullable(),
  endedAt: z.string().nullable(),
})
export type Job = z.infer<typeof Job>
