/*
 * Runs the bridge server against one pretend window whose page is a Node VM context, and talks to
 * it over real HTTP. Each test gets a server of its own through the `app` fixture, whose fields
 * are shared, changeable state. The server asks for the token and the windows through functions,
 * so a test can swap either between two requests. Scripts run in the page's globals, while input
 * events and log lines are collected for the test to look at. The admission rules are also checked
 * directly through `admit`, because a local fetch can't pretend to come from another computer.
 */
import { request } from 'node:http'
import { createContext, runInContext } from 'node:vm'
import { test as base, expect, vi } from 'vitest'
import type { BridgeInputEvent } from '../shell/shell.ts'
import type { BridgeWindow } from './protocol.ts'
import { admit, startBridgeServer } from './server.ts'

interface Fixtures {
  app: {
    /** Sends a request and gives status and content of the answer. */
    ask: (route: string, body?: unknown) => Promise<[status: number, answer: unknown]>
    url: string
    token: string | null
    windows: BridgeWindow[]
    /** The globals of the page that the window shows. */
    page: Record<string, unknown>
    input: BridgeInputEvent[]
    log: string[]
  }
}

const test = base.extend<Fixtures>({
  // oxlint-disable-next-line no-empty-pattern -- Vitest reads the pattern to find the fixtures used
  async app({}, provide) {
    // A fresh context for each test, so that `runs` counts from 0 and shows how often a script
    // really ran.
    const page = createContext({ runs: 0 })
    const input: BridgeInputEvent[] = []
    const window: BridgeWindow = {
      id: 3,
      info: async () => ({ bounds: { x: 0, y: 0, width: 1000, height: 700 }, focused: true, title: 'T', url: 'file:' }),
      // Code that throws or doesn't parse throws here at once; the async function turns that into
      // a rejected promise.
      runScript: async (code) => runInContext(code, page) as unknown,
      sendInput: async (event) => void input.push(event),
      async capture() {
        // Resizing gives a new image of the new size, and encoding writes type and size as text.
        // The bytes in the answer thus tell what reached the encoder, for example "jpeg 500×350".
        const image = (width: number, height: number): Awaited<ReturnType<BridgeWindow['capture']>> => ({
          width,
          height,
          resize: async (newWidth, newHeight) => image(newWidth, newHeight),
          encode: async (type) => Buffer.from(`${type} ${width}×${height}`),
        })
        return image(1000, 700)
      },
      focusPage() {},
    }
    const log: string[] = []
    // `app` is declared further down. That works because these functions are called only for
    // requests, and the first request comes after `app` exists.
    const shell = { version: '1.2.3', packaged: false, windows: () => app.windows, focusedWindow: () => null }
    const server = await startBridgeServer({ shell, mode: 'dev', token: () => app.token }, (line) => log.push(line))
    const app: Fixtures['app'] = {
      url: server.url,
      token: 'secret',
      windows: [window],
      page,
      input,
      log,
      // `route` is a method and a path with one space between them, as in "POST /eval". A string
      // body goes out as it stands, so that tests can send broken JSON; other values are
      // serialized first. The header keeps saying "secret", whatever `app.token` holds.
      async ask(route, body) {
        const [method, path] = route.split(' ') as [string, string]
        const response = await fetch(`${server.url}${path}`, {
          method,
          headers: { authorization: 'Bearer secret' },
          body: method !== 'POST' ? undefined : typeof body === 'string' ? body : JSON.stringify(body),
        })
        return [response.status, await response.json()]
      },
    }
    await provide(app)
    await server.close()
    await server.close() // the second time is for nothing, and doesn't hang
  },
})

/**
 * `error` may also be a matcher such as `expect.stringContaining`, for messages that are known
 * only in part.
 */
const refused = (status: number, error: unknown) => [status, { error }]

// The checks run in the order peer, origin, token. The first three rows carry the right token,
// which shows that it doesn't make up for a wrong peer or origin. The fourth has none and still
// hears about its origin, since that is looked at first.
test.each([
  ['another computer', '192.168.1.7', { authorization: 'Bearer secret' }, 'loopback only'],
  ['a page of the web', '::1', { origin: 'https://evil.example', authorization: 'Bearer secret' }, 'foreign origin'],
  ['a page without an origin', '::1', { origin: 'null', authorization: 'Bearer secret' }, 'foreign origin'],
  ['a name that begins like ours', '::1', { origin: 'http://localhost.evil.example' }, 'foreign origin'],
  ['no token', '127.0.0.1', {}, 'unauthorized'],
  ['another token', '127.0.0.1', { authorization: 'Bearer secreT' }, 'unauthorized'],
  ['another scheme', '127.0.0.1', { authorization: 'Basic secret' }, 'unauthorized'],
])('%s is refused', (_case, peer, headers, refusal) => {
  expect(() => admit(peer, headers, 'secret')).toThrow(refusal)
})

