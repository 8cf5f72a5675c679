/*
 * Makes the downloadable forms of an artwork in a worker. A request is answered by one message,
 * which holds either `output` or an `error` text.
 */
import '@orvenix/model/no-eval'
import { messageOf } from '@orvenix/common/message-of'
import type { ArtGrayImage } from '@orvenix/model/artwork/artwork'
import type { RawArtOptions } from '@orvenix/model/artwork/options'
import { buildArtPng } from './package/art-png.ts'
import { buildBoardArt } from './package/board-art.ts'

export interface OutputRequest {
  kind: keyof Outputs
  image: ArtGrayImage
  options: RawArtOptions
}

/** What can be made of an artwork. */
export interface Outputs {
  package: { zip: Blob; previewSvg: string }
  picture: Blob
}

/**
 * Being async, it turns an error thrown by the synchronous `buildBoardArt` into a rejection, which
 * the listener posts as `error`.
 */
async function make({ kind, image, options }: OutputRequest): Promise<Outputs[keyof Outputs]> {
  if (kind === 'picture') return buildArtPng(image, options)
  const { zip, previewSvg } = buildBoardArt(image, options)
  return { zip: new Blob([zip], { type: 'application/zip' }), previewSvg }
}

addEventListener('message', ({ data }: MessageEvent<OutputRequest>) => {
  make(data).then(
    (output) => postMessage({ output }),
    (error: unknown) => postMessage({ error: messageOf(error) }),
  )
})
