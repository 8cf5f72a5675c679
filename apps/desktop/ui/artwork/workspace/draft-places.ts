import type { ArtworkCore } from '../../../data/accessors/artwork.ts'
import { existing, hasChangedMeanwhile } from '../../../data/connection/http-error.ts'
import { sha256Blob } from '../../../data/inspections/digests.ts'
import { createDeviceDatabase } from '../../kit/device-db.ts'

export const ART_DRAFT_PATH = 'board-art/draft.json'

/** Where the file of a draft lies. */
export interface DraftFile {
  /** Null when there is none. */
  read: () => Promise<Blob | null>
  /**
   * `replaced` is the digest of the file to be replaced; null when there is to be none, undefined when it doesn't matter. False:
   * others have saved the file since, and it stays as it is.
   */
  write: (file: Blob, replaced: string | null | undefined) => Promise<boolean>
}

export const projectDraft = (core: ArtworkCore, projectId: string): DraftFile => ({
  read: () => existing(core.readFileBlob(projectId, ART_DRAFT_PATH, { expected: false })),
  async write(file, replaced) {
    try {
      await core.writeFile(projectId, ART_DRAFT_PATH, file, replaced)
      return true
    } catch (error) {
      if (hasChangedMeanwhile(error)) return false
      throw error
    }
  },
})

export const deviceDrafts = createDeviceDatabase({
  name: 'orvenix-board-art',
  store: 'drafts',
  messages: {
    unavailable: 'This device keeps no drafts.',
    busy: 'Drafts on this device are in use elsewhere. Close other windows and try again.',
    interrupted: 'Could not save the unassigned draft.',
  },
})

export function deviceDraft(key: string): DraftFile {
  const read = async () => {
    const file = await deviceDrafts.read(key)
    return file instanceof Blob ? file : null
  }
  return {
    // Where drafts can't be kept one can still work. The user hears of it when the first one is saved.
    read: () => read().catch(() => null),
    async write(file, replaced) {
      const present = replaced === undefined ? null : await read()
      if (replaced !== undefined && (present && (await sha256Blob(present))) !== replaced) return false
      await deviceDrafts.write(key, file)
      return true
    },
  }
}
