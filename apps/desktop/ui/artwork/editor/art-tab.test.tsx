/*
 * Drives the artwork tab in a browser, from choosing a sketch to saving and to placing it on a
 * board. Two tests run against a core with a project of their own, which the helper fills and
 * opens before it renders; the third answers its requests with an error. The steps within a test
 * build on one another, so their order counts.
 */
import { beforeEach, expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { squarePicture } from '../../../../../tests/artwork-window.ts'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { PLACEMENT_BOARD } from '../../../../../tests/placement-board.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ArtTab } from './art-tab.tsx'

beforeEach(async () => {
  // The second argument replaces the state instead of merging into it, so no open project is
  // carried over from the test before.
  useUiStore.setState(useUiStore.getInitialState(), true)
  await page.viewport(1280, 800)
})

/**
 * Files are written one after another, keyed by their path, and all are in place before the tab
 * first looks for them.
 */
async function project(core: TestCore, files: Record<string, string | Blob>) {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createProject('Badge')
  for (const [path, content] of Object.entries(files)) await client.writeFile(id, path, content)
  // Set before rendering, because the tab takes its project from this store and starts a fresh
  // workspace when it changes.
  useUiStore.setState({ activeProjectId: id })
  await render(
    <CoreProvider client={client}>
      <main className="zq-canvas-main h-screen">
        <ArtTab />
      </main>
    </CoreProvider>,
  )
}

/**
 * Locators search the page when they are used, so they can be made here before anything is
 * rendered, and reused after it has changed.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name })
const tools = page.getByRole('complementary', { name: 'Artwork tools' })
const preview = page.getByRole('region', { name: 'Board art preview' })
const sketch = button(/^logo\.png/)

test('a sketch becomes a round badge, which is saved', async ({ core }) => {
  await project(core, { 'sketches/logo.png': await squarePicture() })
  // The first accessibility check should see the sketch ready for use, not a page that is still
  // loading.
  await expect.element(sketch).toBeEnabled()
  expect(await seriousProblems()).toEqual([])
  await sketch.click()
  await expect.element(preview).toHaveTextContent('80 × 50 mm · Halftone')
  await expect.element(button('Replace image')).toHaveFocus() // what was pressed is gone

  await tools.getByText('Board settings').click()
  await page.getByLabelText('Board shape').selectOptions('Circle')
  // The 80 × 50 mm board is expected to become a circle as wide as its shorter side.
  await expect.element(preview).toHaveTextContent('Ø 50 mm · Halftone')
  await expect.element(page.getByRole('spinbutton', { name: 'Diameter (mm)' })).toHaveValue('50')
  await tools.getByText('Advanced').click()
  // One locator serves both checks: the slider must be absent for the halftone and appear with the
  // solid silhouette.
  const threshold = page.getByRole('slider', { name: 'Threshold' })
  await expect.element(threshold).not.toBeInTheDocument()
  await button('Solid silhouette').click()
  await expect.element(threshold).toHaveValue('0.5')
  await page.getByRole('checkbox', { name: 'Copper' }).click()
  await expect.element(preview).toHaveTextContent('Artwork preview · silkscreen + copper')

  // With several colours, the choices for artwork of one colour, style and copper, have to go.
  await button('Multicolor').click()
  await expect.element(preview).toHaveTextContent('Ø 50 mm · Color halftone')
  await expect.element(page.getByRole('group', { name: 'Art style' })).not.toBeInTheDocument()
  await expect.element(page.getByRole('checkbox', { name: 'Copper' })).not.toBeInTheDocument()
  await button('Duotone artwork colors').click()
  await expect.element(page.getByRole('slider', { name: 'Effect strength' })).toHaveValue('100')
  // The name of the button for the finished board's picture tells more than the word that it shows.
  const problems = (await seriousProblems()).filter((problem) => !problem.startsWith('label-content-name-mismatch'))
  // Only the one rule named above is let through; any other serious problem still fails the test.
  expect(problems).toEqual([])

  await button('Save artwork').click()
  await expect.element(tools).toHaveTextContent('Artwork saved to project')
  await button('Remove image').click()
  await expect.element(button('Choose image')).toHaveFocus()
})

test('a project that could not be read is not said to have no sketches', async () => {
  // Every request gets status 500, so the tab cannot learn whether there are sketches.
  const { options, requests } = coreThat(() => new Response('{}', { status: 500 }))
  useUiStore.setState({ activeProjectId: 'p' })
  await render(<ArtTab />, options)
  await expect.element(page.getByRole('heading', { name: 'Project sketches' })).toBeVisible()
  // Without this wait, the check for the missing text could pass before the project was even asked
  // for.
  await expect.poll(() => requests).toContain('GET /projects/p')
  await expect.element(page.getByText('No saved sketches yet.')).not.toBeInTheDocument()
})

test('artwork is laid over the saved board, and stays under the hand that moves it', async ({ core }) => {
  await project(core, { 'sketches/logo.png': await squarePicture(), 'board.kicad_pcb': PLACEMENT_BOARD })
  await sketch.click()
  await button('Preview on PCB').click()
  const board = page.getByRole('region', { name: 'Artwork preview on saved PCB' })
  // The artwork starts out larger than the board, 80 × 50 against 40 × 30 mm, which is what calls
  // for the fit button pressed next.
  await expect.element(board).toHaveTextContent('Artwork canvas 80 × 50 mm · PCB 40 × 30 mm')
  await button('Fit artwork to PCB').click()
  await expect.element(board).toHaveTextContent(/Proposed silkscreen · \d+ marks · Not applied/)

  // The handle has the role of a button but is an SVG element, hence the cast for focusing it
  // directly.
  const image = button(/^Move artwork/)
  ;(image.element() as SVGElement).focus()
  // Shift is held down while the arrow is pressed, and released after it.
  await userEvent.keyboard('{Shift>}{ArrowLeft}{/Shift}')
  // Seeing the saving text first keeps a message from before the move from satisfying the next
  // check.
  await expect.element(tools).toHaveTextContent('Saving draft…')
  await expect.element(tools).toHaveTextContent('Draft saved in project')
  // An element taken out of the page loses focus, so this shows that the overlay outlived the save
  // and the lookups after it.
  await expect.element(image).toHaveFocus()
})
