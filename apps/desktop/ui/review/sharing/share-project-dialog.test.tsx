/*
 * Walks through sharing a project as its owner: creating the page, updating it, switching it off,
 * and what the dialog says when one of these fails. The fake core looks its answers up in a table
 * by method and path, and tests overwrite entries between clicks to play a server whose state
 * moves on. A change of state therefore takes two entries, the answer to the writing request and
 * that to the next reading. The sign-in state lives in a store of its own, which tests set
 * directly.
 */
import type { ProjectShareState } from '@orvenix/model/sharing'
import type { AuthState } from '@orvenix/model/sign-in'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { nullHost } from '../../../bridge/contract/app-host.ts'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { askOnlyOnOccasion, coreThat } from '../../../../../tests/answering-core.tsx'
import { useAuthStore } from '../../../data/connection/auth-store.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ShareProjectDialog } from './share-project-dialog.tsx'

/**
 * The dashboard address has a port, a path and a query, so the links expected below show that its
 * origin is kept with port 8080 and the rest is dropped.
 */
const SIGNED_IN: AuthState = {
  mode: 'tallvine',
  status: 'signed_in',
  principal: { subject: 'mira' },
  dashboardUrl: 'https://garden.example:8080/dashboard?tab=1',
}
/**
 * Only the revision varies, so two results have the same link but count as different publications.
 */
const published = (revision: string): ProjectShareState => ({
  visibility: 'unlisted',
  shareId: 'a-link-nobody-guesses',
  publishedAt: '2027-01-01T12:00:00Z',
  revision,
})
const LINK = 'https://garden.example:8080/share/a-link-nobody-guesses'
const BOARD = {
  id: 'lamp',
  name: 'Lamp',
  sourceAvailable: true,
  checks: { state: 'source-unchanged', findingCount: 2 },
  preview: null,
}
const SNAPSHOT = {
  schema: 'tallvine.project-share.v1',
  name: 'Garden lamp',
  capturedAt: '2027-01-01T12:00:00Z',
  boards: [BOARD],
}

