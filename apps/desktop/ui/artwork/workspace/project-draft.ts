import type { ArtworkCore } from '../../../data/accessors/artwork.ts'
import { existing, hasChangedMeanwhile } from '../../../data/connection/http-error.ts'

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
