/*
 * Runs the tab in a real browser page, from saving a point to choosing between the boards of an
 * assembly. Two tests use a running core on a drawn project, so tool calls write the files that
 * the view then reads; the refusal test answers each request by hand. The UI store is shared by
 * the tests and has to be reset before each.
 */
import { beforeEach, expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { DiffTab } from './diff-tab.tsx'

/**
 * Exact, since a name would otherwise also match as part of a longer one.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const shown = (text: string) => expect.element(page.getByText(text, { exact: true })).toBeVisible()

beforeEach(async () => {
  // The store outlives a test. `true` replaces the whole state instead of merging, so keys that an
  // earlier test added go too.
  useUiStore.setState(useUiStore.getInitialState(), true)
  await page.viewport(1440, 920)
})

const view = (
  <main className="zq-canvas-main h-screen">
    <DiffTab />
  </main>
)

test('a board is saved, changed and compared, and each change is shown in its drawings', async ({ core }) => {
  const { client, call } = await drawnProject(core)
  await render(<CoreProvider client={client}>{view}</CoreProvider>)
  await shown('No saved revision to compare yet')
  await button('Save comparison point').click()
  await shown('Comparison point saved. Make a change, then compare it with Current files.')
  // Moves D1 after the point was saved, which gives the comparison its `1 moved`.
  await call('pcb_place', { placements: [{ reference: 'D1', position: { x: 137, y: 77 }, rotation: 0 }] })
  // Saved past the view, which has to list it without a click. The first point must remain the
  // chosen one: this newer one already has D1 in its new place, so comparing from it would find
  // nothing moved.
  await call('board_revision_checkpoint', { label: 'From another window' })
  // A select's text content is that of all its options, so this proves that the point is listed,
  // not that it is selected.
  await expect.element(page.getByLabelText('From revision')).toHaveTextContent('From another window')
  await button('Compare').click()
  await expect.element(page.getByText(/^Saved comparison · .* 1 moved/)).toBeVisible()

  const list = button('Change list')
  await list.click()
  await expect.element(page.getByRole('complementary', { name: 'Revision changes' })).toHaveFocus()
  await button('Overlay').click()
  const moved = page.getByRole('button', { name: /^Highlight D1 / })
  await moved.click()
  await shown('Selected D1')
  expect(await seriousProblems()).toEqual([])

  const slider = page.getByLabelText('Revision blend')
  // A function, so that each poll reads the computed styles anew.
  const opacities = () =>
    [...document.querySelectorAll('.zq-svg-layer')].map((layer) => getComputedStyle(layer).opacity)
  await expect.poll(opacities).toEqual(['0.5', '0.5'])
  await button('After').click()
  await expect.element(slider).toHaveAttribute('aria-valuetext', '0% From, 100% To')
  expect(opacities()).toEqual(['0', '1'])

  // Reading the same comparison again moves nothing.
  await button('Compare').click()
  await expect.element(button('Compare')).toBeEnabled()
  await shown('Selected D1')

  // Escape takes back one thing at a time.
  await userEvent.keyboard('{Escape}')
  await shown('Click a change to locate it')
  await expect.element(moved).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(moved).not.toBeInTheDocument()
  await expect.element(list).toHaveFocus()
})

test('a tool that refuses has failed, and the last comparison stays', async () => {
  useUiStore.getState().setActiveProject('p')
  const { options } = coreThat((request) => {
    // `POST /tools/` is 12 characters long, so `POST /tools/board_revision_diff` answers
    // `board_revision_diff refused`.
    if (request.startsWith('POST /tools/')) return { result: { isError: true, text: `${request.slice(12)} refused` } }
    if (request.endsWith('/board-sources')) return { projectId: 'p', mode: 'single', sources: [] }
    if (request.includes('board-diff.json')) return new Response('{"from":{"ref":"saved:0123456789"}}')
    return []
  })
  await render(view, options)
  await shown('Could not load revision history. board_revision_list refused')
  await button('Compare').click()
  await shown('board_revision_diff refused')
  await button('Save comparison point').click()
  await shown('board_revision_checkpoint refused')
  // The listing failed, so this revision is known from the stored report alone, and the selector
  // must still offer it after both refusals.
  await expect.element(page.getByLabelText('From revision')).toHaveValue('saved:0123456789')
})

test('each board of an assembly has its own comparison', async ({ core }) => {
  const { client, projectId, call, read } = await drawnProject(core)
  await client.writeFile(projectId, 'left/board.kicad_pcb', await read('board.kicad_pcb'))
  await client.writeFile(projectId, 'right/board.kicad_pcb', await read('board.kicad_pcb'))
  // No board file is written for `gone`, which makes its source unavailable.
  const sources = ['left', 'right', 'gone'].map((id) => ({ id, name: id, location: 'project', directory: id }))
  const instances = sources.map(({ id }) => ({ id, sourceId: id, name: id }))
  const manifest = { contract: 'tallvine.assembly.v1', sources, instances }
  await client.writeFile(projectId, 'tallvine.assembly.json', JSON.stringify(manifest))
  // Read after the manifest is written, as the hash names the manifest under which a board is
  // addressed.
  const { manifestSha256 } = await client.inspectBoardSources(projectId)
  const board = { sourceId: 'left', manifestSha256 }
  await call('board_revision_checkpoint', { label: 'Before', board })
  // Comparing the current files with themselves leaves a report without changes.
  await call('board_revision_diff', { from: 'worktree', to: 'worktree', board })
  // Puts the left board's report where the right board's belongs. Its `boardSource` still names
  // `left`, so the right board must show no comparison.
  await client.writeFile(projectId, 'right/reports/board-diff.json', await read('left/reports/board-diff.json'))

  await render(<CoreProvider client={client}>{view}</CoreProvider>)
  await shown('No part or net changes in this saved comparison.')
  const choice = page.getByRole('combobox', { name: 'Board for Changes' })
  await userEvent.selectOptions(choice, 'right')
  await shown('No saved revision to compare yet')
  expect(useUiStore.getState().assemblyBoardByProject[projectId]).toMatchObject({ sourceId: 'right' })
  await userEvent.selectOptions(choice, 'gone · source unavailable')
  await shown('Add this board’s source to compare changes')
})
