/*
 * Follows a sign-in over the app's routes, from asking for a code through its approval on the page
 * to signing out, and reads `/v1/auth/state` in between to see where it stands. The clock is moved
 * by `advance`, so no test waits for a code to lapse. The loop at the end makes a test for each
 * mode.
 */
import { expect, vi } from 'vitest'
import { testWith } from '../../../../tests/served-routes.ts'
import { advance } from '../base/clock.ts'

const test = testWith({ authMode: 'tallvine' })

test('a sign-in waits until its code is approved on the page', async ({ app }) => {
  expect(await app.read('/v1/auth/state')).toMatchObject({ mode: 'tallvine', status: 'signed_out' })
  expect(await (await app.ask('/dashboard')).text()).toContain('a folder of this computer')
  const { pending } = await app.read('/v1/auth/login', { method: 'POST' })
  const page = await (await app.ask(`/sign-in?code=${pending.userCode}`)).text()
  expect(page).toContain(`value="${pending.userCode}"`)
  expect(await (await app.ask('/sign-in?code="><script>')).text()).not.toContain('<script>')

  const approve = (code: string, account = 'acc_mira') =>
    app.ask('/sign-in', { method: 'POST', body: new URLSearchParams({ code, account }).toString() })
  expect((await approve('BBBB-BBBB')).status).toBe(404)
  // The code is right, but the account is looked up before anything changes, so the sign-in still
  // waits afterwards.
  expect((await approve(pending.userCode, 'acc_gone')).status).toBe(404)
  expect(await app.read('/v1/auth/state')).toMatchObject({ status: 'pending' })
  // Codes are trimmed and put in capitals before they are compared, so small letters do as well.
  expect((await approve(pending.userCode.toLowerCase())).status).toBe(200)
  expect(await app.read('/v1/auth/state')).toMatchObject({ status: 'signed_in', principal: { handle: 'mira' } })
  await app.ask('/v1/auth/logout', { method: 'POST' })
  expect(await app.read('/v1/auth/state')).toMatchObject({ status: 'signed_out' })
})

test('a code lapses, and passwords are refused with a sentence', async ({ app }) => {
  await app.read('/v1/auth/login', { method: 'POST' })
  // Exactly the time a code lasts: it has lapsed once the clock reaches its end, which shows when
  // the state is next read.
  advance(10 * 60_000)
  expect(await app.read('/v1/auth/state')).toMatchObject({ status: 'error', error: expect.stringContaining('expired') })
  const answer = await app.read('/v1/auth/login', { method: 'POST', json: { email: 'mira', password: 'x' } })
  expect(answer).toMatchObject({ status: 'error', error: expect.stringContaining('no passwords') })
})

// Windows ask again whenever they are told of a change: one told for each question would never end.
for (const authMode of ['local', 'tallvine'] as const) {
  testWith({ authMode })(`asking for the cloud changes nothing in ${authMode} mode`, async ({ app }) => {
    // Asked once before the spy is set, so that only what a repeated question emits is counted.
    await app.read('/cloud/status')
    const emit = vi.spyOn(app.core.events, 'emit')
    await app.read('/cloud/status')
    expect(emit).not.toHaveBeenCalled()
  })
}
