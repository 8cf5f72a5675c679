import { createTaskQueue } from '@orvenix/common/tasks'
import { createStore, type StoreApi } from 'zustand/vanilla'
import { type DraftState, isDirty } from './draft-state.ts'
import { encodePlacementDraft } from './placement-draft.ts'
import { type PlacementSource, placementSourceKey } from './placement-source.ts'
import { createRecovery, type PlacementRecovery } from './recovery.ts'

export interface KeptDraft {
  /** Names the board in whatever revision. */
  board: string
  /** Names its copy on this device. */
  key: string
  /** Has its unsaved edits, if there are any, copied once more. */
  keep: () => void
  state: StoreApi<DraftState>
  recovery: PlacementRecovery
  /** The SHA-256 of every saved layout that the user knows; null stands for none. Another one is somebody else's. */
  knownFiles: Set<string | null>
  saveInTurn: ReturnType<typeof createTaskQueue>
}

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
  const key = `orvenix-placement-source:${placementSourceKey(endpoint, source)}`
  const recovery = createRecovery(key, (status) => state.setState({ recovery: status }))
  const keep = () => {
    const { history } = state.getState()
    if (history && isDirty(state.getState())) recovery.keep(() => encodePlacementDraft(source, history.present))
  }
  state.subscribe((now, before) => {
    const { history, savedRevision } = now
    if (!history || (history === before.history && savedRevision === before.savedRevision)) return
    if (isDirty(now)) keep()
    else void recovery.end(history === before.history).then(() => otherWindows?.postMessage(key))
  })
  return {
    board: placementSourceKey(endpoint, { ...source, sha256: '' }),
    key,
    keep,
    state,
    recovery,
    knownFiles: new Set([null]),
    saveInTurn: createTaskQueue(),
  }
}

/** All windows share one copy of a draft: who has saved theirs takes it away, also from those who haven't. */
export const DRAFT_COPIES = 'placement-draft-copies'
let otherWindows: BroadcastChannel | undefined

/** From then on the page asks before it goes away with unsaved drafts, and keeps their copies when other windows end theirs. */
export function guardDrafts(): void {
  if (otherWindows) return
  otherWindows = new BroadcastChannel(DRAFT_COPIES)
  otherWindows.addEventListener('message', ({ data }) => {
    for (const draft of drafts.values()) if (draft.key === data) draft.keep()
  })
  addEventListener('beforeunload', (event) => {
    for (const { recovery } of drafts.values()) void recovery.flush()
    if (placementDrafts.hasUnsaved()) event.preventDefault()
  })
}
