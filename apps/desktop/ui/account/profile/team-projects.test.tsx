/*
 * Takes the dialog for shared projects through its two main paths in a real browser page:
 * importing a board, and being sent to the account window. The core service is a table of answers
 * that sharedWithMe hands back, so a test can replace one midway. The results are read from the UI
 * store, since the account window isn't rendered here.
 */
import type { AuthState } from '@orvenix/model/sign-in'
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { useAuthStore } from '../../../data/connection/auth-store.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { TeamProjectsDialog } from './team-projects-dialog.tsx'

const LAMP = '11111111-1111-4111-8111-111111111111'
const CLOCK = '22222222-2222-4222-8222-222222222222'
const SIGNED_IN: AuthState = { mode: 'tallvine', status: 'signed_in', principal: { subject: 'mira' } }
const shared = { role: 'contributor', publishedAt: '2027-01-01T12:00:00Z' }
/**
 * The code in this body, not the status of the response, is what the dialog compares to tell an
 * expired session.
 */
const EXPIRED = { error: { code: 'cloud_signed_out', message: 'Sign in first.' } }

/** The dialog for an account with two shared projects; a test changes what the core service answers. */
async function sharedWithMe(initialProjectId?: string) {
  const board = { publishedAt: shared.publishedAt, publishedBy: 'Jonas' }
  // Keyed by method and path, and looked up at each request, so a later change takes effect from
  // the next one. Whatever isn't listed is answered with an empty list.
  const answers: Record<string, unknown> = {
    'GET /cloud/team-projects': {
      projects: [
        { id: LAMP, name: 'Lamp', ...shared },
        { id: CLOCK, name: 'Clock', ...shared },
      ],
    },
    [`GET /cloud/team-projects/${LAMP}/boards`]: {
      role: 'contributor',
      boards: [
        { id: 'led', name: 'LED ring', revision: CLOCK, ...board },
        { id: 'base', name: 'Base', revision: null, publishedAt: null, publishedBy: null },
      ],
    },
    [`POST /cloud/team-projects/${LAMP}/boards/led/import`]: { id: 'copy', name: 'LED ring' },
  }
  const onClose = vi.fn<() => void>()
  const { options } = coreThat((request) => answers[request] ?? [])
  await render(<TeamProjectsDialog onClose={onClose} initialProjectId={initialProjectId} />, options)
  return { answers, onClose }
}

const button = (name: string) => page.getByRole('button', { name, exact: true })

beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

test('a shared board opens as a project, after a question while another one is open', async () => {
  const { onClose } = await sharedWithMe()
  await expect.element(page.getByText(/^Sign in to your Tallvine account/)).toBeVisible()
  // Signing in after the render also changes the key of the inner component, which mounts anew
  // with the account.
  useAuthStore.getState().setState(SIGNED_IN)
  const open = page.getByRole('button', { name: 'Open editable copy' })
  // The second board, "Base", has no revision and so nothing to open.
  await expect.element(open.nth(1)).toBeDisabled()
  expect(await seriousProblems()).toEqual([])

  // With another project open, the copy isn't opened straight away but only after the question.
  // "Keep working" has to leave the active project as it was.
  useUiStore.getState().setActiveProject('mine')
  await open.first().click()
  await button('Keep working').click()
  expect(useUiStore.getState().activeProjectId).toBe('mine')
  await open.first().click()
  await button('Open downloaded copy').click()
  expect(useUiStore.getState()).toMatchObject({ activeProjectId: 'copy', boardOpen: true })
  expect(onClose).toHaveBeenCalledOnce()
})

test('an invitation to another account leads to that one, and so does a session that has ended', async () => {
  // This id isn't among the answers, so the project counts as unavailable and no other one is
  // chosen in its place.
  const { answers } = await sharedWithMe('33333333-3333-4333-8333-333333333333')
  useAuthStore.getState().setState(SIGNED_IN)
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^This project is unavailable for editing/)
  await expect.element(page.getByText('Select an available project to see its boards.')).toBeVisible()
  await button('Switch account').click()
  expect(useUiStore.getState()).toMatchObject({ profileOpen: true, profileReason: 'invitation' })

  // Put in before the import is started, so that it fails with an ended session while the lists
  // that are already loaded stay on the page.
  answers[`POST /cloud/team-projects/${LAMP}/boards/led/import`] = Response.json(EXPIRED, { status: 401 })
  await page.getByLabelText('Shared project').selectOptions('Lamp')
  await page.getByRole('button', { name: 'Open editable copy' }).first().click()
  await button('Sign in again').click()
  expect(useUiStore.getState()).toMatchObject({ profileOpen: true, profileReason: 'expired' })
})
