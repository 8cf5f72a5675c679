import { createTaskQueue } from '@orvenix/common/tasks'
import { createStore, type StoreApi } from 'zustand/vanilla'
import { askBeforeClosing } from '../../kit/closing.ts'
import type { FoundCopy, UnsavedCopy } from '../../kit/unsaved-copies.ts'
import { type DraftState, isDirty } from './draft-state.ts'
import { fileOfPieces } from './file-of-pieces.ts'
import { encodePlacementDraft } from './placement-draft.ts'
import { type PlacementSource, placementSourceKey } from './placement-source.ts'
import { draftCopies, RECOVERY_TEXTS } from './recovery.ts'

export interface KeptDraft {
  /** Names the board in whatever revision. */
  board: string
  state: StoreApi<DraftState>
  /** Of its unsaved edits, on this device. */
  copy: UnsavedCopy
  /** Copies from which nothing has come into the draft. They stay until the user saves. */
  aside: Set<FoundCopy>
  /** Whether a copy's name stands for the same board at another revision. */
  isOtherRevision: (name: string) => boolean
  /** Has them copied once more, with what is known of saved layouts by now. */
  keep: () => void
  /** The SHA-256 of every saved layout that the user knows; null stands for none. Another one is somebody else's. */
  knownFiles: Set<string | null>
  saveInTurn: ReturnType<typeof createTaskQueue>
}

const PREFIX = 'orvenix-placement-source:'

const drafts = new Map<string, KeptDraft>()

/** The drafts of this page, each as long as the page lives: whoever comes back to one finds it as they left it. */
export const placementDrafts = {
  get(endpoint: string, source: PlacementSource): KeptDraft {
    const key = placementSourceKey(endpoint, source)
    const draft = drafts.get(key) ?? createKeptDraft(endpoint, source)
    drafts.set(key, draft)
    return draft
  },
  /** The draft of an earlier revision of this board, on which the user was working last. Nobody else gets it any more. */
  takeEarlier(endpoint: string, source: PlacementSource): KeptDraft | undefined {
    const own = placementDrafts.get(endpoint, source)
    const found = [...drafts].findLast(
      ([, draft]) => draft !== own && draft.board === own.board && draft.state.getState().history,
    )
    if (found) drafts.delete(found[0])
    return found?.[1]
  },
  hasUnsaved: (): boolean => [...drafts.values()].some(({ state }) => isDirty(state.getState())),
}

function createKeptDraft(endpoint: string, source: PlacementSource): KeptDraft {
  const state = createStore<DraftState>(() => ({ history: null, savedRevision: -1, exported: null, recovery: '' }))
  const board = placementSourceKey(endpoint, { ...source, sha256: '' })
  const key = PREFIX + placementSourceKey(endpoint, source)
  const copy = draftCopies(key)
  copy.onStatus = (status) => state.setState({ recovery: RECOVERY_TEXTS[status] })
  const knownFiles = new Set<string | null>([null])
  const keep = () => {
    const { history } = state.getState()
    if (!history || !isDirty(state.getState())) return
    copy.keep(() => fileOfPieces(encodePlacementDraft(source, history.present)), knownFiles)
  }
  state.subscribe((now, before) => {
    const { history, savedRevision } = now
    if (!history || (history === before.history && savedRevision === before.savedRevision)) return
    if (isDirty(now)) keep()
    else void copy.end()
  })
  return {
    board,
    state,
    copy,
    aside: new Set(),
    isOtherRevision: (name) => name !== key && name.replace(/"[\da-f]{64}"/, '""') === PREFIX + board,
    keep,
    knownFiles,
    saveInTurn: createTaskQueue(),
  }
}

let isGuarded = false

/** From then on the page asks before it goes away with unsaved drafts. */
export function guardDrafts(): void {
  if (isGuarded) return
  isGuarded = true
  askBeforeClosing(() => placementDrafts.hasUnsaved())
}
