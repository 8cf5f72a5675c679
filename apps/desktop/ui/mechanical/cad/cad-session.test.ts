/*
 * Drives `CadSession` without any page: a fake host and a fake view loader give the answers, and
 * each state it reports is collected. The last report shows how an operation ended, and the number
 * of reports shows that nothing more was told. Where operations overlap, `awaited` holds an answer
 * back until the test releases it.
 */
import { expect, test, vi } from 'vitest'
import type { CadRuntimeHost } from '../../../bridge/contract/app-host.ts'
import type { CadRuntimeState } from '../../../bridge/contract/channels.ts'
import { CadSession, type CadSessionState } from './cad-session.ts'

const VIEW = {
  bridgeUrl: 'http://127.0.0.1:8123',
  session: 's1',
  wsUrl: 'ws://127.0.0.1:8123/ws?session=s1',
  uiUrl: 'http://127.0.0.1:8123/?session=s1',
  document: 'case',
}
const READY: CadRuntimeState = { status: 'ready' }
/**
 * These two texts must match those in the session word for word.
 */
const UNEXPECTED = 'The CAD bridge returned an unexpected response.'
const DISCONNECTED = 'We couldn’t connect to the CAD bridge. Retry to reconnect your project.'

/** An answer of the host that comes when the test says so. */
function awaited() {
  // Promise executors run at once, so this placeholder is already replaced when `awaited` returns.
  let give = (_state: CadRuntimeState) => {}
  const answer = new Promise<CadRuntimeState>((resolve) => {
    give = resolve
  })
  return { answer, give: (state: CadRuntimeState) => give(state) }
}

/**
 * Leaving `answers` undefined means no host, as in a browser. An object, even an empty one, gives
 * a host whose engine is ready, with the given methods in place of the defaults.
 */
function setUp(answers: Partial<CadRuntimeHost> | undefined, answerView = async (): Promise<unknown> => VIEW) {
  const loadView = vi.fn<() => Promise<unknown>>(answerView)
  const reports: CadSessionState[] = []
  const host = answers && {
    cadRuntimeState: async () => READY,
    prepareCadRuntime: async () => READY,
    downloadCadRuntime: async () => READY,
    deferCadRuntime: async (): Promise<CadRuntimeState> => ({ status: 'deferred' }),
    cancelCadRuntime: async (): Promise<CadRuntimeState> => ({ status: 'deferred' }),
    ...answers,
  }
  const session = new CadSession(host, loadView, (state) => reports.push(state))
  return { session, reports, loadView, last: () => reports.at(-1) }
}

test.for<[string, Partial<CadRuntimeHost> | undefined, () => Promise<unknown>, Partial<CadSessionState>]>([
  ['a browser asks the core service at once', undefined, async () => VIEW, { runtime: null, view: VIEW }],
  ['an engine that is there', {}, async () => VIEW, { runtime: READY, view: VIEW }],
  [
    'an engine that isn’t',
    { prepareCadRuntime: async () => ({ status: 'missing' }) },
    async () => VIEW,
    { runtime: { status: 'missing' }, view: null },
  ],
  ['an answer of another kind', {}, async () => ({ session: 's1' }), { error: UNEXPECTED }],
  [
    'an address with a script in it',
    {},
    async () => ({ ...VIEW, uiUrl: 'javascript:alert(1)' }),
    { error: UNEXPECTED },
  ],
  ['no bridge', {}, () => Promise.reject(new Error('refused')), { error: DISCONNECTED }],
])('connecting: %s', async ([, host, loadView, expected]) => {
  const { session, last } = setUp(host, loadView)
  await session.refresh()
  // A row names only what differs from a ready engine without a view, as `expected` is spread
  // last. The row "no bridge" gives just the error, yet also checks that `busy` is false again.
  expect(last()).toEqual({ runtime: READY, busy: false, view: null, error: null, ...expected })
})

test('while it installs, polling tells how far it is, and it connects in the end', async () => {
  const download = awaited()
  const downloading: CadRuntimeState = { status: 'downloading', received: 5 }
  const { session, reports, last, loadView } = setUp({
    downloadCadRuntime: () => download.answer,
    cadRuntimeState: async () => downloading,
  })
  const installed = session.install()
  // Returns at once because the installation is pending. Had it run, it would have loaded a view,
  // which the check on `loadView` below rules out.
  await session.refresh() // one thing at a time
  await session.poll()
  expect(last()).toMatchObject({ busy: true, runtime: downloading })
  const { length } = reports
  // The host gives the same answer as before, and a poll reports a runtime only when its JSON
  // differs.
  await session.poll()
  expect(reports, 'nothing new').toHaveLength(length)
  expect(loadView).not.toHaveBeenCalled()
  download.give(READY)
  // A ready engine makes `install` refresh by itself, so waiting for it covers the connection too.
  await installed
  expect(last()).toEqual({ runtime: READY, busy: false, view: VIEW, error: null })
})

test('a cancelled installation ends as the host says', async () => {
  const download = awaited()
  const { session, last } = setUp({
    downloadCadRuntime: () => download.answer,
    async cancelCadRuntime() {
      // Settles the open download before the cancel is answered. `busy` is cleared by the
      // installation as it ends, not by `cancel`.
      download.give({ status: 'deferred' })
      return { status: 'deferred' }
    },
  })
  const installed = session.install()
  await session.cancel()
  await installed
  expect(last()).toEqual({ runtime: { status: 'deferred' }, busy: false, view: null, error: null })
})

test('an engine that was installed elsewhere is connected; one with a view is left alone', async () => {
  const { session, last, loadView } = setUp({})
  // No refresh came before, so the known runtime is still null and `ready` counts as news that
  // leads to a connection.
  await session.poll()
  expect(last()).toMatchObject({ view: VIEW })
  await session.poll()
  expect(loadView).toHaveBeenCalledOnce()
})

test('late answers change nothing: neither of an earlier project, nor of a poll that a refresh has overtaken', async () => {
  const [first, polled] = [awaited(), awaited()]
  // The first refresh gets the answer that is held back, the second one is ready without delay.
  const answers = [first.answer, Promise.resolve(READY)]
  const { session, reports, last } = setUp({
    prepareCadRuntime: () => answers.shift()!,
    cadRuntimeState: () => polled.answer,
  })
  const late = session.refresh()
  session.dispose()
  // Clears the pending flag that the unfinished refresh left behind; without this the refresh
  // below would return at once.
  session.resume()
  // Notes the generation before the next refresh raises it, so its answer is outdated by the time
  // it comes.
  const poll = session.poll()
  await session.refresh()
  expect(last()).toMatchObject({ busy: false, view: VIEW })
  const { length } = reports
  first.give({ status: 'error' })
  polled.give({ status: 'error' })
  // Both operations must have run to their end before counting, or a wrongly accepted `error`
  // could be reported after the check.
  await Promise.all([late, poll])
  expect(reports).toHaveLength(length)
})
