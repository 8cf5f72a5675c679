import { messageOf } from '@orvenix/common/message-of'
import type { PlacementSession } from '../geometry/board/session.ts'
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

  async function analyze(): Promise<void> {
    analysis.abort()
    analysis = new AbortController()
    const { signal } = analysis
    const session = shownSession(state())
    if (!session) return
    set({ checking: true })
    try {
      await pause()
      signal.throwIfAborted()
      const result = await run({ kind: 'analyze', session }, signal)
      if (!signal.aborted) set({ ...result, checking: false })
    } catch (error) {
      if (!signal.aborted) set({ error: messageOf(error), checking: false })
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
