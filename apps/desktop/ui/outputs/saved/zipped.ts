import type { ZipEntry } from '@orvenix/common/zip'
import { callWorker } from '../../kit/worker-call.ts'

/**
 * The entries in one ZIP file. It is made in a worker, which takes their bytes over: the page would stand still for as long as
 * it takes to go through them.
 */
export const zipped = (entries: ZipEntry[]): Promise<Blob> =>
  callWorker<Blob>(
    () => new Worker(new URL('../geometry/zip-worker.ts', import.meta.url), { type: 'module' }),
    entries,
    {
      transfer: entries.map(({ data }) => data.buffer as ArrayBuffer),
      messages: {
        failed: 'The ZIP file could not be made.',
        timedOut: 'The ZIP file took too long.',
        cancelled: 'The download was cancelled.',
      },
    },
  )
