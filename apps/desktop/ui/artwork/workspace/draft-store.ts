import { computerOf } from '@orvenix/common/loopback'
import type { ArtworkCore } from '../../../data/accessors/artwork.ts'
import { sha256Blob } from '../../../data/inspections/digests.ts'
import type { FoundCopy, Revision } from '../../kit/unsaved-copies.ts'
import { type BoardArtDraft, draftFile } from '../geometry/draft-file.ts'
import { artworkCopies, copiedDraft } from './draft-copies.ts'
import { draftTask, encoded } from './draft-tasks.ts'
import { PersistentDraft } from './persistent-draft.ts'
import { projectDraft } from './project-draft.ts'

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

async function draftFileOf({ source, ...settings }: BoardArtDraft): Promise<Blob> {
  return draftFile(settings, source && (await encoded(source)))
}

function createArtDraftStore(core: ArtworkCore, projectId: string | null) {
  const computer = computerOf(core.baseUrl)
  const file = projectId === null ? null : projectDraft(core, projectId)
  const copy = artworkCopies(projectId === null ? `${computer}:unassigned` : `${computer}:${projectId}:unsaved`)
  const draft = new PersistentDraft<BoardArtDraft>({ read, write })

  /** The digest of the file as this page knows it. Undefined before it was read: then it is new, and nobody else's. */
  let known: Revision | undefined
  /** What this page has tried to save since. Even if no answer came it may have been saved. */
  const tried = new Set<Revision>()
  /** The digest of a file that others have saved, as long as the user hasn't decided about it. */
  let foreign: Revision | undefined
  /** Changes that were begun before others have saved the file. They wait for the user, too. */
  let older: { copy: FoundCopy; draft: BoardArtDraft } | null = null

  let latest: BoardArtDraft | null = null
  let isSaved = true
  /** How often this page has written the file, now and when the file was last seen to have changed. */
  let [writes, seenWrites] = [0, 0]
  let seenVersion: string | undefined

  const present = async () => {
    const saved = file && (await file.read())
    return { saved, digest: saved && (await sha256Blob(saved)) }
  }

  async function read(): Promise<BoardArtDraft | null> {
    const { saved, digest } = await present()
    const kept = saved && (await draftTask({ read: saved }))
    known = digest
    try {
      const found = await copy.find(digest)
      const unsaved = found && (await copiedDraft(found, kept))
      if (!unsaved) return kept
      if (!found.isCurrent) {
        older = { copy: found, draft: unsaved }
        return kept
      }
      copy.takeOver(found)
      return unsaved
    } catch {
      return kept // where drafts can't be kept one can still work
    }
  }

  async function write(value: BoardArtDraft): Promise<void> {
    if (!file) {
      if (!(await copy.flush())) throw new Error('Could not save the unassigned draft.')
      return
    }
    const next = await draftFileOf(value)
    const digest = await sha256Blob(next)
    if (digest !== known) {
      tried.add(digest)
      writes++
      keepCopy() // the page may end when this is saved, and what follows isn't yet
      void copy.flush()
      await replace(next)
      known = digest
      tried.clear()
    }
    if (latest !== value) return
    isSaved = true
    void copy.end()
  }

  async function replace(next: Blob): Promise<void> {
    if (foreign === undefined) {
      if (await file?.write(next, known)) return
      const { digest } = await present()
      if (tried.has(digest)) {
        known = digest
        return replace(next)
      }
      foreign = digest
    }
    throw new Error(CHANGED_ELSEWHERE)
  }

  function keepCopy(): void {
    const value = latest
    if (value) copy.keep(() => draftFileOf(value), [known ?? null, ...tried])
  }

  /**
   * Takes in what others have saved since this page has read the file, unless something is changed here. True: that is the draft to
   * load now.
   */
  async function catchUp(): Promise<boolean> {
    if (known === undefined || !isSaved) return false
    try {
      const { saved, digest } = await present()
      if (!saved || digest === known) return false
      const theirs = await draftTask({ read: saved })
      if (!isSaved) return false
      known = digest
      draft.stage(theirs)
      return true
    } catch {
      return false
    }
  }

  return {
    load: () => draft.load(),
    catchUp,
    /** Takes the draft as it is now. It survives the end of the page, but stands in its file only after `save`. */
    stage(value: BoardArtDraft) {
      latest = value
      isSaved = false
      draft.stage(value)
      keepCopy()
    },
    save: () => draft.save(),
    /** Whether changes wait that the user has to decide about. */
    hasOlderChanges: () => older !== null,
    /** The user knows that others have saved a draft, and wants to replace it. True: with older changes, to be loaded now. */
    replaceForeign(): boolean {
      if (foreign !== undefined) {
        known = foreign
        foreign = undefined
        return false
      }
      if (!older) return false
      copy.takeOver(older.copy)
      draft.stage(older.draft)
      older = null
      return true
    },
    /** The user goes on without the older changes. */
    async forgetOlder(): Promise<void> {
      if (older) await copy.remove(older.copy)
      older = null
    },
    /** Catches up whenever the file may have changed; `version` names it as it is now. */
    async follow(version: string): Promise<boolean> {
      const isNews = seenVersion !== undefined && version !== seenVersion && writes === seenWrites
      seenVersion = version
      seenWrites = writes
      return isNews && catchUp()
    },
  }
}
