import { messageOf } from '@orvenix/common/message-of'
import type { ArtGrayImage } from '../geometry/artwork.ts'
import type { RawArtOptions } from '../geometry/options.ts'
import type { ArtPreviewRequest, ArtPreviewResult } from '../geometry/preview.ts'
import { latestPreviewQueue } from '../geometry/preview-queue.ts'
import { artOptions, type ArtworkState, showPcbPreview } from './artwork-state.ts'
import type { ArtworkDesk } from './desk.ts'

export const releaseUrl = (url: string | null) => url !== null && URL.revokeObjectURL(url)

/** Has the artwork drawn by a worker, which keeps the image from one drawing to the next, and shows what was asked for last. */
export function createPreview({ view, set }: Pick<ArtworkDesk, 'view' | 'set'>) {
  let worker: Worker | undefined
  let sent: ArtGrayImage | null = null
  const post = (request: ArtPreviewRequest) => worker?.postMessage(request)
  const queue = latestPreviewQueue<{ options: RawArtOptions; overlay: boolean }, ArtPreviewResult>(
    (id, wish) => post({ kind: 'render', id, ...wish }),
    commit,
  )
  const stop = (error: string) => {
    worker?.terminate()
    worker = undefined
    set({ converting: false, error })
  }
  try {
    worker = new Worker(new URL('../geometry/preview-worker.ts', import.meta.url), { type: 'module' })
    worker.addEventListener('message', ({ data }: MessageEvent<ArtPreviewResult>) => queue.complete(data.id, data))
    worker.addEventListener('error', () => stop('Artwork preview stopped. Reload the app to try again.'))
  } catch (error) {
    stop(messageOf(error) || 'Could not start artwork preview.')
  }

  function commit(result: ArtPreviewResult): void {
    if ('error' in result) return show(null, null, { error: result.error || 'Could not update artwork preview.' })
    const { picture, overlay, marks } = result
    show(URL.createObjectURL(picture), overlay && URL.createObjectURL(overlay), { marks })
  }

  function show(svg: string | null, overlaySvg: string | null, change: Partial<ArtworkState> = {}): void {
    const before = view.getState()
    set({ ...change, svg, overlaySvg, converting: false })
    releaseUrl(before.svg)
    releaseUrl(before.overlaySvg)
  }

  return {
    /** Draws the artwork as it is now. */
    update(): void {
      const state = view.getState()
      if (!worker || !state.gray) return
      if (state.gray !== sent) post({ kind: 'image', image: state.gray })
      sent = state.gray
      set({ converting: true })
      queue.request({ options: artOptions(state), overlay: showPcbPreview(state) })
    },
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
