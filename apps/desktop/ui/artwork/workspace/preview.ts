import { messageOf } from '@orvenix/common/message-of'
import type { ArtGrayImage } from '@orvenix/model/artwork/artwork'
import type { ArtPreviewRequest, ArtPreviewResult, PreviewWish } from '../geometry/preview.ts'
import { latestPreviewQueue } from '../geometry/preview-queue.ts'
import { artOptions, type ArtworkState, showPcbPreview } from './artwork-state.ts'
import type { ArtworkDesk } from './desk.ts'
import { takeCopy } from './image-intake.ts'

/** Larger pictures would take too long to follow a slider. */
const MOST_PIXELS = 4096

export const releaseUrl = (url: string | null) => url !== null && URL.revokeObjectURL(url)

/** Has the artwork drawn by a worker, which keeps the image from one drawing to the next, and shows what was asked for last. */
export function createPreview({ view, set }: Pick<ArtworkDesk, 'view' | 'set'>) {
  let worker: Worker | undefined
  let sent: ArtGrayImage | null = null
  let isDrawing = false
  let isOutdated = false
  const post = (request: ArtPreviewRequest, transfer: Transferable[] = []) => worker?.postMessage(request, transfer)
  const queue = latestPreviewQueue<PreviewWish, ArtPreviewResult>((id, wish) => {
    isDrawing = true
    post({ kind: 'render', id, ...wish })
  }, commit)
  const stop = (error: string) => {
    worker?.terminate()
    worker = undefined
    set({ converting: false, error })
  }
  try {
    worker = new Worker(new URL('../geometry/preview-worker.ts', import.meta.url), { type: 'module' })
    worker.addEventListener('message', ({ data }: MessageEvent<ArtPreviewResult>) => {
      isDrawing = false
      queue.complete(data.id, data)
      if (isOutdated) update()
    })
    worker.addEventListener('error', () => stop('Artwork preview stopped. Reload the app to try again.'))
  } catch (error) {
    stop(messageOf(error) || 'Could not start artwork preview.')
  }

  function commit(result: ArtPreviewResult): void {
    if ('error' in result) return show(null, null, { error: result.error || 'Could not update artwork preview.' })
    const { picture, overlay, marks } = result
    show(picture, overlay && URL.createObjectURL(overlay), { marks })
  }

  function show(picture: ImageBitmap | null, overlayUrl: string | null, change: Partial<ArtworkState> = {}): void {
    const before = view.getState()
    set({ ...change, picture, overlayUrl, converting: false })
    before.picture?.close()
    releaseUrl(before.overlayUrl)
  }

  /** Draws the artwork as it is now. */
  function update(): void {
    const state = view.getState()
    if (!worker || !state.gray) return
    set({ converting: true })
    // The queue drops a drawing that is outdated when it comes. While something is dragged all of them would be, and none be seen.
    isOutdated = isDrawing
    if (isDrawing) return
    if (state.gray !== sent) {
      const image = takeCopy(state.gray)
      post({ kind: 'image', image }, [image.pixels.buffer, ...(image.rgba ? [image.rgba.buffer] : [])])
      sent = state.gray
    }
    const pixels = Math.max(innerWidth, innerHeight) * devicePixelRatio * state.zoom
    queue.request({
      options: artOptions(state),
      pixels: Math.min(MOST_PIXELS, Math.ceil(pixels)),
      overlay: showPcbPreview(state),
    })
  }

  return {
    update,
    clear(): void {
      queue.cancel()
      show(null, null)
    },
    close(): void {
      worker?.terminate()
      show(null, null)
    },
  }
}
