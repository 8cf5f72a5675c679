/*
 * Runs the image panel and the gallery in a browser against a core with canned answers, in which
 * making a picture always fails. The tests check that the refusal is shown and that saved pictures
 * stay usable.
 */
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { BoardImageOutput } from './board-image-output.tsx'
import { RendersTab } from './renders-tab.tsx'

const mtime = '2027-01-01T10:00:00.000Z'

/** A project with a board and a picture of it, whose tool refuses to make another. */
const { options } = coreThat((request) => {
  // The refusal is in the body of an ordinary reply, so the UI has to look at `isError` and not
  // only at the request.
  if (request.startsWith('POST /tools/')) return { result: { isError: true, text: 'There is no outline.' } }
  if (request === 'GET /tools/manifest') return [{ name: 'render_board' }]
  if (request.endsWith('/board-sources')) return { projectId: 'p', mode: 'single', sources: [] }
  // Without a receipt for the picture its status reads "Source not checked".
  if (request.endsWith('/output-receipts')) return { receipts: {}, digests: {} }
  if (request.includes('/files/')) return new Response('', { headers: { 'content-type': 'image/png' } })
  // Top and side are saved, bottom is not, which gives the first test both states of the panel.
  // The SVG is a drawing, so the gallery counts 2 images.
  const paths = ['board.kicad_pcb', 'renders/pcb.svg', 'renders/top.png', 'renders/side.png']
  return { id: 'p', files: paths.map((path) => ({ path, size: 1, mtime })) }
})

beforeEach(() => {
  // `true` replaces the whole store instead of merging, so nothing from an earlier test is left.
  useUiStore.setState({ ...useUiStore.getInitialState(), activeProjectId: 'p' }, true)
})

test('a picture that the tool refuses to make is no success, and the earlier one stays', async () => {
  await render(<BoardImageOutput projectId="p" onAsk={() => {}} />, options)
  // The button says "Update" because top.png, the view chosen at first, is already saved.
  await page.getByRole('button', { name: 'Update image' }).click()
  await expect.element(page.getByRole('alert').filter({ hasText: 'There is no outline.' })).toBeVisible()
  await expect.element(page.getByText('Source not checked')).toBeVisible()
  await page.getByRole('button', { name: 'Bottom' }).click()
  await expect.element(page.getByText('Choose a view, then render the image.')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Render image' })).toBeEnabled()
})

test('the gallery holds the pictures without the drawings', async () => {
  await render(<RendersTab />, options)
  await expect.element(page.getByText('2 images')).toBeVisible()
  await page.getByRole('button', { name: 'Render board' }).click()
  await expect.element(page.getByText('There is no outline.')).toBeVisible()
  await page.getByRole('button', { name: 'side.png' }).click()
  await expect.element(page.getByRole('dialog', { name: 'side.png' })).toBeVisible()
})
