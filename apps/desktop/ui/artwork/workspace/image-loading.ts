/*
 * Brings an image from a chosen file or a sketch in the project into the artwork state. Both ways
 * lead through `take`, which begins a load, reads and copies the bytes, and has `loadImage` decode
 * them and put them into the state in one change. The check that `beginLoad` returns is asked
 * after the slow steps, so that a load which has been overtaken changes nothing more.
 */
import { messageOf } from '@orvenix/common/message-of'
import { MAX_ARTWORK_IMAGE_BYTES } from '@orvenix/model/board-artwork'
import type { ArtworkState } from './artwork-state.ts'
import type { ArtworkDesk } from './desk.ts'
import { draftTask } from './draft-tasks.ts'
import { decodeImage, REFUSALS } from './image-intake.ts'
import { releaseUrl } from './preview.ts'

const UNREADABLE = 'We couldn’t read this image. Try another image or export it again as PNG.'

/**
 * Puts an image into the artwork, with what else changes along with it. False: something else has been loaded by the time it was
 * decoded.
 */
export async function loadImage(
  { view, set }: Pick<ArtworkDesk, 'view' | 'set'>,
  image: Blob,
  name: string,
  isCurrent: () => boolean,
  change: Partial<ArtworkState> = {},
): Promise<boolean> {
  const { image: gray, shown } = await decodeImage(image).catch((cause: unknown) => {
    // The sentences in `REFUSALS` are written for the user and pass through; any other failure
    // becomes the general sentence and keeps its cause.
    throw REFUSALS.includes(messageOf(cause)) ? cause : new Error(UNREADABLE, { cause })
  })
  if (!isCurrent()) return false
  // The old URL has to be taken from the state before `set` replaces it, or nothing could release
  // it any more.
  releaseUrl(view.getState().sourceUrl)
  set({ ...change, gray, sourceImage: image, sourceName: name, sourceUrl: URL.createObjectURL(shown) })
  return true
}

/** The ways in which the user brings an image. */
export function createIntake(desk: ArtworkDesk) {
  const { core, projectId, view, set, beginLoad } = desk
  // An image is refused while an operation or a load is running, and until a restore has ended
  // well.
  const isOpen = () => {
    const { busy, loading, hydrated, restoreFailed } = view.getState()
    return !busy && !loading && hydrated && !restoreFailed
  }

  async function take(name: string, read: () => Promise<Blob>): Promise<void> {
    const isCurrent = beginLoad()
    set({ error: null, loading: true })
    try {
      const image = await draftTask({ copy: await read() }) // the file may be moved or changed before it is saved
      // The placement and zoom are reset together with the new image, so a failed or overtaken
      // load leaves those of the old image alone.
      await loadImage(desk, image, name, isCurrent, { placement: null, zoom: 1 })
    } catch (error) {
      if (isCurrent()) set({ error: messageOf(error) })
    }
    // After a newer load has begun, `loading` belongs to that one and must stay set.
    if (isCurrent()) set({ loading: false })
  }

  return {
    async onFile(file: File | undefined) {
      if (!file || !isOpen()) return
      await take(file.name, async () => {
        // These checks run inside `read`, so `take` catches what they throw and shows it as the
        // error.
        if (!/\.(?:png|jpe?g|webp|gif)$/i.test(file.name)) throw new Error('Choose a PNG, JPG, WebP, or GIF image.')
        if (file.size > MAX_ARTWORK_IMAGE_BYTES) throw new Error('Choose an image smaller than 12 MB.')
        return file
      })
    },
    async onSketch(path: string) {
      if (projectId !== null && isOpen()) await take(path, () => core.readFileBlob(projectId, path))
    },
  }
}
