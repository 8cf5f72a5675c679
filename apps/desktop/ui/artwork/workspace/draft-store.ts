import { computerOf } from '@orvenix/common/loopback'
import type { ArtworkCore } from '../../../data/accessors/artwork.ts'
import { sha256Blob } from '../../../data/inspections/digests.ts'
import { type BoardArtDraft, draftFile } from '../geometry/draft-file.ts'
import { deviceDraft, projectDraft } from './draft-places.ts'
import { draftTask, encoded } from './draft-tasks.ts'
import { PersistentDraft } from './persistent-draft.ts'
import { createUnsavedEdits } from './unsaved-edits.ts'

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
  const file = projectId === null ? deviceDraft(key) : projectDraft(core, projectId)
  const edits = createUnsavedEdits(`${key}:unsaved`)
  const draft = new PersistentDraft<BoardArtDraft>({ read, write })

  /** The digest of the file as this page knows it. Undefined before it was read: then it is new, and nobody else's. */
  let known: string | null | undefined
  let knownSource: Blob | null = null
  /** What this page has tried to save since. Even if no answer came it may have been saved. */
  const tried = new Set<string | null>()
  /** The digest of a file that others have saved, as long as the user hasn't decided about it. */
  let foreign: string | null | undefined

  let latest: BoardArtDraft | null = null
  let isSaved = true
  /** How often this page has written the file, now and when the file was last seen to have changed. */
  let [writes, seenWrites] = [0, 0]
  let seenVersion: string | undefined

  const present = async () => {
    const saved = await file.read()
    return { saved, digest: saved && (await sha256Blob(saved)) }
  }

  async function read(): Promise<BoardArtDraft | null> {
    const { saved, digest } = await present()
    const kept = saved && (await draftTask({ read: saved }))
    known = digest
    knownSource = kept && kept.source
    const unsaved = await edits.read()
    if (!unsaved) return kept
    const { bases, settings, source = knownSource } = unsaved
    if (!bases.includes(digest)) {
      if (unsaved.source === undefined) return kept // they belong to an image that may be another one now
      foreign = digest
    }
    return { ...settings, source }
  }

  async function write(value: BoardArtDraft): Promise<void> {
    const { source, ...settings } = value
    const next = draftFile(settings, source && (await encoded(source)))
    const digest = await sha256Blob(next)
    if (digest !== known) {
      tried.add(digest)
      writes++
      keepEdits() // the page may end when this is saved, and what follows isn't yet
      await replace(next)
      known = digest
      knownSource = source
      tried.clear()
    }
    if (latest !== value) return
    isSaved = true
    edits.forget()
  }

  async function replace(next: Blob): Promise<void> {
    if (foreign === undefined) {
      if (await file.write(next, known)) return
      const { digest } = await present()
      if (tried.has(digest)) {
        known = digest
        return replace(next)
      }
      foreign = digest
    }
    edits.forget() // whoever reloads the window wants to see what others have saved
    throw new Error(CHANGED_ELSEWHERE)
  }

  function keepEdits(): void {
    if (!latest || foreign !== undefined) return
    const { source, ...settings } = latest
    const bases = known === undefined ? [...tried] : [known, ...tried]
    edits.keep({ bases, settings, source: source === knownSource ? undefined : source })
  }

  /** Takes in what others have saved. */
  async function catchUp(): Promise<boolean> {
    const { saved, digest } = await present()
    if (!saved || digest === known) return false
    const theirs = await draftTask({ read: saved })
    if (!isSaved) return false
    known = digest
    knownSource = theirs.source
    draft.stage(theirs)
    return true
  }

  return {
    load: () => draft.load(),
    /** Takes the draft as it is now. It survives the end of the page, but stands in its file only after `save`. */
    stage(value: BoardArtDraft) {
      latest = value
      isSaved = false
      draft.stage(value)
      keepEdits()
    },
    save: () => draft.save(),
    /** The user knows that others have saved a draft, and wants to replace it. */
    replaceForeign() {
      if (foreign === undefined) return
      known = foreign
      foreign = undefined
    },
    /**
     * Is to be told whenever the file may have changed; `version` names it as it is now. True: others have saved a draft, and since
     * the user has changed nothing here it is the one to load now.
     */
    async follow(version: string): Promise<boolean> {
      const isNews = seenVersion !== undefined && version !== seenVersion && writes === seenWrites
      seenVersion = version
      seenWrites = writes
      return isNews && isSaved && catchUp().catch(() => false)
    },
  }
}
