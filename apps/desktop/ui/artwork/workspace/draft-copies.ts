import { record } from '@orvenix/common/record'
import { createDeviceDatabase } from '../../kit/device-db.ts'
import { createUnsavedCopies, type KeptCopy } from '../../kit/unsaved-copies.ts'
import { type BoardArtDraft, checkedSettings } from '../geometry/draft-file.ts'
import { draftTask } from './draft-tasks.ts'

/** Drafts that their projects don't hold yet, and those that have no project: the files that they are saved as. */
export const artworkCopies = createUnsavedCopies({
  storage: createDeviceDatabase({
    name: 'orvenix-board-art',
    store: 'drafts',
    messages: {
      unavailable: 'This device keeps no drafts.',
      busy: 'Drafts on this device are in use elsewhere. Close other windows and try again.',
      interrupted: 'Could not save the unassigned draft.',
    },
  }),
  older: (value) => ({
    begunBeside: (record(value)?.['bases'] as KeptCopy['begunBeside']) ?? [null],
    keptAt: 0,
    value,
  }),
})

/** The draft in a copy. Earlier versions left out the image when it was that of the project's own draft. */
export async function copiedDraft({ value }: KeptCopy, saved: BoardArtDraft | null): Promise<BoardArtDraft> {
  if (value instanceof Blob) return draftTask({ read: value })
  const { settings, source } = record(value) ?? {}
  return {
    ...checkedSettings(settings),
    source: source instanceof Blob ? source : (source !== null && saved?.source) || null,
  }
}
