import { copySession, type PlacementSession } from '../geometry/board/session.ts'
import { sessionText } from '../geometry/board/session-text.ts'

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

const MAX_STEPS = 60
/** Of all steps together, in characters of their JSON text. */
const MAX_LENGTH = 16 * 1024 * 1024

export const placementHistory = (session: PlacementSession): PlacementHistory => ({
  past: [],
  present: copySession(session),
  future: [],
  revision: 0,
})

export function commitPlacement(
  { past, present, revision }: PlacementHistory,
  next: PlacementSession,
): PlacementHistory {
  const limit = Math.max(1, Math.min(MAX_STEPS, Math.floor(MAX_LENGTH / Math.max(1, sessionText(present).length))))
  return { past: [...past, present].slice(-limit), present: next, future: [], revision: revision + 1 }
}

export function undoPlacement(history: PlacementHistory): PlacementHistory {
  const { past, present, future, revision } = history
  const before = past.at(-1)
  if (!before) return history
  return { past: past.slice(0, -1), present: before, future: [present, ...future], revision: revision + 1 }
}

export function redoPlacement(history: PlacementHistory): PlacementHistory {
  const { past, present, future, revision } = history
  const [next, ...later] = future
  if (!next) return history
  return { past: [...past, present], present: next, future: later, revision: revision + 1 }
}
