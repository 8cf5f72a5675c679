/*
 * Runs the outputs library in a real browser page against a running core, so the tests cover the
 * way from a file written in the project to the text on screen. Most tests start with
 * `openLibrary`, which makes the project, writes two lists and waits until all outputs are shown.
 * Later changes go through the same client that the page uses. Spies stand in only where a test
 * must hold back an answer, force a failure or catch a download.
 */
import { THEME_IDS } from '@orvenix/common/themes'
import { storedEntry } from '@orvenix/common/zip'
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreHttpError } from '../../../data/connection/http-error.ts'
import { runTool } from '../../../data/connection/run-tool.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { applyThemeId } from '../../state/theme.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { OutputsLibrary } from './outputs-library.tsx'

// The second argument of setState replaces the whole store, so no selection or setting from an
// earlier test stays behind. The viewport is fixed because the layout depends on its size.
beforeEach(async () => {
  useUiStore.setState({ ...useUiStore.getInitialState(), canvasMode: true }, true)
  await page.viewport(1200, 800)
})

/**
 * Maps paths to contents. The ZIP test compares the unpacked archive with this same object.
 */
const LISTS = { 'exports/bom.csv': 'R1,R2', 'exports/places.csv': 'R1,10,20' }

/** The USB timer with its drawing and two lists, which nothing says what they were made from. */
async function openLibrary(core: TestCore) {
  // The tool named here makes the drawing, which is the third output beside the two lists.
  const project = await drawnProject(core, 'render_pcb_svg')
  const { client, projectId } = project
  for (const [path, text] of Object.entries(LISTS)) await client.writeFile(projectId, path, text)
  await render(
    <CoreProvider client={client}>
      <div className="h-screen">
        <OutputsLibrary projectId={projectId} />
      </div>
    </CoreProvider>,
  )
  // Waiting for the full count keeps the tests from acting on a library that is still loading.
  await expect.element(page.getByText('3 outputs · 3 files')).toBeVisible()
  return project
}

const button = (name: string | RegExp) => page.getByRole('button', { name })
/**
 * Exact names keep a short label from also matching a longer one that contains it.
 */
const check = (name: string) => page.getByRole('checkbox', { name, exact: true })

test('an output that the board has outgrown says so, and comes back from the trash as outdated as it went', async ({
  core,
}) => {
  const { client, projectId, read } = await openLibrary(core)
  await expect.element(page.getByText('Preview matches saved PCB')).toBeVisible()
  // Changing the text in the board file is enough to make the earlier drawing outdated.
  await client.writeFile(
    projectId,
    'board.kicad_pcb',
    (await read('board.kicad_pcb')).replace('USB timer', 'USB clock'),
  )
  await expect.element(page.getByText('PCB changed · Review preview')).toBeVisible()

  // The filter leaves one output, so selecting all that match can't take the two lists along.
  await button(/^Needs review · 1/).click()
  await expect.element(page.getByText('1 output · 1 file')).toBeVisible()
  await check('Select all matching outputs').click()
  await button(/^Move to Trash/).click()
  await button('Move 1 file to Trash').click()
  await expect.element(page.getByText('1 of 1 file moved to Trash.')).toBeVisible()
  await button('Done').click()
  // The review filter is still on, so an empty result shows that the drawing has left the library.
  await expect.element(page.getByText('No outputs match these filters')).toBeVisible()

  await button('Trash').click()
  await check('renders/pcb.svg').click()
  await button('Restore 1 file').click()
  await expect.element(page.getByText('1 of 1 file restored.')).toBeVisible()
  await button('Done').click()
  // The restored drawing must not count as new: it still has to be compared with the board it was
  // made from.
  await expect.element(page.getByText('PCB changed · Review preview')).toBeVisible()
})

