import { composerHandlers } from '../chat/composer/composer-handlers.ts'
import { shownDraftKey } from '../state/draft-key.ts'
import { useUiStore } from '../state/ui-store.ts'
import { holdsUntil, settle } from './settling.ts'

const PATIENCE_MS = 20_000

const draftOf = (key: string): string => useUiStore.getState().drafts[key] ?? ''

export async function setComposer(text: string) {
  const key = shownDraftKey(useUiStore.getState())
  useUiStore.getState().setDraft(key, String(text ?? '')) // callers send anything, and the composer needs a text
  await settle()
  return { draftKey: key, draft: draftOf(key) }
}

/** Tells whether the composer took the agent. */
export const setAgent = (agentId: string): boolean => composerHandlers.setAgent?.(agentId) ?? false

/** Sends what stands in the composer, as the user would, and waits until it has left it. */
export async function send() {
  const begun = performance.now()
  const deadline = begun + PATIENCE_MS
  const key = shownDraftKey(useUiStore.getState()) // the page may go on to the new chat meanwhile
  const isEmpty = () => !draftOf(key).trim()

  if (isEmpty()) return result(begun, 'composer is empty (call setComposer first)')
  if (!composerHandlers.send) return result(begun, 'composer is not mounted (core not ready or no chat view)')
  if (!(await holdsUntil(() => composerHandlers.canSend?.() ?? true, deadline))) {
    return result(begun, 'composer is not ready to send; check model selection or pending preferences')
  }
  composerHandlers.send?.()
  if (await holdsUntil(isEmpty, deadline)) return result(begun)
  return result(begun, 'composer still holds the draft after 20 s (send failed or an agent run is in progress)')
}

export async function sendMessage(text: string, agent: string | null = null) {
  if (agent) {
    const begun = performance.now()
    if (!(await holdsUntil(() => composerHandlers.canSelectAgent?.() ?? true, begun + PATIENCE_MS))) {
      return result(begun, 'agent selection is busy or chat settings are still loading')
    }
    if (!setAgent(agent)) return result(performance.now(), `agent "${agent}" is not offered by the composer`)
    await settle()
  }
  await setComposer(text)
  return { ...(await send()), agent }
}

/** Without a reason the message was sent. */
const result = (begun: number, reason?: string) => ({
  sent: !reason,
  ...(reason && { reason }),
  threadId: useUiStore.getState().activeThreadId,
  elapsedMs: Math.round(performance.now() - begun),
})
