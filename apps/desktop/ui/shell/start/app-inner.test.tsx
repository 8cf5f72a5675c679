/*
 * Renders the start of the application in a browser against a core service that is only a table of
 * answers, and walks through what can stand before the workspace: the privacy choice, the sign-in
 * and a failed connection. The tests that render alter the table first, and some alter it again
 * later, because it is read anew at every request. Some also set the auth, UI or saved-hosts store
 * directly, in place of an event from outside. Those stores belong to their modules and outlive a
 * single render. The last test needs no page and checks the keyboard shortcut by itself.
 */
import type { AuthState } from '@orvenix/model/sign-in'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { fillScreens } from '../../../../../tests/page-screens.tsx'
import type { AppHost } from '../../../bridge/contract/app-host.ts'
import { nullHost } from '../../../bridge/contract/app-host.ts'
import { useAuthStore } from '../../../data/connection/auth-store.ts'
import { useSavedHosts } from '../browser/use-saved-hosts.ts'
import { AppInner } from './app-inner.tsx'
import { isRevealDevOptionsShortcut } from './login-screen.tsx'
import { useUiStore } from '../../state/ui-store.ts'

fillScreens()
beforeEach(() => {
  // With `true` the state is replaced and not merged, so a profile window opened by one test is
  // closed again for the next.
  useUiStore.setState(useUiStore.getInitialState(), true)
})

const SIGNED_OUT: AuthState = { mode: 'tallvine', status: 'signed_out' }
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

/** A core service of a new installation; a test changes what it answers. */
function newInstallation(host?: Partial<AppHost>) {
  // The keys are method and path. With these answers the privacy gate is shut, because the screen
  // is due and the choice isn't complete, and the sign-in gate is shut behind it.
  const answers: Record<string, unknown> = {
    'GET /v1/auth/state': SIGNED_OUT,
    'GET /settings': { usageArchiveChoiceComplete: false },
    'GET /privacy': { firstInstallScreen: true },
    'GET /projects': [{ id: 'amp', name: 'Headphone amp' }],
  }
  const core = coreThat(
    (request, body) => {
      // Looked up at the time of the request, so a later assignment to the table counts from the
      // next request on. A function gets the request's body and may change the table itself. A
      // request without an entry is answered with an empty list.
      const answer = answers[request]
      return typeof answer === 'function' ? answer(body) : (answer ?? [])
    },
    { ...nullHost, ...host },
  )
  // The same object that the lookup above reads. Tests must change it in place; a copy would have
  // no effect.
  return { ...core, answers }
}

/**
 * A response's body can be read only once, so an answer that may be asked for repeatedly is given
 * as a function that makes a new refusal each time.
 */
const refusal = (message: string) => new Response(message, { status: 500 })
const workspace = () => page.getByTestId('canvas-workspace')