test('what needs review stays chosen while it is checked again, as after each change of the project', async ({
  core,
}) => {
  const { client, projectId, read } = await openLibrary(core)
  // A second output with a known source makes the review count 2 after the board changes.
  await runTool(client, 'export_pos', { projectId }, 'unfinished')
  await client.writeFile(
    projectId,
    'board.kicad_pcb',
    (await read('board.kicad_pcb')).replace('USB timer', 'USB clock'),
  )
  await button(/^Needs review · 2/).click()
  await check('Select positions.csv').click()

  // The real method is bound before the spy takes its place. Calling `client.outputReceipts`
  // inside the mock would call the mock again.
  const ask = client.outputReceipts.bind(client)
  let answer = () => {}
  // A promise runs its executor at once, so `answer` is already the real resolver when the spy is
  // installed.
  const answered = new Promise<void>((resolve) => (answer = resolve))
  const asked = vi.spyOn(client, 'outputReceipts').mockImplementation(async (...about) => {
    await answered
    return ask(...about)
  })
  await client.writeFile(projectId, 'notes.txt', 'Order more wire.')
  // The checks below need the request to be under way and held back, so that they see the state in
  // between.
  await expect.poll(() => asked.mock.calls.length).toBeGreaterThan(0)
  await expect.element(page.getByText('Checking recorded inputs…')).toBeVisible()
  await expect.element(check('Select positions.csv')).toBeChecked()
  // Lets the held request go on, so the second half sees the selection after a finished check.
  answer()
  await expect.element(page.getByText('PCB changed since export · Review output')).toBeVisible()
  await expect.element(check('Select positions.csv')).toBeChecked()
})

test('several files are saved as one ZIP, under their places in the project', async ({ core }) => {
  await openLibrary(core)
  // Only watched, not replaced, so the real blob can be read from its last call.
  const saved = vi.spyOn(URL, 'createObjectURL')
  // Replaced to keep the browser from really downloading. The mock's contexts hold the link of
  // each click, and its `download` attribute gives the file's name.
  const clicked = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {})
  await page.getByRole('searchbox', { name: 'Find saved outputs' }).fill('csv')
  await check('Select all matching outputs').click()
  await button('Download ZIP').click()
  await expect
    .poll(() => clicked.mock.contexts.map((link) => (link as HTMLAnchorElement).download))
    .toEqual(['Tallvine-outputs.zip'])

  const zip = saved.mock.lastCall?.[0] as Blob
  const archive = new Uint8Array(await zip.arrayBuffer())
  // Looks up each entry by its full path, so the comparison covers both places and contents.
  const unpacked = Object.keys(LISTS).map((name) => [name, new TextDecoder().decode(storedEntry(archive, name))])
  expect(Object.fromEntries(unpacked)).toEqual(LISTS)
})

test('the keyboard goes from picture to picture, selects with Space, and takes that back with Escape', async ({
  core,
}) => {
  const { client, projectId } = await openLibrary(core)
  // Written last, so it comes first among the pictures, and the drawing is one step to its right.
  await client.writeFile(projectId, 'renders/photo.svg', '<svg xmlns="http://www.w3.org/2000/svg"/>')
  const newest = button('Open photo.svg')
  await expect.element(newest).toBeVisible()
  ;(newest.element() as HTMLElement).focus()
  // The blank after the arrow is a press of Space, which selects the card that has just got the
  // focus.
  await userEvent.keyboard('{ArrowRight} ')
  await expect.element(button('Open pcb.svg')).toHaveFocus()
  await expect.element(check('Select PCB drawing')).toBeChecked()
  await userEvent.keyboard('{Home}')
  await expect.element(newest).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  // Focus is expected on the checkbox of the card that was selected, not on the picture where
  // Escape was pressed.
  await expect.element(check('Select PCB drawing')).toHaveFocus()
  await expect.element(check('Select PCB drawing')).not.toBeChecked()
})

test.for(THEME_IDS)('the library can be read and operated by everybody: %s', async (theme, { core }) => {
  applyThemeId(theme)
  await openLibrary(core)
  // Selecting a card first brings the selection bar and its buttons into the check as well.
  await check('Select PCB drawing').click()
  await expect.element(page.getByText('Preview matches saved PCB')).toBeVisible()
  await expect.poll(seriousProblems).toEqual([]) // colours change slowly
})

test('outputs of boards that aren’t known are not denied', async ({ core }) => {
  // Without a tool's name the project has no outputs, the case in which the library needs to know
  // about boards before it may call itself empty.
  const { client, projectId } = await drawnProject(core)
  // A plain error leaves open whether boards have outputs, so the page must report it.
  const boards = vi.spyOn(client, 'inspectBoardSources').mockRejectedValue(new Error('Closed.'))
  await render(
    <CoreProvider client={client}>
      <OutputsLibrary projectId={projectId} />
    </CoreProvider>,
  )
  await expect.element(page.getByText('Could not load outputs')).toBeVisible()
  boards.mockRejectedValue(new CoreHttpError(404, '/board-sources', 'Not Found')) // as older core services say
  await button('Try again').click()
  await expect.element(page.getByText('Your outputs will appear here')).toBeVisible()
})