test('a local page that knows the token is let in', () => {
  // An IPv4 address in its IPv6 form, a scheme in lower case and spare blanks around the token
  // must all be accepted.
  const headers = { origin: 'http://localhost:5173', authorization: ' bearer   secret ' }
  expect(() => admit('::ffff:127.0.0.1', headers, 'secret')).not.toThrow()
})

test('a restarted core service brings a new token, and without one nobody is let in', async ({ app }) => {
  app.token = null
  expect(await app.ask('GET /state')).toEqual(refused(401, 'unauthorized'))
  // The same server goes on running: the token is read anew for each request, so a change counts
  // from the next one.
  app.token = 'another'
  expect(await app.ask('GET /state')).toEqual(refused(401, 'unauthorized'))
  app.token = 'secret'
  expect((await app.ask('GET /state'))[0]).toBe(200)
})

test('bodies must be JSON of at most 1 MiB', async ({ app }) => {
  // An empty body isn't broken JSON. It counts as no fields at all, so the complaint comes from
  // the route.
  expect(await app.ask('POST /eval', '')).toEqual(refused(400, 'code is required'))
  expect(await app.ask('POST /eval', '[1')).toEqual(refused(400, 'body must be JSON'))
  // The text is 8 MiB of blanks, which would pass as an empty body if the size weren't checked
  // while reading.
  expect(await app.ask('POST /eval', ' '.repeat(8 * 1024 * 1024))).toEqual(refused(413, 'body too large'))
  expect(await app.ask('POST /state/', {})).toEqual(refused(404, 'unknown route POST /state/'))
  // Refusals are expected answers and stay out of the log; only unexpected errors are written
  // there.
  expect(app.log).toEqual([])
})

// Expressions give their value, and statements need a `return`. A comment at the end must not
// swallow what the server puts behind the code. A script without a value gives null, because JSON
// has no undefined.
test.for<[string, unknown]>([
  ['1 + 1', 2],
  ['{ a: undefined, b: [1] }', { b: [1] }],
  ['Promise.resolve(3) // at last', 3],
  ['const a = 2; return a * 2', 4],
  ['const a = 2', null],
  ['undefined', null],
])('the script "%s" gives %j', async ([code, value], { app }) => {
  expect(await app.ask('POST /eval', { code })).toEqual([200, { result: value }])
})

test('a script that fails says why, and runs only once', async ({ app }) => {
  const run = (code: string, more = {}) => app.ask('POST /eval', { code, ...more })
  expect(await run('runs++; throw new Error("no board")')).toEqual(refused(422, expect.stringContaining('no board')))
  expect(await run('runs++; const ring = {}; return (ring.ring = ring)')).toEqual(
    refused(422, expect.stringContaining('circular')),
  )
  // Two scripts have run so far and both failed, one by throwing and one with a result that JSON
  // can't hold. A second attempt at either would make this more than 2.
  expect(app.page['runs']).toBe(2)
  expect(await run('const = 1')).toEqual(refused(422, expect.stringContaining('script did not parse: ')))
  // One digit and 64,000 blanks make 64,001 characters, one more than allowed.
  expect(await run(`1${' '.repeat(64_000)}`)).toEqual(refused(400, 'code exceeds 64000 characters'))
  // This promise never settles, so only the time limit can end the request.
  expect(await run('new Promise(() => {})', { timeoutMs: 1 })).toEqual(
    refused(504, expect.stringContaining('timed out')),
  )

  // A page that navigates away rejects the call although the script may have done its work
  // already. Running it again could do the work twice, hence exactly one call.
  const runScript = vi.spyOn(app.windows[0]!, 'runScript').mockRejectedValue(new Error('Inspected target navigated'))
  expect(await run('location.reload()')).toEqual(refused(422, 'Inspected target navigated'))
  expect(runScript).toHaveBeenCalledTimes(1)
})

