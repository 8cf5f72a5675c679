import { setTimeout as sleep } from 'node:timers/promises'
import { Script } from 'node:vm'
import { messageOf } from '@orvenix/common/message-of'
import { BridgeError, type BridgeWindow, num, within } from './protocol.ts'

const MAX_EVAL_CHARS = 64_000
const MAX_PREDICATE_CHARS = 4_000
export const EVAL_TIMEOUT_MS = 10_000
const WAIT_POLL_MS = 100
const MAX_WAIT_MS = 120_000

type EvalResult = { ok: true; value: unknown } | { ok: false; error: string }

/** Runs a caller's script in the page: an expression, or statements that may return a value. It may wait for promises. */
export async function evalInWindow(
  window: BridgeWindow,
  code: string,
  timeoutMs = EVAL_TIMEOUT_MS,
): Promise<EvalResult> {
  if (code.length > MAX_EVAL_CHARS) throw new BridgeError(400, `code exceeds ${MAX_EVAL_CHARS} characters`)
  const asExpression = `async () => (\n${code}\n)`
  const asStatements = `async () => {\n${code}\n}`
  // Which of the two it is must be known before anything runs: a script that is tried twice could act twice.
  const script = [asExpression, asStatements].find((form) => !parseFailure(form))
  if (!script) return { ok: false, error: `script did not parse: ${parseFailure(asStatements)}` }

  const done = new AbortController()
  const tooLate = sleep(timeoutMs, undefined, { signal: done.signal }).then(() => {
    throw new BridgeError(504, `the page script timed out after ${timeoutMs} ms`)
  })
  tooLate.catch(() => {}) // ended together with the script
  try {
    return (await Promise.race([window.runScript(settled(script), true), tooLate])) as EvalResult
  } catch (error) {
    if (error instanceof BridgeError) throw error
    return { ok: false, error: messageOf(error) } // the page went away under the script
  } finally {
    done.abort()
  }
}

/** Lets the page turn whatever a function does into an `EvalResult`, which can be handed back. */
const settled = (script: string): string => `(async () => {
  try {
    const value = await (${script})()
    return { ok: true, value: value === undefined ? null : JSON.parse(JSON.stringify(value)) }
  } catch (error) {
    return { ok: false, error: String(error?.stack || error) }
  }
})()`

function parseFailure(script: string): string | null {
  try {
    new Script(`(${script})`)
    return null
  } catch (error) {
    return messageOf(error)
  }
}

const NO_API = '__NO_API__'
const APP = `const app = globalThis.__orvenixApp; if (!app) throw new Error('${NO_API}')`

/** The value of an expression over the page's automation interface, which it knows as `app`. */
export async function rendererApi(
  window: BridgeWindow,
  expression: string,
  timeoutMs = EVAL_TIMEOUT_MS,
): Promise<unknown> {
  const result = await evalInWindow(window, `${APP}; return ${expression}`, timeoutMs)
  if (result.ok) return result.value
  if (!result.error.includes(NO_API)) throw new BridgeError(500, withoutStack(result.error))
  const reason = 'window still loading, or the app was started without the automation flag'
  throw new BridgeError(503, `renderer automation API not installed (${reason})`)
}

/** The page's own message: where in its code it arose helps nobody who called an action. */
const withoutStack = (error: string) => error.replace(/\n\s+at [^]*$/, '')

/** Asks the page again and again, until the expression over `app` and `state` holds or the time is over. */
export async function waitForPredicate(window: BridgeWindow, [expression, timeout]: unknown[]) {
  const predicate = typeof expression === 'string' ? expression.trim() : ''
  if (!predicate) throw new BridgeError(400, 'waitFor needs a predicate expression')
  if (predicate.length > MAX_PREDICATE_CHARS) throw new BridgeError(400, 'predicate too long')
  const timeoutMs = within(num(timeout) ?? 10_000, 100, MAX_WAIT_MS)
  const probe = `${APP}; const state = await app.state(); return (\n${predicate}\n)`

  const begun = performance.now()
  for (;;) {
    const result = await evalInWindow(window, probe, Math.min(EVAL_TIMEOUT_MS, timeoutMs))
    const elapsedMs = Math.round(performance.now() - begun)
    if (result.ok && result.value) return { ok: true, value: result.value, elapsedMs }
    if (!result.ok && result.error.includes(NO_API)) {
      throw new BridgeError(503, 'renderer automation API not installed')
    }
    if (elapsedMs >= timeoutMs) {
      return { ok: false, elapsedMs, ...(!result.ok && { error: result.error.split('\n')[0] }) }
    }
    await sleep(Math.min(WAIT_POLL_MS, timeoutMs - elapsedMs))
  }
}
