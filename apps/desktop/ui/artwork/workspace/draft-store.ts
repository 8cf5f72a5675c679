import { computerOf } from '@orvenix/common/loopback'
import { record } from '@orvenix/common/record'
import type { ArtworkCore } from '../../../data/accessors/artwork.ts'
import { sha256Blob } from '../../../data/inspections/digests.ts'
import { type BoardArtDraft, checkedSettings, draftFile, type DraftSettings } from '../geometry/draft-file.ts'
import { deviceDraft, deviceDrafts, type DraftFile, projectDraft } from './draft-places.ts'
import { draftTask, encoded } from './draft-tasks.ts'
import { PersistentDraft } from './persistent-draft.ts'

/** Edits that aren't in the draft's file yet. They are kept on this device at once, for the case that the page ends. */
interface UnsavedEdits {
  /** The digests of the files on which they are based. */
  bases: (string | null)[]
  settings: DraftSettings
  /** Undefined when it is the file's own. */
  source?: Blob | null | undefined
}

const SAVED = 'saved'
const CHANGED_ELSEWHERE =
  'Another window has saved a draft of this artwork, too. Retry to replace it with yours, or reload this window to see it.'

export type ArtDraftStore = ReturnType<typeof createArtDraftStore>

/** One for each connection and project, so that all that is written goes through one queue. */
const stores = new WeakMap<ArtworkCore, Map<string | null, ArtDraftStore>>()

/** The working draft of a project's artwork, or of artwork that has no project yet. */
export function artDraftStore(core: ArtworkCore, projectId: string | null): ArtDraftStore {
  const ofCore = stores.get(core) ?? new Map<string | null, ArtDraftStore>()
  stores.set(core, ofCore)
  const store = ofCore.get(projectId) ?? createArtDraftStore(core, projectId)
  ofCore.set(projectId, store)
  return store
}

function createArtDraftStore(core: ArtworkCore, projectId: string | null) {
  const key = `${computerOf(core.baseUrl)}:${projectId ?? 'unassigned'}`
  const file: DraftFile = projectId === null ? deviceDraft(key) : projectDraft(core, projectId)
  /** The digest of the file as this page knows it. Undefined before it was read: then it is new, and nobody else's. */
  let known: string | null | undefined
  /** That of a file which others have saved since, once the user has been told of it. */
  let foreign: string | null | undefined
  /** All that this page has tried to save: even if no answer came it may have been saved. */
  const own = new Set<string | null>()
  let savedSource: Blob | null = null
  let latest: BoardArtDraft | null = null
  let hasUnsaved = false
  /** How often this page has written the file, now and when the file was last seen to have changed. */
  let [writes, seenWrites] = [0, 0]
  let seenVersion: string | undefined

  const edits = new PersistentDraft<UnsavedEdits | typeof SAVED>({
    read: async () => null,
    write: (value) => (value === SAVED ? deviceDrafts.remove(editsKey) : deviceDrafts.write(editsKey, value)),
  })
  const editsKey = `${key}:unsaved`
  const keepEdits = (value: UnsavedEdits | typeof SAVED) => {
    edits.stage(value)
    edits.save().catch(() => {}) // the draft itself is still being saved, and its failure is shown
  }
  const keepUnsaved = ({ source, ...settings }: BoardArtDraft) => {
    if (foreign !== undefined) return // whoever reloads the window wants to see what others have saved
    const bases = [...(known === undefined ? [] : [known]), ...own]
    keepEdits({ bases, settings, source: source === savedSource ? undefined : source })
  }

  const draft = new PersistentDraft<BoardArtDraft>({ read, write })

  async function read(): Promise<BoardArtDraft | null> {
    const saved = await file.read()
    known = saved && (await sha256Blob(saved))
    const kept = saved && (await draftTask({ read: saved }))
    savedSource = kept && kept.source
    const unsaved = await readEdits()
    if (!unsaved) return kept
    const isCurrent = unsaved.bases.includes(known)
    if (!isCurrent && unsaved.source === undefined) return kept // its image may be another one by now
    if (!isCurrent) foreign = known
    return { ...unsaved.settings, source: unsaved.source === undefined ? savedSource : unsaved.source }
  }

  async function readEdits(): Promise<UnsavedEdits | null> {
    try {
      const { bases, settings, source } = record(await deviceDrafts.read(editsKey)) ?? {}
      if (!Array.isArray(bases)) return null
      return { bases, settings: checkedSettings(settings), source: source as UnsavedEdits['source'] }
    } catch {
      return null // the draft's file is still there
    }
  }

  async function write(value: BoardArtDraft): Promise<void> {
    const { source, ...settings } = value
    const next = draftFile(settings, source && (await encoded(source)))
    const digest = await sha256Blob(next)
    if (digest !== known) {
      own.add(digest)
      writes++
      if (latest) keepUnsaved(latest) // the page may end when this is saved, and not yet the next edits
      await replace(next)
      known = digest
      savedSource = source
    }
    if (latest !== value) return
    hasUnsaved = false
    keepEdits(SAVED)
  }

  /** Takes in what others have saved. */
  async function catchUp(): Promise<boolean> {
    const saved = await file.read()
    const digest = saved && (await sha256Blob(saved))
    if (!saved || digest === known) return false
    const theirs = await draftTask({ read: saved })
    if (hasUnsaved) return false
    known = digest
    savedSource = theirs.source
    draft.stage(theirs)
    return true
  }

  async function replace(next: Blob): Promise<void> {
    if (foreign === undefined) {
      if (await file.write(next, known)) return
      const present = await file.read()
      const digest = present && (await sha256Blob(present))
      if (own.has(digest)) {
        known = digest
        return replace(next)
      }
      foreign = digest
    }
    keepEdits(SAVED)
    throw new Error(CHANGED_ELSEWHERE)
  }

  return {
    load: () => draft.load(),
    stage(value: BoardArtDraft) {
      latest = value
      hasUnsaved = true
      draft.stage(value)
      keepUnsaved(value)
    },
    save: () => draft.save(),
    /**
     * Is to be told whenever the file may have changed; `version` names it as it is now. True: others have saved a draft, and since
     * the user has changed nothing here it is the one to load now.
     */
    async follow(version: string): Promise<boolean> {
      const isNews = seenVersion !== undefined && version !== seenVersion && writes === seenWrites
      seenVersion = version
      seenWrites = writes
      return isNews && !hasUnsaved && catchUp().catch(() => false)
    },
    /** The user knows that others have saved a draft, and wants to replace it. */
    replaceForeign() {
      if (foreign === undefined) return
      known = foreign
      foreign = undefined
    },
  }
}
