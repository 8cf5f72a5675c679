/*
 * Fills the artwork state when a workspace opens, from the session left behind, the kept draft or
 * the saved record. Each source is awaited, and after each wait a load begun since ends this one
 * without a word, because the state then belongs to the newer load. Only a run that gets to the
 * end sets `hydrated`; a failure sets `restoreFailed` instead, and the intake and the saving of
 * exports heed both.
 */
import { messageOf } from '@orvenix/common/message-of'
import { sha256Blob } from '../../../data/inspections/digests.ts'
import type { BoardArtDraft } from '../geometry/draft-file.ts'
import type { ArtworkSession } from './artwork-sessions.ts'
import { draftSignature, draftView, settingsOf } from './artwork-state.ts'
import type { ArtworkDesk } from './desk.ts'
import { loadImage } from './image-loading.ts'
import { loadBoardArtwork, type LoadedArtwork } from './saved-artwork.ts'

/**
 * Brings back what was kept: as the screen was left, else the draft, else the saved artwork. The saved artwork is looked at in
 * any case, since nothing may be saved over what can't be read.
 */
export async function restore(desk: ArtworkDesk, left: ArtworkSession | null): Promise<void> {
  const { view, set, drafts, core, projectId, beginLoad, clearImage } = desk
  const isCurrent = beginLoad()
  set({ loading: true, hydrated: false, restoreFailed: false })
  let hasImage = false
  try {
    // When `catchUp` reports something, the session left behind is passed over and the draft is
    // used.
    const session = (await drafts.catchUp()) ? null : left
    if (!isCurrent()) return
    if (session) {
      if (!(await loadImage(desk, session.image, session.name, isCurrent))) return
      hasImage = true
    }
    const draft = await drafts.load()
    if (!isCurrent()) return
    if (!session && draft) {
      applyDraft(desk, draft)
      const { source, sourceName } = draft
      // A draft may hold settings without an image; then an image still on the screen is cleared.
      if (!source) clearImage()
      else if (!(await loadImage(desk, source, sourceName ?? 'art.png', isCurrent))) return
      hasImage = source !== null
    }
    const saved = projectId === null ? null : await loadBoardArtwork(core, projectId)
    if (!isCurrent()) return
    // With a session, the saved artwork is only read to see that it can be; `baseText` and the
    // marks of what is saved stay untouched.
    if (!session) set({ baseText: saved && saved.text })
    if (!session && saved) {
      if (!draft && !(await applySaved(saved))) return
      // The draft wins over the record, except that a draft without a view takes the record's.
      if (draft && !draft.view) set(draftView(saved.record.view))
      const { sourceImage } = view.getState()
      // Compared by digest, since the draft's image is another blob even when its bytes are the
      // same.
      const isSavedImage = sourceImage && (await sha256Blob(sourceImage)) === saved.record.source.sha256
      if (!isCurrent()) return
      // The signature is the record's, not the draft's, so settings that differ in the draft still
      // count as changed.
      if (isSavedImage) set({ savedImage: sourceImage, savedSettings: savedSignature(saved) })
    }
    const isFound = session !== null || draft !== null || saved !== null
    set({ hydrated: true, loading: false, saveStatus: isFound ? 'Saved artwork restored' : 'Ready' })
  } catch (error) {
    if (!isCurrent()) return
    // Tells the user whether an image of theirs is on the screen although the check failed.
    const saveStatus = hasImage
      ? 'Draft kept · saved artwork could not be checked'
      : 'Saved artwork could not be restored'
    set({ restoreFailed: true, loading: false, saveStatus, error: messageOf(error) })
  }

  function applySaved({ record, image }: LoadedArtwork): Promise<boolean> {
    set({ ...settingsOf(record.settings), ...record.view })
    return loadImage(desk, image, record.source.name, isCurrent)
  }
}

/**
 * Built from the same parts that `applySaved` puts into the state, so that the two can be
 * compared.
 */
const savedSignature = ({ record: { settings, view } }: LoadedArtwork) =>
  draftSignature({ ...settingsOf(settings), ...view })

function applyDraft({ set }: ArtworkDesk, { options, view, lockProportions = true }: BoardArtDraft): void {
  // Without a view of its own the draft starts at zoom 1 with `placing` on; without
  // `lockProportions` it counts as locked.
  set({ ...settingsOf({ ...options, lockProportions }), ...(view ?? { zoom: 1, placing: true }) })
}
