import { record } from '@orvenix/common/record'
import { checkedSettings, type DraftSettings } from '../geometry/draft-file.ts'
import { deviceDrafts } from './draft-places.ts'
import { PersistentDraft } from './persistent-draft.ts'

/** What a draft has that its file doesn't have yet. */
interface UnsavedEdits {
  /** The digests of the files to which they can be added. */
  bases: (string | null)[]
  settings: DraftSettings
  /** Undefined when it is the file's own image. */
  source?: Blob | null | undefined
}

const NONE = 'none'

/** Keeps edits on this device from the moment at which they are made: the page may end before their file is written. */
export function createUnsavedEdits(key: string) {
  const kept = new PersistentDraft<UnsavedEdits | typeof NONE>({
    read: () => readEdits(key).catch(() => null), // the file is still there
    write: (edits) => (edits === NONE ? deviceDrafts.remove(key) : deviceDrafts.write(key, edits)),
  })
  const keep = (edits: UnsavedEdits | typeof NONE) => {
    kept.stage(edits)
    kept.save().catch(() => {}) // the file is about to be written, and the user hears when that fails
  }
  return {
    keep: (edits: UnsavedEdits) => keep(edits),
    forget: () => keep(NONE),
    async read(): Promise<UnsavedEdits | null> {
      const edits = await kept.load()
      return edits === NONE ? null : edits
    },
  }
}

async function readEdits(key: string): Promise<UnsavedEdits | null> {
  const { bases, settings, source } = record(await deviceDrafts.read(key)) ?? {}
  if (!Array.isArray(bases)) return null
  return { bases, settings: checkedSettings(settings), source: source as UnsavedEdits['source'] }
}
