import { messageOf } from '@orvenix/common/message-of'
import type { BoardArtDraft } from '../geometry/draft-file.ts'
import type { ArtworkDesk } from './desk.ts'
import { artOptions, draftView } from './artwork-state.ts'

/** After the last change. */
const DELAY_MS = 400

/** Saves the draft whenever the user has paused. */
export function createAutosave({ view, set, drafts, projectId }: ArtworkDesk) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let newest = 0

  function draft(): BoardArtDraft {
    const state = view.getState()
    const { sourceImage: source, sourceName, lockProportions } = state
    return { version: 1, source, sourceName, options: artOptions(state), view: draftView(state), lockProportions }
  }

  async function save(attempt: number): Promise<void> {
    timer = undefined
    const tell = (change: Parameters<typeof set>[0]) => {
      if (attempt === newest) set({ ...change, draftSaving: false })
    }
    try {
      await drafts.save()
      const saveStatus = projectId === null ? 'Unassigned draft saved on this device' : 'Draft saved in project'
      tell({ saveStatus, draftSaveError: null, hasOlderChanges: drafts.hasOlderChanges() })
    } catch (error) {
      tell({ saveStatus: 'Draft not saved', draftSaveError: messageOf(error) })
    }
  }

  return {
    draft,
    /** Takes the draft as it is now, and saves it soon. */
    keep(): void {
      clearTimeout(timer)
      drafts.stage(draft())
      set({ saveStatus: 'Saving draft…', draftSaving: true })
      const attempt = ++newest
      timer = setTimeout(() => void save(attempt), DELAY_MS)
    },
    /** Saves at once what is still waiting. */
    close(): void {
      if (timer === undefined) return
      clearTimeout(timer)
      drafts.save().catch(() => {}) // this device keeps it, too, until it is saved
    },
  }
}
