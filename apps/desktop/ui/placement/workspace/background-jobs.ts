import { messageOf } from '@orvenix/common/message-of'
import type { PlacementSession } from '../geometry/board/session.ts'
import { poseOf } from '../geometry/moves/poses.ts'
import type { NetEdge } from '../geometry/moves/results.ts'
import type { Desk } from './desk.ts'
import { EMPTY_CONTEXT, shownSession } from './workspace-state.ts'

/** While a key is held down no worker is started, only to be ended at the next step. */
const pause = () => new Promise((resolve) => setTimeout(resolve, 50))

/**
 * Keeps up to date what is told of the layout on show, and of what is selected in it. Only the latest state counts: what is
 * computed for an earlier one is given up. Returns what ends it. `onFirst` is called as soon as there is a layout.
 */
export function followSession({ run, view, set }: Desk, onFirst: () => void): () => void {
  const state = view.getState
  let analysis = new AbortController()
  let context = new AbortController()
  /** To which the analysis belongs. */
  let analyzed: PlacementSession | null = null

  /** The known connections without those of parts that have moved, which would end where nothing is any more. */
  function edgesStill({ parts }: PlacementSession): NetEdge[] {
    const places = new Map(analyzed?.parts.map((part) => [part.id, String(poseOf(part))]))
    const still = new Set(parts.filter((part) => places.get(part.id) === String(poseOf(part))).map(({ id }) => id))
    return state().analysis.edges.filter(({ a, b }) => still.has(a.id) && still.has(b.id))
  }

  async function analyze(): Promise<void> {
    analysis.abort()
    analysis = new AbortController()
    const { signal } = analysis
    const session = shownSession(state())
    if (!session) return
    set({ checks: 'running', airwires: edgesStill(session) })
    try {
      await pause()
      signal.throwIfAborted()
      const result = await run({ kind: 'analyze', session }, signal)
      if (signal.aborted) return
      analyzed = session
      set({ ...result, airwires: result.analysis.edges, checks: 'done' })
    } catch (error) {
      if (!signal.aborted) set({ error: messageOf(error), checks: 'failed' })
    }
  }

  async function lookAround(): Promise<void> {
    context.abort()
    context = new AbortController()
    const { signal } = context
    const session = shownSession(state())
    set({ context: EMPTY_CONTEXT })
    const ids = [...state().selection]
    if (!session || ids.length === 0) return
    await pause()
    if (signal.aborted) return
    const result = await run({ kind: 'context', session, ids }, signal).catch(() => null)
    if (result && !signal.aborted) set(result)
  }

  function follow(session: PlacementSession | null, earlier: PlacementSession | null): void {
    void analyze()
    const { w: width, h: height } = session?.board ?? {}
    if (width && height && (width !== earlier?.board.w || height !== earlier.board.h)) set({ width, height })
    if (session && !earlier) onFirst()
  }

  follow(shownSession(state()), null)
  const stop = view.subscribe((now, before) => {
    const [session, earlier] = [shownSession(now), shownSession(before)]
    if (session !== earlier) follow(session, earlier)
    if (session !== earlier || now.selection !== before.selection) void lookAround()
  })
  return () => {
    stop()
    analysis.abort()
    context.abort()
  }
}
