/*
 * Runs the account window and the footer in a real browser page against a core service that
 * answers from a function, and checks what the user sees together with what was requested. Most of
 * the cases go through signedInAs, where a mutable cloud.state plays the account: POST requests
 * change it, and a test changes it by hand to play an approval in the browser. The UI, auth and
 * runs stores are shared by the whole module, so beforeEach has to reset them before each test.
 * The phone test builds its own CoreClient instead.
 */
import type { AuthState } from '@orvenix/model/sign-in'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { fillScreens } from '../../../../../tests/page-screens.tsx'
import { type AppHost, nullHost } from '../../../bridge/contract/app-host.ts'
import { useAuthStore } from '../../../data/connection/auth-store.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useRunsStore } from '../../../data/connection/runs-store.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ProfileAccountDialog } from './profile-account-dialog.tsx'
import { UserFooter } from './user-footer.tsx'

fillScreens()

/**
 * The one name fills the subject, the display name and the part of the email before the @, so a
 * test can tell from the address on the page which account shows.
 */
const account = (displayName: string): AuthState => ({
  mode: 'tallvine',
  status: 'signed_in',
  principal: { subject: displayName, displayName, email: `${displayName}@example.com` },
})
const SIGNED_OUT: AuthState = { mode: 'tallvine', status: 'signed_out' }
/**
 * The complete address carries the user code and the plain one doesn't, so an assertion on the
 * opened address shows which of the two was used.
 */
const PENDING: AuthState = {
  mode: 'tallvine',
  status: 'pending',
  pending: {
    userCode: 'VINE-4711',
    verificationUri: 'https://tallvine.example/device',
    verificationUriComplete: 'https://tallvine.example/device?code=VINE-4711',
    expiresAt: '2027-01-01T12:00:00Z',
  },
}

/** A core service with this sign-in, and the account window and the footer on it. */
async function signedInAs(state: AuthState, host?: Partial<AppHost>, afterLogin = PENDING) {
  // An object and not a plain variable, as the test gets it back and assigns cloud.state later,
  // while the answering function goes on reading it.
  const cloud = { state }
  const openExternal = vi.fn<(url: string) => void>()
  const { options, requests } = coreThat(
    (request) => {
      // The state changes before the last line of this function returns it, so the logout or login
      // request is itself answered with the new state.
      if (request === 'POST /v1/auth/logout') cloud.state = SIGNED_OUT
      if (request === 'POST /v1/auth/login') cloud.state = afterLogin
      if (request === 'GET /doctor') return { agents: [{ id: 'grok', displayName: 'Grok' }] }
      if (request.startsWith('GET /threads')) return [{ id: 't', title: 'A lamp' }]
      return request.includes('/v1/auth/') ? cloud.state : []
    },
    { ...nullHost, openExternal, ...host },
  )
  await render(
    <>
      <ProfileAccountDialog />
      <UserFooter />
    </>,
    options,
  )
  // beforeEach left the state null. The step from null to a session isn't a new sign-in to
  // useAccountActions, which skips changes without a state before them.
  useAuthStore.getState().setState(state)
  return { cloud, openExternal, requests }
}

