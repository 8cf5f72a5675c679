/*
 * Keeps the image that was sent last and answers each render request from it, handing the
 * picture's bitmap over to the page instead of copying it.
 */
import '@orvenix/model/no-eval'
import type { ArtGrayImage } from '@orvenix/model/artwork/artwork'
import { renderPreview, type ArtPreviewRequest } from './preview.ts'

let image: ArtGrayImage | null = null

addEventListener('message', ({ data }: MessageEvent<ArtPreviewRequest>) => {
  if (data.kind === 'image') image = data.image
  else
    void renderPreview(image, data).then((result) =>
      postMessage(result, { transfer: 'picture' in result ? [result.picture] : [] }),
    )
})