/** The dialog of a project that is shared like this; a test changes what the core service answers. */
async function sharing(share: ProjectShareState, manifest = {}) {
  // The keys have to match method, path and query exactly. A request without an entry is answered
  // with undefined.
  const answers: Record<string, unknown> = {
    'GET /projects/p': { id: 'p', name: 'Garden lamp', files: [], manifest },
    'GET /projects/p/board-sources': { mode: 'single', sources: [{}] },
    'GET /projects/p/share': share,
    'DELETE /projects/p/share': { visibility: 'private' },
    'PUT /projects/p/share?visibility=unlisted': published('1'),
    'PUT /projects/p/share?updateOnly=true': published('2'),
    'POST /projects/p/share/preview': SNAPSHOT,
    'GET /projects/p/contributions': { projectId: 'c', role: 'owner', boards: [] },
  }
  const copyText = vi.fn<(text: string) => Promise<void>>().mockResolvedValue(undefined)
  const openExternal = vi.fn<(url: string) => Promise<void>>().mockResolvedValue(undefined)
  const onClose = vi.fn<() => void>()
  // The table is consulted at each request and not copied, which is why entries changed after
  // rendering still take effect.
  const core = coreThat((request) => answers[request], { ...nullHost, copyText, openExternal })
  await render(<ShareProjectDialog projectId="p" onClose={onClose} onDownload={() => {}} />, core.options)
  // Each test starts out signed in this way, even after one that left the store signed out.
  useAuthStore.getState().setState(SIGNED_IN)
  return { answers, copyText, openExternal, onClose, requests: core.requests }
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
const whoCanView = page.getByLabelText('Who can view')

beforeEach(askOnlyOnOccasion)
beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

test('a project gets a page, the page is brought up to date, and goes again', async () => {
  const { answers, copyText, openExternal, requests } = await sharing({ visibility: 'private' })
  await expect.element(whoCanView).toHaveValue('private')
  await expect.element(button('Manage files')).toBeDisabled()
  expect(await seriousProblems()).toEqual([])

  await whoCanView.selectOptions('Anyone with the link')
  // Changed before the click, so that a reading after the PUT already finds the project shared.
  // With the old entry it would be told that it is still private.
  answers['GET /projects/p/share'] = published('1')
  await button('Create link').click()
  await expect.element(page.getByLabelText('Shared project link')).toHaveValue(LINK)
  await expect.element(page.getByText('Shared page updated. Anyone with the link can view it.')).toBeVisible()
  await button('Copy link').click()
  await expect.element(button('Copied!')).toBeVisible()
  expect(copyText).toHaveBeenCalledWith(LINK)
  await button('Manage people online').click()
  expect(openExternal).toHaveBeenCalledWith('https://garden.example:8080/projects?shareLink=a-link-nobody-guesses')
  // Fails once, and the message of the error is expected word for word in the dialog.
  openExternal.mockRejectedValueOnce(new Error('No program could open it.'))
  await button('Open shared page').click()
  await expect.element(page.getByText('No program could open it.')).toBeVisible()

  answers['GET /projects/p/share'] = published('2')
  await button('Update shared page').click()
  await expect.element(button('Copy link')).toBeVisible()

  // Choosing a value hides the link at once, but nothing is sent before the changes are saved.
  await whoCanView.selectOptions('Not shared')
  await expect.element(page.getByLabelText('Shared project link')).not.toBeInTheDocument()
  answers['GET /projects/p/share'] = { visibility: 'private' }
  await button('Save changes').click()
  await expect.element(page.getByText('Project sharing is off.')).toBeVisible()
  // The full list in order: one write for each confirmed step, and none for merely choosing
  // another value.
  expect(requests.filter((request) => /^(PUT|DELETE)/.test(request))).toEqual([
    'PUT /projects/p/share?visibility=unlisted',
    'PUT /projects/p/share?updateOnly=true',
    'DELETE /projects/p/share',
  ])
})

test('what fails says what helps: another try to copy, signing in, asking again', async () => {
  const { answers, copyText } = await sharing(published('1'))
  // Rejects the first call only; the second attempt uses the default, which resolves.
  copyText.mockRejectedValueOnce(new Error('no clipboard'))
  await button('Copy link').click()
  await button('Try copying again').click()
  await expect.element(button('Copied!')).toBeVisible()

  const signedOut = Response.json({ error: 'Sign in first.', code: 'cloud_signed_out' }, { status: 401 })
  // Only the update is refused. Reading the share still works, so the failure comes from the
  // action and not from opening the dialog.
  answers['PUT /projects/p/share?updateOnly=true'] = signedOut
  await button('Update shared page').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^Sign in to share this project/)
  await button('Profile & account').click()
  // The account page is opened with the reason expired, since the refusal came although the store
  // still says signed in.
  expect(useUiStore.getState()).toMatchObject({ profileOpen: true, profileReason: 'expired' })

  // Both entries move to revision 2 before Retry, and the success text is expected without another
  // click on the update button.
  answers['PUT /projects/p/share?updateOnly=true'] = published('2')
  answers['GET /projects/p/share'] = published('2')
  await button('Retry').click()
  await expect.element(page.getByText('Shared page updated. Anyone with the link can view it.')).toBeVisible()
})

test('the owner is asked before his board takes the place of another’s, and told whom the link leads nowhere', async () => {
  const { answers, requests } = await sharing(published('1'))
  // The loopback host is what makes the dialog say that the link opens on this computer only.
  const local = { ...SIGNED_IN, dashboardUrl: 'http://127.0.0.1:8080/dashboard' }
  useAuthStore.getState().setState(local)
  await expect.element(page.getByText(/^This link opens on this computer only/)).toBeVisible()
  const message = 'The page shows “Lamp” as Jonas has published it.'
  // Here the error is an object with a code and a message, while other refusals in these tests
  // carry plain text.
  const refusal = { error: { code: 'shows_others', message } }
  answers['PUT /projects/p/share?updateOnly=true'] = Response.json(refusal, { status: 409 })
  // The plain update stays refused, and only the request with replacesNewer succeeds. The update
  // can thus work only after the user has agreed to replace the other version.
  answers['PUT /projects/p/share?updateOnly=true&replacesNewer=true'] = published('2')
  await button('Update shared page').click()
  await expect.element(page.getByText(message)).toBeVisible()
  answers['GET /projects/p/share'] = published('2')
  await button('Show my version').click()
  await expect.element(page.getByText('Shared page updated. It opens on this computer only.')).toBeVisible()
  await expect.element(page.getByText(message)).not.toBeInTheDocument()
  expect(requests).toContain('PUT /projects/p/share?updateOnly=true&replacesNewer=true')

  // Switching sharing off meets the same refusal and needs its own consent, given with a button
  // that names the deletion.
  answers['DELETE /projects/p/share'] = Response.json(refusal, { status: 409 })
  answers['DELETE /projects/p/share?replacesNewer=true'] = { visibility: 'private' }
  await whoCanView.selectOptions('Not shared')
  await button('Save changes').click()
  await expect.element(page.getByText(message)).toBeVisible()
  answers['GET /projects/p/share'] = { visibility: 'private' }
  await button('Delete and stop sharing').click()
  await expect.element(page.getByText('Project sharing is off.')).toBeVisible()
})

