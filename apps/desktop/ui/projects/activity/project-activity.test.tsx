/*
 * Runs the activity button and its panel in a real browser against a core whose answers are made
 * up per test. `open` renders, waits for the first answers and opens the panel; the tests then act
 * as a user would and look at the page or at the UI store. They share those stores, so each test
 * starts from their initial state.
 */
import type { Job } from '@orvenix/model/jobs'
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { fillScreens } from '../../../../../tests/page-screens.tsx'
import { useRunsStore } from '../../../data/connection/runs-store.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ProjectActivity } from './project-activity.tsx'

fillScreens()
// The stores live outside React and would carry chats and open files from one test to the next.
// `true` replaces the whole state instead of merging into it.
beforeEach(() => {
  useUiStore.setState(useUiStore.getInitialState(), true)
  useRunsStore.setState(useRunsStore.getInitialState(), true)
  useUiStore.getState().setActiveProject('lamp')
})

/**
 * Has a start time and no end time by default, also for finished jobs, so a row shows when the job
 * started unless `more` says otherwise.
 */
const job = (id: string, kind: string, status: Job['status'], more: Partial<Job> = {}): Job => ({
  id,
  kind,
  projectId: 'lamp',
  status,
  progress: null,
  note: null,
  result: null,
  error: null,
  startedAt: '2026-03-14T12:00:00Z',
  endedAt: null,
  ...more,
})

/**
 * A test's own answers win over the defaults. `jobs` is handed out by reference and looked up on
 * each request, so a test can change the array and the next read returns the change. Requests not
 * named here get an empty list, the tool manifest among them, which is why titles come from the
 * kind.
 */
async function open(jobs: Job[], answers: Record<string, unknown> = {}) {
  const core = coreThat((request) => {
    if (request in answers) return answers[request]
    if (request === 'GET /jobs?projectId=lamp') return jobs
    if (request === 'GET /projects/lamp') return { id: 'lamp', path: '/lamp', files: [{ path: 'renders/top.png' }] }
    return request.endsWith('/board-sources') ? { projectId: 'lamp', mode: 'single', sources: [] } : []
  })
  await render(
    <main className="flex justify-end">
      <ProjectActivity projectId="lamp" />
    </main>,
    core.options,
  )
  // The first answers are awaited before the press, so the panel opens with the job history
  // already answered.
  await core.answersArrive()
  await trigger.click()
  return core
}
/**
 * Locators look for their element when used, so they can be made once here, before anything is
 * rendered.
 */
const trigger = page.getByTestId('project-activity')
const panel = page.getByRole('dialog', { name: 'Project activity' })
/**
 * Matches the whole name, so "Cancel task" can't also find a button whose name merely contains
 * those words.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })

test('a running task is cancelled; when it has ended meanwhile, what needs attention comes forward', async () => {
  const jobs = [
    job('j1', 'route_run', 'running', { progress: 0.4, note: 'Net 4 of 10' }),
    job('j2', 'render_glb', 'failed', { error: 'No board' }),
  ]
  await open(jobs, {
    // A getter, so its body runs when the cancel request arrives and not when the object is made.
    // The job turns to done at that moment and the answer is a refusal, just as if it had ended
    // between the press and the request.
    get 'POST /jobs/j1/cancel'() {
      jobs[0] = job('j1', 'route_run', 'done')
      return { ok: false }
    },
  })
  await expect.element(trigger).toHaveAccessibleName('Project activity: 1 active, 1 need attention')
  await expect.element(page.getByRole('progressbar', { name: 'route run progress' })).toBeVisible()
  expect(await seriousProblems()).toEqual([])
  await button('Cancel task').click()
  await expect.element(page.getByText(/This task could not be cancelled/).first()).toBeVisible()
  // No tab was pressed, so the filter still follows the jobs. With j1 done nothing is active any
  // more, and the failed j2 brings its tab forward.
  await expect.element(page.getByRole('tab', { name: 'Needs attention · 1' })).toHaveAttribute('aria-selected', 'true')
  await expect.element(page.getByText('No board').first()).toBeVisible()
})

test('no tasks are counted while their history can’t be read', async () => {
  // The 500 leaves the history without data, so neither the button nor the tabs may tell a number.
  // The exact name "Recent" would not match "Recent · 0".
  await open([], { 'GET /jobs?projectId=lamp': new Response('{}', { status: 500 }) })
  await expect.element(page.getByText('Could not refresh task history')).toBeVisible()
  await expect.element(trigger).toHaveAccessibleName('Project activity')
  await expect.element(page.getByRole('tab', { name: 'Recent', exact: true })).toBeVisible()
})

test('a saved file opens, and Escape leads back to the button', async () => {
  await open([job('j1', 'render_board', 'done', { result: { json: { path: '/lamp/renders/top.png' } } })])
  // Works without a press inside the panel first, because the panel takes the focus when it opens.
  await userEvent.keyboard('{Escape}')
  await expect.element(panel).not.toBeInTheDocument()
  await expect.element(trigger).toHaveFocus()
  // The focus is back on the button, so Enter opens the panel again.
  await userEvent.keyboard('{Enter}')
  await button('Open saved file').click()
  await expect.element(panel).not.toBeInTheDocument()
  // The job named `/lamp/renders/top.png`; the store gets the path within the project.
  expect(useUiStore.getState().fileToReveal).toEqual({ projectId: 'lamp', path: 'renders/top.png' })
})

test('a chat that waits for the user says so and opens', async () => {
  // The run has to be in the store under the same ids as the thread and message below. The pending
  // approval in that run's message is what makes the chat say that it waits.
  useRunsStore.getState().startRun({ runId: 'r1', threadId: 't1', agentId: 'claude', startedAt: 0 })
  const question = { type: 'approval', approvalId: 'a1', title: 'Place R1', decision: 'pending' }
  await open([], {
    'GET /threads?projectId=lamp': [{ id: 't1', projectId: 'lamp', title: 'Move R1' }],
    'GET /threads/t1/messages': [{ id: 'm1', threadId: 't1', runId: 'r1', role: 'assistant', parts: [question] }],
  })
  await expect.element(panel.getByText('Move R1')).toBeVisible()
  await expect.element(panel.getByText('Waiting for you')).toBeVisible()
  await button('Open chat').click()
  expect(useUiStore.getState().activeThreadId).toBe('t1')
})
