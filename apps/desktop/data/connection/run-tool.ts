import { record } from '@orvenix/common/record'
import type { JobStatus } from '@orvenix/model/jobs'
import type { CoreClient } from './client.ts'

/** The result in the reply of a tool that has started no job. Some tools answer it without an envelope. */
export function immediateToolResult(reply: unknown): unknown {
  const envelope = record(reply)
  return envelope && 'result' in envelope ? envelope.result : reply
}

/**
 * Calls a tool and waits for the job that it may start. Resolves to the result, which can still be a refusal.
 * `unfinished` is the failure when a job ends without saying why; it may depend on how the job ended.
 */
export async function runTool(
  client: Pick<CoreClient, 'callTool' | 'waitJob'>,
  name: string,
  args: object,
  unfinished: string | ((status: JobStatus) => string),
  onJob?: (jobId: string) => void,
): Promise<unknown> {
  const reply = await client.callTool(name, args)
  if (!reply.jobId) return immediateToolResult(reply)
  onJob?.(reply.jobId)
  const job = await client.waitJob(reply.jobId)
  if (job.status !== 'done')
    throw new Error(job.error || (typeof unfinished === 'string' ? unfinished : unfinished(job.status)))
  return job.result
}
