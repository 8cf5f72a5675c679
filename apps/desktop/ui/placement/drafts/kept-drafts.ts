import { createTaskQueue } from '@orvenix/common/tasks'
import { createStore, type StoreApi } from 'zustand/vanilla'
import { ownCopy, TAKEN_COPIES } from './device-copies.ts'
import { type DraftState, isDirty } from './draft-state.ts'
import { encodePlacementDraft } from './placement-draft.ts'
import { type PlacementSource, placementSourceKey } from './placement-source.ts'
import { createRecovery, type PlacementRecovery } from './recovery.ts'

export interface KeptDraft {
  /** Names the board in whatever revision. */
  board: string
  /** Names it among the copies on this device. */
  key: string
  /** Whether such a name stands for the same board at another revision. */
  isOtherRevision: (key: string) => boolean
  /** Has its unsaved edits, if there are any, copied once more. */
  keep: () => void
  state: StoreApi<DraftState>
  recovery: PlacementRecovery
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
  const recovery = createRecovery(key, (status) => state.setState({ recovery: status }))
  const keep = () => {
    const { history } = state.getState()
    if (history && isDirty(state.getState())) recovery.keep(() => encodePlacementDraft(source, history.present))
  }
  state.subscribe((now, before) => {
    const { history, savedRevision } = now
    if (!history || (history === before.history && savedRevision === before.savedRevision)) return
    if (isDirty(now)) keep()
    else void recovery.end(history === before.history)
  })
  return {
    board,
    key,
    isOtherRevision: (other) => other !== key && other.replace(/"[\da-f]{64}"/, '""') === PREFIX + board,
    keep,
    state,
    recovery,
    knownFiles: new Set([null]),
    saveInTurn: createTaskQueue(),
  }
}

let isGuarded = false

/** From then on the page asks before it goes away with unsaved drafts, and keeps their copies when other windows take them. */
export function guardDrafts(): void {
  if (isGuarded) return
  isGuarded = true
  new BroadcastChannel(TAKEN_COPIES).addEventListener('message', ({ data }) => {
    for (const draft of drafts.values()) if (ownCopy(draft.key) === data) draft.keep()
  })
  addEventListener('beforeunload', (event) => {
    for (const { recovery } of drafts.values()) void recovery.flush()
    if (placementDrafts.hasUnsaved()) event.preventDefault()
  })
}
