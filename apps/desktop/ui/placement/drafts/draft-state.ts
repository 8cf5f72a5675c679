import type { PlacementHistory } from '../workspace/history.ts'
import type { PlacementCandidate } from './working-copy.ts'

/** What stays of a draft when its screen goes. */
export interface DraftState {
  /** Null until a draft is open. */
  history: PlacementHistory | null
  /** The revision of the history that is saved; -1 when none is. */
  savedRevision: number
  exported: PlacementCandidate | null
  /** How the copy on this device is doing, in words. */
  recovery: string
}

/** Also after a saved layout was brought back by undoing: it is another revision. */
export const isDirty = ({ history, savedRevision }: Pick<DraftState, 'history' | 'savedRevision'>): boolean =>
  history !== null && history.revision !== savedRevision
