/*
 * Renders CloseProjectDialog in a browser against a core with canned answers, and drives it
 * through the UI store as well as by clicks and keys. The tests cover the summary of what is kept,
 * a project the core no longer finds, a removal that follows the closing, and unfinished edits
 * that prevent it. Each starts from a fresh UI store with the project amp active.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../tests/answering-core.tsx'
import { useRunsStore } from '../../data/connection/runs-store.ts'
import './install-screens.ts'
import { CloseProjectDialog } from './close-project-dialog.tsx'
import { useUiStore } from '../state/ui-store.ts'

/**
 * Keyed by method and path. Amp has two chats and one running job, which the expected counts below
 * build on.
 */
const answers: Record<string, unknown> = {
  'GET /projects/amp': { id: 'amp', name: 'Headphone amp', manifest: {} },
  'GET /threads?projectId=amp': [{ id: 't1' }, { id: 't2' }],
  'GET /jobs?projectId=amp': [{ id: 'j', projectId: 'amp', status: 'running' }],
}

beforeEach(() => {
  // With true the state is replaced instead of merged, so nothing set by an earlier test remains.
  useUiStore.setState(useUiStore.getInitialState(), true)
  useUiStore.getState().setActiveProject('amp')
})

test('tells what stays behind, and closes the project on demand', async () => {
  const store = useUiStore.getState()
  // Of these three, one counts as unsent: t1 holds only blanks, t3 isn't among amp's chats, and t2
  // has an attachment, which is enough without text.
  store.setDraft('t1', '   ')
  store.setDraft('t3', 'In another project')
  store.addAttachment('t2', { path: 'a.png', mime: 'image/png', label: 'a.png' })
  // The key must equal what notesDraftKey makes of this core's base URL and amp. Content that
  // differs from base makes the draft unsaved.
  store.setNotesDraft('["this","amp"]', { base: '', content: 'Ask for 2 oz copper.' })
  // An agent at work in t1 and the running job j make the 2 running tasks expected below.
  useRunsStore.getState().startRun({ runId: 'r', threadId: 't1', agentId: 'claude', startedAt: 0 })
  await render(<CloseProjectDialog />, coreThat((request) => answers[request]).options)

  // With amp open, choosing another project doesn't switch at once but asks to close amp first.
  // After Escape amp is therefore still active.
  store.setActiveProject('radio')
  const dialog = page.getByRole('dialog', { name: 'Close project?' })
  await expect.element(dialog).toHaveTextContent('Close Headphone amp and return to Home.')
  await expect
    .element(dialog)
    .toHaveTextContent('1 unsent conversation draft is kept. Your unsaved Notes draft is kept')
  await expect.element(dialog).toHaveTextContent('2 running tasks continue on the connected core.')
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()
  expect(useUiStore.getState().activeProjectId).toBe('amp')

  store.requestProjectClose(true)
  await page.getByRole('button', { name: 'Close project' }).click()
  await expect.element(dialog).not.toBeInTheDocument()
  expect(useUiStore.getState().activeProjectId).toBeNull()
  // The runs store isn't reset before each test, so this run would otherwise be counted in the
  // next ones.
  useRunsStore.getState().endRun('r')
})

test('of a project that has gone meanwhile, nothing is said to stay with it', async () => {
  // A function, because the body of a Response can be read only once and the request may be
  // repeated.
  const gone = () => new Response('{"error":"project_not_found"}', { status: 404 })
  const core = coreThat((request) => (request === 'GET /projects/amp' ? gone() : answers[request]))
  await render(<CloseProjectDialog />, core.options)
  useUiStore.getState().requestProjectClose(true)
  const dialog = page.getByRole('dialog', { name: 'Close project?' })
  await expect.element(dialog).toHaveTextContent('This project isn’t there any more. Its conversations are kept.')
  await expect.element(dialog).not.toHaveTextContent(/stay with|Reopen/)
})

test('a project that is to be removed is asked about again once it is closed', async () => {
  await render(<CloseProjectDialog />, coreThat((request) => answers[request]).options)
  const removal = { id: 'amp', name: 'Headphone amp', action: 'delete' } as const
  const ask = () => useUiStore.getState().requestProjectClose(true, removal)
  ask()
  // Declining must also forget the removal; otherwise closing the project in the next step would
  // bring up the delete dialog.
  await page.getByRole('button', { name: 'Keep working' }).click()
  useUiStore.getState().closeProject()
  expect(page.getByRole('dialog').elements()).toHaveLength(0)
  useUiStore.getState().setActiveProject('amp')
  ask()
  await page.getByRole('button', { name: 'Close project' }).click()
  await expect.element(page.getByRole('dialog', { name: 'Delete project?' })).toHaveTextContent('Remove Headphone amp')
})

test('an unfinished edit comes first', async () => {
  const store = useUiStore.getState()
  store.setProjectExitBlock('notes', { projectId: 'amp', message: 'Save or discard the notes.' })
  // Belongs to another project and must not be listed. The single list item expected below proves
  // that it is filtered out.
  store.setProjectExitBlock('other', { projectId: 'radio', message: 'Not here.' })
  await render(<CloseProjectDialog />, coreThat((request) => answers[request]).options)
  store.requestProjectClose(true)
  await expect.element(page.getByRole('listitem')).toHaveTextContent('Save or discard the notes.')
  await page.getByRole('button', { name: 'Return to edit' }).click()
  expect(useUiStore.getState()).toMatchObject({ activeProjectId: 'amp', projectExitRequested: false })
})
