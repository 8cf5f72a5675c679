/*
 * Renders the contributions dialog over boards that a test supplies and drives it by its visible
 * buttons and texts. The requests of the dialog end in two mocks, one for reading the boards and
 * one for publishing, so a test can make either fail or change its answer between two clicks. The
 * cases cover the question before publishing, fetching a newer copy, a viewer's limits and losing
 * access while the dialog is open.
 */
import type { LocalContributionBoard, LocalContributionState } from '@orvenix/model/core-answers'
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { askOnlyOnOccasion, coreThat } from '../../../../../tests/answering-core.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ContributionsDialog } from './contributions-dialog.tsx'

const board = (more: Partial<LocalContributionBoard>): LocalContributionBoard => ({
  sourceId: 'lamp',
  id: 'cloud-lamp',
  name: 'Lamp',
  revision: null,
  baseRevision: null,
  canPublish: true,
  available: true,
  ...more,
})

/** The dialog over these boards; `publish` is what publishing one leads to. */
async function designFiles(role: LocalContributionState['role'], boards: LocalContributionBoard[]) {
  // The mock for reading hands out this same object on each call, so a test that assigns new
  // boards to it changes what the next reading finds.
  const state: LocalContributionState = { projectId: 'garden', role, boards }
  const publish = vi.fn<() => unknown>(() => ({}))
  const read = vi.fn<() => unknown>(() => state)
  // The method alone decides the answer: PUT publishes, POST yields a fixed copy, and whatever
  // remains counts as reading the boards.
  const core = coreThat((request) => {
    if (request.startsWith('PUT')) return publish()
    return request.startsWith('POST') ? { id: 'copy', name: 'Lamp copy' } : read()
  })
  await render(<ContributionsDialog projectId="p" onClose={() => {}} />, core.options)
  return { state, publish, read, requests: core.requests }
}

const button = (name: string) => page.getByRole('button', { name, exact: true })

beforeEach(askOnlyOnOccasion)
beforeEach(() => useUiStore.setState({ ...useUiStore.getInitialState(), activeProjectId: 'p' }, true))

test('files are shared after a question, which stays when that fails', async () => {
  const { state, publish, requests } = await designFiles('owner', [board({})])
  await button('Share files').click()
  const question = page.getByRole('region', { name: 'Share design files for Lamp?' })
  await expect.element(question).toHaveFocus()
  expect(await seriousProblems()).toEqual([])

  // Only the first PUT is refused. The second falls back to the default empty answer, which counts
  // as success.
  publish.mockReturnValueOnce(Response.json({ error: 'Somebody was faster.' }, { status: 409 }))
  await question.getByRole('button', { name: 'Share files' }).click()
  await expect.element(page.getByText('Somebody was faster.')).toBeVisible()
  // Set before the second click because the dialog reads the boards again after publishing. Both
  // revisions are r1 here; if they differed, the success notice would be hidden at once.
  state.boards = [board({ revision: 'r1', baseRevision: 'r1', publishedBy: 'Mira' })]
  await question.getByRole('button', { name: 'Share files' }).click()
  await expect.element(page.getByText('Design files shared with Contributors.')).toBeVisible()
  await expect.element(button('Publish update')).toHaveFocus()
  // Two equal entries, the refused attempt and the one that worked, show that clicking the row's
  // button sends nothing by itself.
  expect(requests.filter((request) => request.startsWith('PUT'))).toEqual(
    ['', ''].map(() => 'PUT /projects/p/contributions/lamp'),
  )
})

test('a newer version is fetched as a copy of its own', async () => {
  // The revision r2 is ahead of the base r1, so the local copy is behind and there is something to
  // fetch.
  await designFiles('contributor', [board({ revision: 'r2', baseRevision: 'r1', canPublish: false })])
  await expect.element(page.getByText('A newer version is available. Your local edits are kept.')).toBeVisible()
  await button('Get latest copy').click()
  await button('Keep working').click()
  await expect
    .element(page.getByText('The downloaded copy is saved in Projects. Your current copy is kept.'))
    .toBeVisible()
  expect(useUiStore.getState().activeProjectId).toBe('p')
})

test('viewers get no editable copy, and a board without files nothing to publish', async () => {
  const locked = { canPublish: false, revision: 'r1' }
  await designFiles('viewer', [board(locked), board({ ...locked, sourceId: 'base', name: 'Base', available: false })])
  await expect.element(page.getByText(/^You have Viewer access/)).toBeVisible()
  await expect.element(page.getByText('No local design files')).toBeVisible()
  await expect.element(button('Get latest copy')).not.toBeInTheDocument()
})

test('whoever is shut out is no longer told what he may do', async () => {
  const { publish, read } = await designFiles('viewer', [board({})])
  await expect.element(page.getByText(/^You have Viewer access/)).toBeVisible()
  const refusal = Response.json({ error: 'No such project is shared with this account.' }, { status: 404 })
  // Both have to refuse: the dialog reads the boards again after a failed publishing, and a
  // successful reading would bring the viewer text back.
  for (const answer of [publish, read]) answer.mockReturnValue(refusal)
  await button('Share files').click()
  // The first click opened the question; this one answers it and sends the PUT.
  await button('Share files').click()
  await expect.element(page.getByText(/^No such project/)).toBeVisible()
  await expect.element(page.getByText(/^You have Viewer access/)).not.toBeInTheDocument()
})
