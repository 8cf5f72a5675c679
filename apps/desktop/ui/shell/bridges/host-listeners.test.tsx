/*
 * Renders the bridges with hand-made hosts and a core that answers requests from a function. Links
 * go in through the pending promise or a captured listener, sign-in states through the auth store,
 * and the results are read from the UI store, the page or the recorded calls.
 */
import type { AuthState } from '@orvenix/model/sign-in'
import type { OpenCatalogIntent, OpenSharedProjectIntent } from '@orvenix/model/links'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { fillScreens } from '../../../../../tests/page-screens.tsx'
import type { ErrorReportUser } from '../../../bridge/contract/channels.ts'
import { useAuthStore } from '../../../data/connection/auth-store.ts'
import { ErrorReportingBridge } from './error-reporting-bridge.tsx'
import { OpenCatalogBridge, OpenSharedProjectBridge } from './link-bridges.tsx'
import { useUiStore } from '../../state/ui-store.ts'

fillScreens()
// The true replaces the whole store and does not merge, so nothing set by one test is left for the
// next.
beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

describe('a link to an entry of the catalog', () => {
  // Delivers the link as one that was already waiting, so onOpenCatalog never has to fire. Only
  // the remix request gets the case's answer; other requests get an empty list.
  const open = async (intent: OpenCatalogIntent, remixed: unknown) => {
    const bridge = { pendingOpenCatalog: async () => intent, onOpenCatalog: () => () => {} }
    const core = coreThat((request) => (request.endsWith('/acme/lamp/remix') ? remixed : []))
    await render(<OpenCatalogBridge bridge={bridge} />, core.options)
  }
  const copy = { project: { id: 'mine' }, sourceId: 'acme/lamp' }
  const state = () => {
    const { activeProjectId, activeOpenSourceId, boardTab, projectExitRequested } = useUiStore.getState()
    return { activeProjectId, activeOpenSourceId, boardTab, projectExitRequested }
  }
  // The state when nothing has happened. Each case lists only its changes, so an unexpected change
  // in the other fields fails the test too.
  const elsewhere = { activeProjectId: null, activeOpenSourceId: null, boardTab: 'pcb', projectExitRequested: false }

  test.each<[string, boolean, unknown, string | null, Partial<typeof elsewhere> | object]>([
    ['shows it', false, copy, null, { activeOpenSourceId: 'acme/lamp' }],
    ['copies it and opens the copy', true, copy, null, { activeProjectId: 'mine' }],
    [
      'shows it when it can’t be copied',
      true,
      new Response('', { status: 500 }),
      null,
      { activeOpenSourceId: 'acme/lamp' },
    ],
    [
      'asks first when another project is open',
      true,
      copy,
      'amp',
      { activeProjectId: 'amp', projectExitRequested: true },
    ],
  ])('%s', async (_case, remix, remixed, activeProjectId, changes) => {
    useUiStore.setState({ activeProjectId })
    // In the last case the copy is made, but amp stays active and an exit is requested: openCopy
    // stops when openProject does not go ahead.
    await open({ catalogId: 'acme/lamp', remix }, remixed)
    // Polled, because following the link goes on after render has returned.
    await expect.poll(state).toEqual({ ...elsewhere, ...changes })
  })
})

test('links to shared projects: the last one counts, until it is closed', async () => {
  // Keeps the bridge's listener, so that the test can send links later as the host would.
  const listeners: ((intent: OpenSharedProjectIntent) => void)[] = []
  const bridge = {
    pendingOpenSharedProject: async () => ({ shareId: 'not an id' }),
    onOpenSharedProject: (listener: (typeof listeners)[number]) => {
      listeners.push(listener)
      return () => {}
    },
  }
  await render(<OpenSharedProjectBridge bridge={bridge} />, coreThat(() => []).options)
  // The pending intent does not fit the schema and opens nothing.
  expect(page.getByTestId('sharedProject').elements()).toEqual([])
  listeners[0]?.({ shareId: 'a'.repeat(32) })
  await expect.element(page.getByTestId('sharedProject')).toBeVisible()
  // A project link takes the place of the share link still open, since the bridge holds one intent
  // at a time.
  listeners[0]?.({ projectId: '90d35ee2-911f-47c1-b737-2a8bf4d969a6' })
  await expect.element(page.getByTestId('teamProjects')).toBeVisible()
  expect(page.getByTestId('sharedProject').elements()).toEqual([])
})

test('the host learns who reports errors, and whether they are to be reported', async () => {
  const setErrorReporting = vi.fn<(enabled: boolean) => Promise<void>>().mockResolvedValue()
  // Rejects each call, to show that a host that fails does not stop later users from being sent.
  const setSentryUser = vi.fn<(user: ErrorReportUser | null) => Promise<void>>().mockRejectedValue(new Error('gone'))
  const core = coreThat(() => ({ errorReporting: false }))
  await render(<ErrorReportingBridge bridge={{ setErrorReporting, setSentryUser }} />, core.options)
  // The second and third states differ only in the email, which is not reported.
  const states: AuthState[] = [
    { mode: 'local', status: 'signed_in' },
    { mode: 'tallvine', status: 'signed_in', principal: { subject: 'u1' } },
    { mode: 'tallvine', status: 'signed_in', principal: { subject: 'u1', email: 'ada@example.org' } },
    { mode: 'tallvine', status: 'pending' },
  ]
  for (const state of states) {
    useAuthStore.getState().setState(state)
    // Gives React a frame to render and run the effect for this state. Set in one go, the states
    // could be merged and the ones between never sent.
    await new Promise(requestAnimationFrame)
  }
  await expect.poll(() => setErrorReporting.mock.calls).toEqual([[false]])
  // Five moments give four calls: null at the start, the local user, u1 once for both of its
  // states, and null when the sign-in is pending. Without a handle, u1 has no username key at all.
  expect(setSentryUser.mock.calls).toEqual([[null], [{ id: 'local:dev', username: 'local' }], [{ id: 'u1' }], [null]])
})
