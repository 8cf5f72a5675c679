import { callWorker } from '../../kit/worker-call.ts'
import type { ArtGrayImage } from '@orvenix/model/artwork/artwork'
import type { RawArtOptions } from '@orvenix/model/artwork/options'
import type { OutputRequest, Outputs } from '../geometry/output-worker.ts'

const FAILED = 'The files of the artwork could not be made. Please try again.'

/** Thousands of marks are written into a dozen files, for which the page would stand still. */
export async function makeOutput<Kind extends keyof Outputs>(
  kind: Kind,
  image: ArtGrayImage,
  options: RawArtOptions,
): Promise<Outputs[Kind]> {
  const { width, height, pixels } = image
  const request: OutputRequest = {
    kind,
    image: options.colorMode === 'multicolor' ? image : { width, height, pixels }, // colours take four times as long to copy
    options,
  }
  const reply = await callWorker<{ output: Outputs[Kind] } | { error: string }>(
    () => new Worker(new URL('../geometry/output-worker.ts', import.meta.url), { type: 'module' }),
    request,
    { messages: { failed: FAILED, timedOut: FAILED, cancelled: FAILED } },
  )
  if ('error' in reply) throw new Error(reply.error)
  return reply.output
}