test('a new user makes the privacy choice, signs in with a code, and is in the workspace from then on', async () => {
  const openExternal = vi.fn<(url: string) => Promise<void>>(async () => {})
  const { answers, options } = newInstallation({ openExternal })
  const saved = vi.fn<(patch: unknown) => unknown>()
  // The first save fails and every later one succeeds. `GET /settings` goes on saying that the
  // choice is incomplete, so the way to the sign-in has to open through the answer to the PATCH.
  saved.mockReturnValueOnce(refusal('disk full')).mockReturnValue({ usageArchiveChoiceComplete: true })
  // The assignment is also the function's result: the login is answered with the pending state,
  // and whoever asks for the auth state afterwards hears the same.
  const login = () => (answers['GET /v1/auth/state'] = PENDING)
  Object.assign(answers, { 'PATCH /settings': saved, 'POST /v1/auth/login': login })
  await render(<AppInner />, options)

  await expect.element(page.getByRole('button', { name: 'Continue' })).toBeVisible()
  expect(await seriousProblems()).toEqual([])
  await page.getByLabelText('Share usage data to help improve Tallvine').click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Could not save your choice. Try again.')
  await page.getByRole('button', { name: 'Continue' }).click()
  // The box was ticked once, before the failed save. That `true` arrives here shows that the tick
  // outlives the failure.
  expect(saved).toHaveBeenLastCalledWith({ usageArchiveConsent: true, usageArchiveChoiceComplete: true })

  await page.getByRole('button', { name: 'Sign in with Tallvine' }).click()
  await expect.element(page.getByText('VINE-4711')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Open browser' })).toHaveFocus()
  expect(await seriousProblems()).toEqual([])
  // One call so far, made by the sign-in itself: the button that opens the browser has only been
  // focused. The address is the complete one, with the code in it.
  expect(openExternal.mock.calls).toEqual([['https://tallvine.example/device?code=VINE-4711']])
  openExternal.mockRejectedValueOnce(new Error('No browser was found.'))
  await page.getByRole('button', { name: 'Open browser' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('No browser was found.')
  // Stands in for the core service telling that the code was accepted. The gate reads this store,
  // so no request is needed.
  useAuthStore.getState().setState({ mode: 'tallvine', status: 'signed_in' })
  await expect.element(workspace()).toBeVisible()

  // From signed in to signed out in the same mode: the workspace stays, and the profile window
  // opens over it to ask for a new sign-in.
  useAuthStore.getState().setState(SIGNED_OUT)
  await expect.poll(() => useUiStore.getState().profileOpen).toBe(true)
  await expect.element(workspace()).toBeVisible()
})

test('who has left local mode to sign in has not to ask for it again', async () => {
  const { answers, options, requests } = newInstallation({ openExternal: () => {} })
  const login = () => (answers['GET /v1/auth/state'] = PENDING)
  Object.assign(answers, { 'GET /privacy': { firstInstallScreen: false }, 'POST /v1/auth/login': login })
  useAuthStore.getState().setSignsInNext(true) // the core service has started anew since
  await render(<AppInner />, options)
  await expect.element(page.getByText('VINE-4711')).toBeVisible()
  // No button was pressed, so the one login comes from the flag set before rendering. A second
  // would mean that the flag was acted on twice.
  expect(requests.filter((request) => request === 'POST /v1/auth/login')).toHaveLength(1)
})

test('who has left local mode to sign in and gives it up is back in local mode', async () => {
  const setLocalAuth = vi.fn<(enabled: boolean) => Promise<void>>(() => Promise.resolve())
  const { answers, options, requests } = newInstallation({ setLocalAuth })
  Object.assign(answers, { 'GET /v1/auth/state': PENDING, 'GET /privacy': { firstInstallScreen: false } })
  // Set before rendering, together with a sign-in that is pending already, so the page opens where
  // it can be cancelled.
  useAuthStore.getState().setLeftLocalMode(true)
  await render(<AppInner />, options)
  await page.getByRole('button', { name: 'Cancel sign-in' }).click()
  await expect.poll(() => setLocalAuth.mock.calls).toEqual([[true]])
  expect(requests).toContain('POST /v1/auth/logout')

  // The auth state is still answered as pending, so the button is there again. Cancelling a second
  // time logs out once more, but local mode isn't switched on again: the return to it happens
  // once.
  await page.getByRole('button', { name: 'Cancel sign-in' }).click()
  await expect.poll(() => requests.filter((request) => request === 'POST /v1/auth/logout')).toHaveLength(2)
  expect(setLocalAuth).toHaveBeenCalledOnce()
})

test('a browser that is let in by several computers can leave one where nobody is signed in', async () => {
  const { answers, options } = newInstallation()
  answers['GET /privacy'] = { firstInstallScreen: false }
  // `beforeEach` resets only the UI store, so this test keeps the old state of the saved hosts and
  // merges it back at the end, which also resets the flag of the dialog.
  const before = useSavedHosts.getState()
  useSavedHosts.setState({ saved: { v: 1, active: 'http://192.168.1.5:47820', hosts: [] } })
  await render(<AppInner />, options)
  await page.getByRole('button', { name: 'Computers' }).click()
  expect(useSavedHosts.getState().computersDialogOpen).toBe(true)
  useSavedHosts.setState(before)
})

describe('the privacy choice', () => {
  // Already signed in, so the privacy choice is the only gate that can keep the workspace away.
  const signedIn = { 'GET /v1/auth/state': { mode: 'local', status: 'signed_in' } }
  const complete = { 'GET /settings': { usageArchiveChoiceComplete: true } }
  // The last value tells whether the question is expected. A refused `GET /privacy` counts as due:
  // with an incomplete choice the question appears, with a complete one the workspace does.
  test.each<[string, Record<string, unknown>, boolean]>([
    ['is asked for when nobody knows whether it is due', { 'GET /privacy': () => refusal('') }, true],
    ['is made once', { 'GET /privacy': () => refusal(''), ...complete }, false],
    ['is due only where the core service says so', { 'GET /privacy': { firstInstallScreen: false } }, false],
  ])('%s', async (_case, changes, asked) => {
    const { answers, options } = newInstallation()
    // `changes` comes last, so a row's answers win over those of the new installation.
    Object.assign(answers, signedIn, changes)
    await render(<AppInner />, options)
    await expect
      .element(asked ? page.getByRole('heading', { name: 'Help improve Tallvine' }) : workspace())
      .toBeVisible()
  })
})

test('without an answer from the core service it says why, and tries again on demand', async () => {
  const { answers, options } = newInstallation()
  const settings = answers['GET /settings']
  // The promise below runs its function at once, so `refuse` is the real one before anything calls
  // it. Until then the settings request hangs, which holds the page in its waiting state long
  // enough to be seen.
  let refuse = () => {}
  const refused = new Promise<void>((resolve) => (refuse = resolve))
  answers['GET /settings'] = () => refused.then(() => refusal('the disk is full'))
  await render(<AppInner />, options)
  await expect.element(page.getByText('Connecting to core...')).toBeInTheDocument()
  refuse()
  // The `.+` demands some text after the fixed sentence, so an alert without a reason would fail.
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^Could not reach the core daemon\..+/)
  answers['GET /settings'] = settings
  await page.getByRole('button', { name: 'Retry' }).click()
  await expect.element(page.getByRole('heading', { name: 'Help improve Tallvine' })).toBeVisible()
})

test('a password signs in where the options for developers were brought up', async () => {
  const { answers, options } = newInstallation()
  const login = vi.fn<(body: unknown) => unknown>(() => ({ ...SIGNED_OUT, status: 'error', error: 'Wrong password.' }))
  Object.assign(answers, { 'GET /privacy': { firstInstallScreen: false }, 'POST /v1/auth/login': login })
  await render(<AppInner />, options)
  await expect.element(page.getByRole('button', { name: 'Sign in with Tallvine' })).toBeVisible()
  await userEvent.keyboard('{Control>}l{/Control}')
  // The spaces matter: an email of blanks only keeps the button disabled, and ' ada ' is sent as
  // 'ada', while the password goes out as ' pass ', untouched.
  await page.getByPlaceholder('password').fill(' pass ')
  await page.getByPlaceholder('email or handle').fill('  ')
  const submit = page.getByRole('button', { name: 'Sign in with password' })
  await expect.element(submit).toBeDisabled()
  expect(await seriousProblems()).toEqual([])
  await page.getByPlaceholder('email or handle').fill(' ada ')
  await submit.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Wrong password.')
  expect(login).toHaveBeenCalledWith({ email: 'ada', password: ' pass ' })
})

// One modifier counts on each platform, ctrl on linux and meta on darwin. The rows with alt or
// shift added show that a further key spoils the shortcut.
test.each<[keys: string, platform: string, reveals: boolean]>([
  ['ctrl', 'linux', true],
  ['ctrl alt', 'linux', false],
  ['meta', 'linux', false],
  ['meta', 'darwin', true],
  ['meta shift', 'darwin', false],
  ['ctrl', 'darwin', false],
])('%s + L on %s reveals the options for developers: %s', (keys, platform, reveals) => {
  const event = new KeyboardEvent('keydown', {
    key: 'L',
    ctrlKey: keys.includes('ctrl'),
    altKey: keys.includes('alt'),
    metaKey: keys.includes('meta'),
    shiftKey: keys.includes('shift'),
  })
  expect(isRevealDevOptionsShortcut(event, platform)).toBe(reveals)
})
