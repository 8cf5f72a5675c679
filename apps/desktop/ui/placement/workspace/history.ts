import type { PlacementSession } from '../geometry/board/session.ts'

/** The states of one draft. None of them is ever changed: an edit makes a new one. */
export interface PlacementHistory {
  /** Oldest first. */
  past: PlacementSession[]
  present: PlacementSession
  /** What was undone, the next step first. */
  future: PlacementSession[]
  /** Grows with every step, also with those that undo one. So it names a state of the draft. */
  revision: number
}