/**
 * Without exact, a name also matches as a part of a longer one.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })

// With true as second argument, setState replaces a whole store, while the auth store merges, so
// there just these two fields go back.
beforeEach(() => {
  useUiStore.setState(useUiStore.getInitialState(), true)
  useAuthStore.setState({ state: null, localAllowed: false })
  useRunsStore.setState(useRunsStore.getInitialState(), true)
})

test('the wrong account is switched with a code that is approved in the browser', async () => {
  const { cloud, openExternal, requests } = await signedInAs(account('mira'))
  useUiStore.getState().setProfileOpen(true)
  await button('Switch account').click()
  await expect.element(page.getByText('VINE-4711')).toBeVisible()
  await expect.element(page.getByText(/^Choose the other account/)).toBeVisible()
  expect(await seriousProblems()).toEqual([])
  // The test clicks no "Open browser", so starting the sign-in has to open the address, and just
  // once.
  expect(openExternal.mock.calls).toEqual([['https://tallvine.example/device?code=VINE-4711']])
  // Only the POST requests are compared, since their order matters: switchAccount waits for the
  // logout before it starts the login.
  expect(requests.filter((request) => request.startsWith('POST'))).toEqual([
    'POST /v1/auth/logout',
    'POST /v1/auth/login',
  ])
  // Nothing pushes this to the page. The new address can show only after the page asks the core
  // service again.
  cloud.state = account('jonas')
  await expect.element(page.getByText('jonas@example.com')).toBeVisible()
  await expect.element(page.getByText(/^Choose the other account/)).not.toBeInTheDocument()
})

test('a session that was turned away is replaced, and then nothing speaks of it any more', async () => {
  const { cloud } = await signedInAs(account('mira'))
  useUiStore.getState().setProfileOpen(true, 'expired')
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^Your Tallvine session was rejected or expired/)
  await button('Sign in again').click()
  await expect.element(page.getByText('VINE-4711')).toBeVisible()
  await expect.element(button('Open browser')).toHaveFocus()
  // The same account comes back on purpose: what settles the matter is the step from no session to
  // a session, not another name. The window is then opened again without the reason 'expired', and
  // the alert goes.
  cloud.state = account('mira')
  await expect.element(button('Switch account')).toBeVisible()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('on a phone, signing out says that it locks the user out until he is at the computer', async () => {
  // Each call makes a new Response, because a body can be read only once.
  const fetch = () => Promise.resolve(Response.json(account('mira')))
  const client = new CoreClient({ baseUrl: 'http://192.168.1.5:47820', token: 't', fetch })
  await render(
    <CoreProvider client={client} subscribe={() => ({ close() {} })}>
      <ProfileAccountDialog />
    </CoreProvider>,
  )
  useUiStore.getState().setProfileOpen(true)
  await expect.element(page.getByText(/can only sign in again at the computer itself/)).toBeVisible()
})

test('in local mode, signing in says which agent it stops, and restarts the core service without it', async () => {
  // The first attempt has to fail, so that the way back from a half-done change is tested before
  // the way that works.
  const setLocalAuth = vi.fn<(enabled: boolean) => Promise<void>>(() => Promise.reject(new Error('No such program.')))
  useAuthStore.setState({ localAllowed: true })
  const { requests } = await signedInAs({ mode: 'local', status: 'signed_in' }, { setLocalAuth })
  // The ids match the answers in signedInAs: agent 'grok' is found as "Grok" and thread 't' as "A
  // lamp", which gives the text expected below.
  useRunsStore.getState().startRun({ runId: 'r', threadId: 't', agentId: 'grok', startedAt: 0 })
  useUiStore.getState().setProfileOpen(true)
  await expect.element(page.getByText(/stops Grok in “A lamp”/).first()).toBeVisible()
  await button('Sign in with Tallvine').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('No such program.')
  expect(setLocalAuth.mock.calls).toEqual([[false]])
  expect(requests).not.toContain('POST /v1/auth/login')
  // leaveLocalMode sets this flag before it calls the host, and has to take it back when the call
  // is rejected.
  expect(useAuthStore.getState().signsInNext).toBe(false)
  await expect.element(page.getByText('Development options · Local mode')).toBeVisible()

  setLocalAuth.mockResolvedValue()
  await button('Sign in with Tallvine').click()
  await expect.poll(() => useUiStore.getState().profileOpen).toBe(false) // the login screen goes on, and isn't hidden
})

test('where there are only local projects, the reason why nobody can sign in stays', async () => {
  const local: AuthState = { mode: 'local', status: 'signed_in' }
  // The login is answered with local mode and an error, which signIn turns into a thrown Error, so
  // that the reason is kept in the state of the hook.
  await signedInAs(local, {}, { ...local, error: 'There are no accounts.' })
  useUiStore.getState().setProfileOpen(true)
  await button('Sign in with Tallvine').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('There are no accounts.')
  // Plays the next look at the state, which comes without the error. The alert has to outlast it.
  useAuthStore.getState().setState(local)
  await expect.element(button('Sign in with Tallvine')).toBeEnabled()
  await expect.element(page.getByRole('alert')).toHaveTextContent('There are no accounts.')
})

test('the menu at the foot of the chats leads to the account and the settings', async () => {
  await signedInAs(account('mira'))
  const opener = page.getByTestId('user-menu-button')
  await opener.click()
  await expect.element(page.getByRole('menuitem', { name: 'Account' })).toHaveFocus()
  expect(await seriousProblems()).toEqual([])
  await userEvent.keyboard('{Escape}')
  await expect.element(opener).toHaveFocus()
  await opener.click()
  await page.getByRole('menuitem', { name: 'Account' }).click()
  await expect.element(page.getByRole('dialog', { name: 'Profile & account' })).toBeVisible()
  // Once signed out, the status is no longer 'signed_in', and UserFooter renders nothing.
  await button('Sign out').click()
  await expect.element(page.getByTestId('user-footer')).not.toBeInTheDocument()
})
