import { callWorker } from '../../kit/worker-call.ts'
import type { PlacementJob, PlacementJobResult } from '../geometry/moves/jobs.ts'
import { packJob, unpackResult, type SentResult } from '../geometry/moves/transfer.ts'

const messages = {
  failed: 'The placement worker could not finish. Your draft is unchanged.',
  timedOut: 'This operation took too long. Try a smaller selection or board.',
  cancelled: 'Canceled',
}

/** Has a job done by a worker of its own, which ends with its answer, its time, or the signal's abort. */
export async function placementJob<Job extends PlacementJob>(
  job: Job,
  signal?: AbortSignal,
): Promise<PlacementJobResult<Job['kind']>> {
  const start = () => new Worker(new URL('../geometry/placement-worker.ts', import.meta.url), { type: 'module' })
  const reply = await callWorker<SentResult | { error: string }>(start, packJob(job), { signal, messages })
  if ('error' in reply) throw new Error(reply.error)
  return (await unpackResult(reply, job)) as PlacementJobResult<Job['kind']>
}
