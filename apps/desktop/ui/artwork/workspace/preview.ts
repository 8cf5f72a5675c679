import { messageOf } from '@orvenix/common/message-of'
import type { ArtGrayImage } from '../geometry/artwork.ts'
import type { RawArtOptions } from '../geometry/options.ts'
import type { ArtPreviewRequest, ArtPreviewResult } from '../geometry/preview.ts'
import { latestPreviewQueue } from '../geometry/preview-queue.ts'

interface Listeners {
  /** Only the answer to what was asked for last. */
  onResult: (result: ArtPreviewResult) => void
  /** There will be no more previews. */
  onStopped: (message: string) => void
}

/** Has artwork drawn by a worker, which keeps the image from one request to the next. */
export function createPreview({ onResult, onStopped }: Listeners) {
  let worker: Worker | undefined
  let sent: ArtGrayImage | null = null
  const post = (request: ArtPreviewRequest) => worker?.postMessage(request)
  const queue = latestPreviewQueue<{ options: RawArtOptions; overlay: boolean }, ArtPreviewResult>(
    (id, wish) => post({ kind: 'render', id, ...wish }),
    onResult,
  )
  try {
    worker = new Worker(new URL('../geometry/preview-worker.ts', import.meta.url), { type: 'module' })
    worker.addEventListener('message', ({ data }: MessageEvent<ArtPreviewResult>) => queue.complete(data.id, data))
    worker.addEventListener('error', () => onStopped('Artwork preview stopped. Reload the app to try again.'))
  } catch (error) {
    onStopped(messageOf(error) || 'Could not start artwork preview.')
  }
  return {
    /** `overlay`: the marks alone are needed, too. */
    request(image: ArtGrayImage, options: RawArtOptions, overlay: boolean): void {
      if (image !== sent) post({ kind: 'image', image })
      sent = image
      queue.request({ options, overlay })
    },
    cancel: () => queue.cancel(),
    close: () => worker?.terminate(),
  }
}
