/*
 * Maps the method and path of a request to the handler that does the work, and returns its plain
 * answer; refusals are thrown as `BridgeError`s that carry a status. State, search and actions go
 * through the page's `app` interface, while clicks, keys and pictures use the window directly.
 * Handlers that take `window` as a function check their parameters first and look for the window
 * afterwards.
 */
import { click, key, type } from './input.ts'
import { EVAL_TIMEOUT_MS, evalInWindow, rendererApi, waitForPredicate } from './page-scripts.ts'
import { type BridgeDeps, BridgeError, type BridgeWindow, num, str, within } from './protocol.ts'
import { screenshot } from './screenshot.ts'

/**
 * Longer than the default for page scripts, which is 10 seconds.
 */
const UI_ACTION_TIMEOUT_MS = 30_000

export interface BridgeRequest {
  method: string
  path: string
  query: URLSearchParams
  body: Record<string, unknown>
}

/** Gives the answer to a request, or refuses it with a `BridgeError`. */
export async function handleBridgeRequest(request: BridgeRequest, deps: BridgeDeps): Promise<unknown> {
  const { method, path, query, body } = request
  // An id in the body wins over one in the query. One that isn't a number counts as missing, so
  // the request goes to the window in use.
  const window = () => chooseWindow(deps.shell, num(body['windowId']) ?? num(query.get('windowId')))
  // Method and path are compared as one string, so a known path with the wrong method is a 404
  // too.
  switch (`${method} ${path}`) {
    case 'GET /state':
      return state(deps)
    case 'GET /find':
      return find(window, query)
    case 'POST /eval':
      return runCode(window, body)
    case 'POST /ui':
      return act(window, body)
    case 'POST /screenshot':
      return screenshot(window(), body)
    case 'POST /click':
      return click(window(), body)
    case 'POST /type':
      return type(window(), body)
    case 'POST /key':
      return key(window(), body)
    default:
      throw new BridgeError(404, `unknown route ${method} ${path}`)
  }
}

/** The window that the caller names, else the one in use. */
function chooseWindow(shell: BridgeDeps['shell'], id: number | undefined): BridgeWindow {
  const windows = shell.windows()
  // A named id never falls back to another window. Without one, the first window serves when none
  // has the focus.
  const window = id === undefined ? (shell.focusedWindow() ?? windows[0]) : windows.find((each) => each.id === id)
  if (window) return window
  throw id === undefined ? new BridgeError(503, 'no app window') : new BridgeError(404, `no window with id ${id}`)
}

async function state({ shell, mode }: BridgeDeps) {
  const windows = shell.windows()
  // Having no window is no error here: the answer then has `ui: null`. If the page's interface
  // can't answer, `uiError` gives the reason and the rest is still returned, so callers can ask
  // while the page loads.
  const window = shell.focusedWindow() ?? windows[0]
  const { version, packaged } = shell
  return {
    ok: true,
    app: { version, packaged, platform: process.platform, mode, pid: process.pid },
    windows: await Promise.all(windows.map(async (each) => ({ id: each.id, ...(await each.info()) }))),
    ...(window
      ? await rendererApi(window, 'app.state()').then(
          (ui) => ({ ui }),
          (error: Error) => ({ ui: null, uiError: error.message }),
        )
      : { ui: null }),
  }
}

async function find(window: () => BridgeWindow, parameters: URLSearchParams) {
  const query = parameters.get('query')?.trim()
  if (!query) throw new BridgeError(400, 'query is required')
  // 200 becomes 50, 0 becomes 1, and "abc" counts as missing and gives 10.
  const limit = within(num(parameters.get('limit')) ?? 10, 1, 50)
  return { query, matches: await rendererApi(window(), `app.find(${JSON.stringify(query)}, ${limit})`) }
}

async function runCode(window: () => BridgeWindow, body: BridgeRequest['body']) {
  const code = str(body['code'])
  if (!code) throw new BridgeError(400, 'code is required')
  // Callers can shorten the limit but not extend it: 60000 becomes 10000, and 50 becomes 100.
  const timeoutMs = within(num(body['timeoutMs']) ?? EVAL_TIMEOUT_MS, 100, EVAL_TIMEOUT_MS)
  const result = await evalInWindow(window(), code, timeoutMs)
  // Covers scripts that don't parse or that throw. A timeout doesn't come this way, since
  // `evalInWindow` throws its own 504.
  if (!result.ok) throw new BridgeError(422, result.error)
  return { result: result.value }
}

async function act(window: () => BridgeWindow, body: BridgeRequest['body']) {
  const action = str(body['action'])
  if (!action || !/^[a-zA-Z_][\w.]*$/.test(action)) {
    throw new BridgeError(400, 'action must be a dotted identifier, e.g. openTab or cinema.setView')
  }
  const args: unknown[] = Array.isArray(body['args']) ? body['args'] : []
  const target = window()
  // Handled on this side, since it asks the page repeatedly and may wait up to 120 seconds, far
  // beyond the limit for a single action.
  if (action === 'waitFor') return { result: await waitForPredicate(target, args) }
  try {
    const call = `app.__invoke(${JSON.stringify(action)}, ${JSON.stringify(args)})`
    return { result: await rendererApi(target, call, UI_ACTION_TIMEOUT_MS) }
  } catch (error) {
    // A timeout ends only the waiting; the script in the page isn't cancelled. Other errors pass
    // unchanged.
    if (!(error instanceof BridgeError) || error.status !== 504) throw error
    const hint = `the ${action} action may still have completed in the app, check app_state before retrying`
    throw new BridgeError(504, `${error.message}; ${hint}`)
  }
}
