/*
 * Runs the history workspace in a real browser page against a running core, with changes made
 * through the same client that the page uses. The first test builds up a history of known
 * differences, then steps, filters, saves and picks revisions by hand, and at last makes the core
 * fail in two ways. Its parts build on each other, so the step numbers hold only in this order.
 * The second test covers a board file that can't be read, next to one that can.
 */
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { connectorBoard } from '../../../../../tests/connector-board.ts'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { NoAnswerError } from '../../../data/connection/http-error.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { HistoryWorkspace } from './history-workspace.tsx'

beforeEach(async () => {
  // The last argument replaces the whole state instead of merging it, so no board path, focus or
  // area is left over from the test before.
  useUiStore.setState({ ...useUiStore.getInitialState(), canvasMode: true }, true)
  await page.viewport(1440, 920)
})

test('the history of a board is walked through, and goes on with what is saved', async ({ core }) => {
  const { client, projectId, call, read } = await drawnProject(core)
  const pcbPath = 'board.kicad_pcb'
  // Reads the file afresh each time, so that one change builds on the last, and replaces every
  // occurrence.
  const change = async (from: string, to: string) =>
    client.writeFile(projectId, pcbPath, (await read(pcbPath)).replaceAll(from, to))
  await call('board_revision_save', { pcbPath, label: 'First placement' })
  // Lies between the two saves, so D1's move belongs to step 1 alone. The two changes after the
  // second save make up step 2.
  await call('pcb_place', { placements: [{ reference: 'D1', position: { x: 137, y: 77 }, rotation: 0 }] })
  await call('board_revision_save', { pcbPath, label: 'Light moved' })
  // Gives the part another name and leaves the rest of it, which should be told as a rename and
  // not as one part removed and another added.
  await change('"D3"', '"D9"')
  await change('"5k1"', '"4k7"')
  await render(
    <CoreProvider client={client}>
      <main className="zq-canvas-main h-screen">
        <HistoryWorkspace projectId={projectId} />
      </main>
    </CoreProvider>,
  )
  const [older, newer] = ['Older revision', 'Newer revision'].map((name) => page.getByRole('region', { name }))
  const step = (text: string) => expect.element(page.getByText(text, { exact: true })).toBeVisible()
  const filter = (name: string) => page.getByRole('button', { name, exact: true })
  // Two saved revisions and the current files are three entries, hence two steps, and the newest
  // is on show at first.
  await step('Step 2 of 2')
  await expect.element(newer!.getByText('46 × 28 mm')).toBeVisible()

  await filter('Change list').click()
  // The renamed part has a name on each side, so the older drawing offers D3 and the newer one D9.
  await page.getByRole('option', { name: 'D9 Was D3' }).click()
  await expect.element(older!.getByRole('button', { name: 'Zoom to D3' })).toBeVisible()
  await expect.element(newer!.getByRole('button', { name: 'Zoom to D9' })).toBeVisible()
  // The button's name is made of mark, count and label. With this filter the renamed D9 leaves the
  // list, while R1 with its new value stays.
  await filter('~2 Changed').click()
  await expect.element(page.getByRole('option', { name: 'D9 Was D3' })).not.toBeInTheDocument()
  await expect.element(page.getByRole('option', { name: 'R1 value 5k1 → 4k7' })).toBeVisible()
  expect(await seriousProblems()).toEqual([])

  // The filter ends with the changes that it was for.
  await page.getByRole('heading', { name: 'Board history' }).click()
  await userEvent.keyboard('{ArrowLeft}')
  await step('Step 1 of 2')
  // D1 is moved and not changed, so it could not be listed here if the filter were still on.
  await expect.element(page.getByRole('option', { name: 'D1 Moved 3 mm' })).toBeVisible()
  // The selection, unlike the filter, outlasts the step: D9 is still selected, although it got
  // that name only later.
  await expect.element(older!.getByText('D9 is not on this revision')).toBeVisible()
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}{ArrowLeft}')
  await step('Step 1 of 2')
  const card = (name: string) => page.getByRole('button', { name }) // one tab stop, and the focus steps along
  card('First placement').element().focus()
  await userEvent.keyboard('{ArrowRight}')
  await expect.element(card('Current files')).toHaveFocus()
  await userEvent.keyboard('{Home}')
  await expect.element(card('Light moved')).toHaveFocus()

  await filter('Save this revision').click()
  await expect.element(page.getByText('Saved this revision.')).toBeVisible()
  // Nothing was written since the first click, so the same content is met again and no further
  // revision is made.
  await filter('Save this revision').click()
  await expect.element(page.getByText('This exact revision was already saved.')).toBeVisible()
  // The walk was left at an earlier step, so the newest one has to be chosen. The save has added
  // an entry, which makes three steps, and the current files now equal the last one saved.
  await page.getByRole('button', { name: 'Current files' }).click()
  await step('Step 3 of 3')
  const tools = page.getByRole('group', { name: 'Filter changes' })
  await expect.element(tools.getByText('No part changes')).toBeVisible() // its card says the same, and sooner

  await page.getByText('Choose revisions').click()
  await page.getByRole('combobox', { name: 'Older revision' }).selectOptions('First placement')
  await expect.element(older!.getByRole('heading', { name: 'First placement' })).toBeVisible()
  // A pair chosen by hand hides the step count and turns the step keys off, so the checks below
  // need the timeline back.
  await page.getByRole('button', { name: 'Back to timeline' }).click()

  // What is on show stays while the core service gives no answer, and no longer once it can't read the boards.
  const answers = vi.spyOn(client, 'callTool').mockRejectedValue(new NoAnswerError('Could not connect.'))
  // Only callTool is mocked, so this write does reach the project. The board then has another
  // version, which takes the note about the saved revision away.
  await change('"4k7"', '"5k1"')
  await expect.element(page.getByText('Linked parts could not be checked.')).toBeVisible()
  await expect.element(page.getByText('This exact revision was already saved.')).not.toBeInTheDocument()
  await step('Step 3 of 3')
  // A plain error is an answer, unlike NoAnswerError, so what was on show gives way to the
  // message.
  answers.mockRejectedValue(new Error('The folder is gone.'))
  await change('"5k1"', '"4k7"')
  await expect.element(page.getByText("Could not list this project's boards")).toBeVisible()
})

test('a board that can’t be read is told of, and not taken for a first revision', async ({ core }) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createProject('Half a board')
  // Without its last character the file is incomplete, which is the reason that the alert gives.
  await client.writeFile(id, 'board.kicad_pcb', connectorBoard().slice(0, -1))
  await render(
    <CoreProvider client={client}>
      <HistoryWorkspace projectId={id} />
    </CoreProvider>,
  )
  await expect.element(page.getByRole('alert')).toHaveTextContent('board.kicad_pcb: Incomplete KiCad file.')
  await expect.element(page.getByRole('button', { name: 'Ask for a repair' })).toBeVisible()

  // This board is whole but has no saved revision, so its current state is the only entry and
  // there is no pair to compare.
  await client.writeFile(id, 'sensor/board.kicad_pcb', connectorBoard())
  const boards = page.getByRole('combobox', { name: 'Board', exact: true })
  // The picker must hold the focus before the choice, or there would be none to keep when the bar
  // changes.
  boards.element().focus()
  await boards.selectOptions('sensor/board.kicad_pcb')
  await expect.element(page.getByText('Only one revision so far')).toBeVisible()
  await expect.element(boards).toHaveFocus() // for the next arrow key
})
