import { messageOf } from '@orvenix/common/message-of'
import { record } from '@orvenix/common/record'
import { cinema } from './cinema-actions.ts'
import { send, sendMessage, setAgent, setComposer } from './composer-actions.ts'
import { find } from './element-finder.ts'
import { clearSelection, newChat, openSettings, openTab, openThread, selectProject } from './navigation-actions.ts'
import { sleep } from './settling.ts'
import { type UiSnapshot, uiSnapshot } from './snapshot.ts'

type Predicate = (state: UiSnapshot, page: Document, app: AutomationApi) => unknown

export type AutomationApi = typeof automationApi

/** What other programs can see and do in the page, through the host. Every answer can be written as JSON. */
export const automationApi = {
  version: 1,
  state: uiSnapshot,
  find,
  selectProject,
  clearSelection,
  openTab,
  openThread,
  newChat,
  setComposer,
  setAgent,
  send,
  sendMessage,
  openSettings,
  cinema,
  toggleLayer: cinema.toggleLayer,
  waitFor,
  __invoke: invoke,
}

/** For scripts in the page; the host has a wait of its own for predicates that come as text. */
async function waitFor(predicate: Predicate, timeoutMs = 10_000): Promise<WaitResult> {
  if (typeof predicate !== 'function') {
    const hint = 'string predicates are evaluated by the automation bridge (app_wait_for)'
    throw new Error(`waitFor needs a function in the page; ${hint}`)
  }
  const begun = performance.now()
  for (;;) {
    let error: string | undefined
    try {
      const value = await predicate(uiSnapshot(), document, automationApi)
      if (value) return { ok: true, value: copyOfHeld(value), elapsedMs: Math.round(performance.now() - begun) }
    } catch (failure) {
      error = messageOf(failure)
    }
    const elapsedMs = Math.round(performance.now() - begun)
    if (elapsedMs >= timeoutMs) return { ok: false, elapsedMs, ...(error !== undefined && { error }) }
    await sleep(100)
  }
}

type WaitResult = { ok: true; value: unknown; elapsedMs: number } | { ok: false; elapsedMs: number; error?: string }

/** Calls the member that a dotted name such as "openTab" leads to. */
async function invoke(action: string, args: unknown[] = []): Promise<unknown> {
  let owner: Record<string, unknown> | null = null
  let member: unknown = automationApi
  for (const name of action.split('.')) {
    owner = record(member)
    if (!owner || name.startsWith('__') || !Object.hasOwn(owner, name)) {
      throw new Error(`unknown automation action "${action}"`)
    }
    member = owner[name]
  }
  if (typeof member !== 'function') throw new Error(`automation action "${action}" is not callable`)
  return jsonCopy(await (member as (...args: unknown[]) => unknown).apply(owner, args))
}

/** Elements of the page have no JSON form. That one has appeared ends a wait all the same. */
function copyOfHeld(value: unknown): unknown {
  try {
    return jsonCopy(value)
  } catch {
    return true
  }
}

const jsonCopy = (value: unknown): unknown => (value === undefined ? null : JSON.parse(JSON.stringify(value)))