test('the page is asked through its automation interface', async ({ app }) => {
  const missing = expect.stringContaining('renderer automation API not installed')
  // The state is still worth having without the page's interface, so this answer is 200 with a
  // reason in `uiError`. An action can't do without it and gets 503.
  expect(await app.ask('GET /state')).toMatchObject([200, { ui: null, uiError: missing }])
  expect(await app.ask('POST /ui', { action: 'openTab' })).toEqual(refused(503, missing))
  expect(await app.ask('POST /ui', { action: 'waitFor', args: ['true'] })).toEqual(refused(503, missing))

  let probes = 0
  app.page['__orvenixApp'] = {
    state: () => ({ probes: ++probes }),
    find: (query: string, limit: number) => [query, limit],
    __invoke: async (action: string, args: unknown[]) => ({ action, args }),
  }
  expect(await app.ask('GET /state')).toMatchObject([200, { app: { version: '1.2.3' }, windows: [{ id: 3 }], ui: {} }])
  // Each "+" in a query string means a blank, so the text arrives as `"Send"` with blanks around
  // it, which are trimmed. The limit of 500 is lowered to 50.
  expect(await app.ask('GET /find?query=+"Send"+&limit=500')).toEqual([
    200,
    { query: '"Send"', matches: ['"Send"', 50] },
  ])
  // The argument would end a string literal and throw if it were pasted into the script unescaped.
  // It must come back unchanged, as must the null.
  const call = { action: 'cinema.seek', args: ['"; throw 1; "', null] }
  expect(await app.ask('POST /ui', call)).toEqual([200, { result: call }])
  expect(await app.ask('POST /ui', { action: 'a-b' })).toMatchObject([400, {}])

  const wait = (...args: unknown[]) => app.ask('POST /ui', { action: 'waitFor', args })
  // The reads above have raised the counter, so it starts again at 0. The condition holds at the
  // third look, which proves that `waitFor` keeps looking.
  probes = 0
  expect(await wait('state.probes === 3 && "done" // soon')).toMatchObject([
    200,
    { result: { ok: true, value: 'done' } },
  ])
  // `state.board` doesn't exist, so each look throws. When the 150 ms are over, the answer is
  // still 200, with `ok: false` and the error as the reason.
  expect(await wait('state.board.ready', 150)).toMatchObject([
    200,
    { result: { ok: false, error: expect.stringMatching(/^TypeError: .*'ready'.*$/) } },
  ])
})

test('windows are chosen by their id, and there may be none', async ({ app }) => {
  // The id may stand in the query, where it is text, or in the body, where it is a number.
  expect(await app.ask('POST /key?windowId=3', { key: 'a' })).toMatchObject([200, {}])
  expect(await app.ask('POST /key', { key: 'a', windowId: 4 })).toEqual(refused(404, 'no window with id 4'))
  app.windows = []
  expect(await app.ask('POST /key', { key: 'a' })).toEqual(refused(503, 'no app window'))
  const [status, state] = await app.ask('GET /state')
  expect([status, state]).toMatchObject([200, { windows: [], ui: null }])
  // Without a window no page was asked, so there is no failure to report either.
  expect(state).not.toHaveProperty('uiError')
})

test('screenshots are cut down in size, not beyond reason', async ({ app }) => {
  // The pretend window is 1000×700, so a scale of 0.5 must give 500×350.
  const shot = (body: unknown) => app.ask('POST /screenshot', body)
  expect(await shot({ scale: 0.5, format: 'jpeg' })).toEqual([
    200,
    {
      mime: 'image/jpeg',
      base64: Buffer.from('jpeg 500×350').toString('base64'),
      width: 500,
      height: 350,
      windowId: 3,
    },
  ])
  expect(await shot({ scale: 0.05 })).toEqual(refused(400, 'scale must be within 0.1–1'))
  // A region of null counts as a given but malformed region, not as a wish for the whole window.
  expect(await shot({ region: null })).toEqual(refused(400, 'region needs numeric x, y, width > 0, height > 0'))
})

test('clicks at a point come one after another', async ({ app }) => {
  // Coordinates and count are rounded and numeric text is accepted: 10.4 becomes 10, "20" becomes
  // 20, and 1.6 clicks become 2.
  expect(await app.ask('POST /click', { x: 10.4, y: '20', clickCount: 1.6 })).toEqual([
    200,
    { x: 10, y: 20, button: 'left', clickCount: 2, synthetic: false },
  ])
  // A double click is two full presses that count up 1, 2, after one move to the point. The order
  // matters, since a press must be released before the next begins.
  expect(app.input.map(({ type, clickCount }) => `${type} ${clickCount ?? ''}`.trim())).toEqual([
    'mouseMove',
    'mouseDown 1',
    'mouseUp 1',
    'mouseDown 2',
    'mouseUp 2',
  ])
})

test('a caller that leaves in the middle harms nobody', async ({ app }) => {
  const leaving = request(`${app.url}/eval`, { method: 'POST', headers: { authorization: 'Bearer secret' } })
  // Destroying the request raises an error on this side as well, which would fail the test if
  // nobody listened for it.
  leaving.on('error', () => {})
  leaving.write('{')
  // Gives the server time to receive the first byte, so that it is waiting for the rest of the
  // body when the connection breaks.
  await new Promise((later) => setTimeout(later, 20))
  leaving.destroy()
  expect((await app.ask('GET /state'))[0]).toBe(200)
})