test('while nobody is signed in, the core service is not asked in vain', async () => {
  const { requests } = await sharing({ visibility: 'private' })
  await expect.element(whoCanView).toHaveValue('private')
  useAuthStore.getState().setState({ mode: 'tallvine', status: 'signed_out' })
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^Sign in to share this project/)
  await expect.element(whoCanView).not.toBeInTheDocument() // it would be a dead field
  // Marks where the list stands, so that only requests sent after this point are examined.
  const before = requests.length
  await button('Retry').click()
  // Waits until Retry can be used again; checking the requests straight after the click could be
  // too early to notice one.
  await expect.element(button('Retry')).toBeEnabled()
  expect(requests.slice(before)).not.toContain('GET /projects/p/share')

  // Signing in is enough to bring the field back, without another click on Retry.
  useAuthStore.getState().setState(SIGNED_IN)
  await expect.element(whoCanView).toHaveValue('private')
})

test('nobody is told who can see the project while that is not known', async () => {
  const { answers } = await sharing({ visibility: 'private' })
  await expect.element(whoCanView).toHaveValue('private')
  answers['GET /projects/p/share'] = Response.json({ error: 'The repository is out of reach.' }, { status: 503 })
  // Writing and reading fail alike, so after the attempt there is no answer left that tells
  // whether the project is shared.
  answers['PUT /projects/p/share?visibility=unlisted'] = answers['GET /projects/p/share']
  await whoCanView.selectOptions('Anyone with the link')
  await button('Create link').click()
  // Neither the old value nor the chosen one may be shown, as both would claim something that the
  // failed reading cannot confirm.
  await expect.element(whoCanView).toHaveValue('unknown')
  await expect.element(button('Create link')).not.toBeInTheDocument()
  // One successful reading ends the unknown state and offers the link again; the PUT entry still
  // fails and is not needed for that.
  answers['GET /projects/p/share'] = { visibility: 'private' }
  await button('Retry').click()
  await expect.element(button('Create link')).toBeVisible()
})

test('shows what a page would hold before there is one, and closes it alone', async () => {
  const { onClose } = await sharing({ visibility: 'private' })
  await page.getByText('More options').click()
  await button('Preview shared page').click()
  const preview = page.getByRole('dialog', { name: 'Shared page preview' })
  // The number comes from findingCount in the snapshot, which is 2 for its single board.
  await expect.element(preview.getByText('Saved PCB checks · 2 PCB findings')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(preview).not.toBeInTheDocument()
  // Escape has to close the topmost dialog only; the sharing dialog below stays open.
  expect(onClose).not.toHaveBeenCalled()
})

test('the design files lead back to where they were opened', async () => {
  // Starts with a shared project because the button for managing files is disabled while the
  // project is private.
  await sharing(published('1'))
  await button('Manage files').click()
  await expect.element(page.getByRole('dialog', { name: 'Board design files' })).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Manage files')).toHaveFocus()
})

test('a downloaded copy of a shared board has its design files to publish instead', async () => {
  // The manifest names project c as the source, and the design files are expected without a click
  // even though the copy itself is private.
  await sharing({ visibility: 'private' }, { contributionSource: { projectId: 'c' } })
  await expect.element(page.getByRole('dialog', { name: 'Board design files' })).toBeVisible()
})
