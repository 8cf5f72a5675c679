/*
 * Drives the whole placement tab in a real browser against a running core, from finding and moving
 * parts to previews, footprints, examples and failing storage. Each test makes its own drawn
 * project, mounts the tab through `open` and then works as a user would, by roles, labels and
 * keys. Expected numbers belong to that project: its R5, for one, starts at X 115.5 mm on a board
 * of 46 × 28 mm.
 */
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { spreadFingers } from '../../../../../tests/fingers.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { PlacementTab } from '../workspace/placement-tab.tsx'

beforeEach(async () => {
  // The UI store is shared by all tests of the page. `true` replaces the state instead of merging,
  // so no key set by an earlier test is left behind.
  useUiStore.setState(useUiStore.getInitialState(), true)
  await page.viewport(1440, 900)
})

type Project = Awaited<ReturnType<typeof drawnProject>>

/**
 * Mounts the tab on the canvas, or in the classic layout with `canvas` false. It waits for the
 * drawing surface only; a test that needs the draft itself has to wait for that as well.
 */
async function open({ client }: Project, canvas = true) {
  useUiStore.setState({ boardTab: 'placement' })
  const screen = await render(
    <CoreProvider client={client}>
      <main className="zq-canvas-main h-screen">
        <PlacementTab canvas={canvas} />
      </main>
    </CoreProvider>,
  )
  await expect.element(page.getByTestId('placement-canvas')).toBeVisible()
  return screen
}

/**
 * A string must match the whole name, so that 'Resize' doesn't also find a longer label, while a
 * pattern decides for itself how much it matches.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: typeof name === 'string' })
const tab = (name: string | RegExp) => page.getByRole('tab', { name })
const field = (name: string) => page.getByLabelText(name, { exact: true })

test('a part is found, moved with keys and numbers, and the layout saved', async ({ core }) => {
  const project = await drawnProject(core)
  await open(project)
  await button('Arrange').click()
  await field('Search placement parts').fill('r5')
  await button(/^R5/).click()
  await expect.element(field('X · mm')).toHaveValue('115.5')
  expect(await seriousProblems()).toEqual([])

  // The two nudges add up to 1.5 mm, 115.5 → 117, the one with Shift being the larger.
  await userEvent.keyboard('v{ArrowRight}{Shift>}{ArrowRight}{/Shift}')
  await expect.element(field('X · mm')).toHaveValue('117')
  await expect.element(page.getByText(/^R5 at X 117 mm, Y /)).toHaveRole('status')
  // A decimal comma has to be understood: 116,25 is typed and 116.25 comes back.
  await field('X · mm').fill('116,25')
  await userEvent.keyboard('{Control>}z{/Control}') // belongs to the field
  // Filled in again because the undo before it may have changed the text; only Enter then takes
  // the value over.
  await field('X · mm').fill('116,25')
  await userEvent.keyboard('{Enter}')
  await expect.element(field('X · mm')).toHaveValue('116.25')
  // Focus has to return to the canvas, or the next keys would be typed into the field instead of
  // reaching the board.
  await expect.element(page.getByTestId('placement-canvas')).toHaveFocus()
  await userEvent.keyboard('r{Control>}z{/Control}')
  await expect.element(field('Rotation · degrees')).toHaveValue('90')

  await button('Lock position').click()
  // A locked part can't be moved by numbers either, so its field is disabled until it is unlocked.
  await expect.element(field('X · mm')).toBeDisabled()
  await button('Unlock').click()
  await button('Save layout').click()
  await expect.element(page.getByText(/^Layout saved\. The original PCB is unchanged/)).toBeVisible()
  await expect.element(page.getByText('Editing placement · Layout saved')).toBeVisible()
})

test('who chooses a part with the keyboard stays in sight below its details', async ({ core }) => {
  await open(await drawnProject(core))
  await button('Arrange').click()
  button(/^SW1/).element().focus()
  // The arrow goes from SW1 to the next entry, U1, and Enter chooses it. The details that then
  // appear push the list about, which must cost the entry neither its focus nor its place in view.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await expect.element(field('X · mm')).toBeInTheDocument()
  await expect.element(button(/^U1 ATtiny/)).toHaveFocus()
  await expect.element(button(/^U1 ATtiny/)).toBeInViewport({ ratio: 0.9 })
})

test('a draft that was only looked at isn’t called saved when one comes back to it', async ({ core }) => {
  const project = await drawnProject(core)
  // Twice, because the second visit finds a draft left by the first, and that one must still count
  // as untouched.
  for (let visit = 0; visit < 2; visit++) {
    const screen = await open(project)
    await expect.element(page.getByText('Editing placement · No changes yet')).toBeVisible()
    await screen.unmount()
  }
})

test('a part that is clicked opens its panel over the board, which stays where it is', async ({ core }) => {
  await open(await drawnProject(core))
  const canvas = page.getByTestId('placement-canvas').element() as HTMLCanvasElement
  /** The box around all that is painted, which is the board's. */
  const board = () => {
    // Reads the canvas pixel by pixel and returns the first and last painted column, then the
    // first and last painted row.
    const { width, height } = canvas
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height)
    // A pixel takes four bytes and the last is its opacity. With a width of 1000, pixel (2, 1) has
    // its opacity at 4 × 1002 + 3 = 4011; above 0 means something is painted there.
    const isPainted = (x: number, y: number) => data[4 * (y * width + x) + 3]! > 0
    const columns = Array.from({ length: width }, (_, x) => x)
    const rows = Array.from({ length: height }, (_, y) => y)
    const across = columns.filter((x) => rows.some((y) => isPainted(x, y)))
    const down = rows.filter((y) => columns.some((x) => isPainted(x, y)))
    return [across[0], across.at(-1), down[0], down.at(-1)]
  }
  // Takes the place of the canvas on the page together with the board's place on the canvas, so a
  // shift of either one shows.
  const seen = () => [JSON.stringify(canvas.getBoundingClientRect()), ...board()]
  await expect.element(button('Back to PCB')).toBeEnabled() // the draft is there
  // Before anything is painted there is no first column, so this polls until the board is drawn
  // with some room to its left. Comparing earlier would take an empty canvas as the starting
  // point.
  await expect.poll(() => board()[0]).toBeGreaterThan(0)
  const before = seen()
  const inspector = page.getByRole('complementary', { name: 'Placement inspector' })
  const middle = { x: canvas.clientWidth / 2, y: canvas.clientHeight / 2 }
  await userEvent.click(canvas, { position: middle })
  await expect.element(inspector).toBeVisible()
  // The panel has to lie over the canvas; if it took room from it, the canvas would shrink or the
  // board be fitted anew.
  expect(seen()).toEqual(before)

  // Two fingers only zoom, though the first one touches the part.
  await button('Collapse placement inspector').click()
  const { left, top } = canvas.getBoundingClientRect()
  // The spread doubles from 100 to 200, hence the 200% expected next. The inspector was collapsed
  // before, so finding it open afterwards would mean the touch had counted as a click.
  await spreadFingers({ x: left + middle.x + 50, y: top + middle.y }, 100, 200)
  await expect.element(page.getByText('200%')).toBeVisible()
  expect(inspector.query()).toBeNull()

  // It opens at the other side when it would cover the part.
  await button('Fit board').click()
  await expect.element(page.getByText('100%')).toBeVisible()
  // The drag ends 150 pixels from the right edge of the canvas, where an inspector on its usual
  // side would cover the part.
  const [start, end] = [left + middle.x + 50, left + canvas.clientWidth - 150]
  // One `pointerId` ties the three events into a single drag. They are made without `bubbles`, so
  // the canvas has to listen for them itself.
  const drag = (type: 'down' | 'move' | 'up', clientX: number) =>
    canvas.dispatchEvent(new PointerEvent(`pointer${type}`, { clientX, clientY: top + middle.y, pointerId: 1 }))
  drag('down', start)
  drag('move', end)
  drag('up', end)
  await expect.element(inspector).toBeVisible()
  // The whole panel must lie to the left of the point where the part was dropped.
  expect(inspector.element().getBoundingClientRect().right).toBeLessThan(end)
})

test('another size of the board is shown before it is taken', async ({ core }) => {
  await open(await drawnProject(core))
  await button('Resize').click()
  // A width of 2500 is refused: Enter puts the board's own 46 back into the field instead of
  // proposing a preview.
  await field('Width · mm').fill('2500')
  await userEvent.keyboard('{Enter}')
  await expect.element(field('Width · mm')).toHaveValue('46')
  await field('Width · mm').fill('60')
  await button('Preview resize').click()
  await expect.element(page.getByText('Preview — not applied · Resize board')).toBeVisible()
  // Nothing can be saved while a preview waits, as it is not yet part of the draft.
  await expect.element(button('Save layout')).toBeDisabled()
  expect(await seriousProblems()).toEqual([])

  // Escape discards the preview, so the size on show is the old one again. The second round then
  // takes the same resize over with the button.
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByText(/46 × 28 mm/)).toBeVisible()
  await tab('Board').click()
  await field('Width · mm').fill('60')
  await button('Preview resize').click()
  await button('Use this layout').click()
  await expect.element(page.getByText(/60 × 28 mm/)).toBeVisible()
})

test('a part gets another footprint, whose pads take over its nets', async ({ core }) => {
  await open(await drawnProject(core))
  await button('Arrange').click()
  await button(/^R5/).click()
  await button('Compare replacement footprint…').click()
  // Only those that suit the part are offered at first, 25 out of the 42 that the library holds.
  await expect.element(page.getByText('25 of 42 footprints')).toBeVisible()
  await field('Search footprint library').fill('resistor 08')
  await button('Choose Resistor 0805').click()
  await expect.element(page.getByRole('cell', { name: '/RESET' })).toBeVisible()
  expect(await seriousProblems()).toEqual([])
  // Switches the filter off, as SOT-23-5 isn't among the matching ones and couldn't be chosen
  // otherwise.
  await field('Matching numbered pads only').click()
  await field('Search footprint library').fill('sot-23-5')
  await button('Choose SOT-23-5').click()
  await expect.element(page.getByText(/^Pad numbers differ\./)).toBeVisible()
  // With pad numbers that differ, the nets have no sure place to go, so no preview is offered
  // until a matching footprint is chosen again.
  await expect.element(button('Preview pad change')).toBeDisabled()
  await field('Search footprint library').fill('0805')
  await button('Choose Resistor 0805').click()
  await button('Preview pad change').click()
  await expect.element(page.getByText(/^Footprint: .*R_0603_1608Metric → .*R_0805_2012Metric$/)).toBeVisible()
  await button('Use this layout').click()
  await tab('Parts').click()
  await expect.element(page.getByText(/R_0805_2012Metric · Front/)).toBeVisible()
})

test('beside the chat, an example takes the place of the draft once the user agrees', async ({ core }) => {
  // `false` mounts the classic layout, the one with the strip, the footer and the example boards
  // used below.
  await open(await drawnProject(core), false)
  await button('Review next finding →').click()
  await expect.element(tab(/^Checks/)).toHaveAttribute('aria-selected', 'true')
  // The first finding concerns a single part, and stepping to it selects that part as well as
  // opening the checks.
  await expect.element(page.getByText('1 selected')).toBeVisible()
  await tab('Board').click()
  await page.getByText('Open another source or example').click()
  await field('Example board').selectOptions('Connectors & cutout')
  // The draft is untouched, so the milder wording appears, but the user is asked all the same.
  await expect.element(page.getByText(/^The current layout will be replaced\./)).toBeVisible()
  expect(await seriousProblems()).toEqual([])
  await button('Open selected file').click()
  await expect.element(page.getByText('constraint-board')).toBeVisible()
  // An example has not been stored in the project yet, so it counts as unsaved as soon as it
  // opens.
  await expect.element(page.getByText('Unsaved draft')).toBeVisible()
})

test('on a phone, too, one is warned when the device keeps no copy of what isn’t saved', async ({ core }) => {
  await page.viewport(390, 844)
  await open(await drawnProject(core))
  // Storage may fail only after the draft has loaded; otherwise the test would be about opening,
  // not about keeping edits.
  await expect.element(button('Back to PCB')).toBeEnabled() // the draft is there
  const fail = () => {
    throw new DOMException('Full', 'QuotaExceededError')
  }
  // All three ways to the device's storage are cut off: opening a database, using one already
  // open, and local storage. Patching the prototypes also reaches objects that the page created
  // earlier.
  vi.spyOn(IDBFactory.prototype, 'open').mockImplementation(fail)
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(fail)
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(fail)
  await button('Arrange').click()
  await field('Search placement parts').fill('r5')
  await button(/^R5/).click()
  // The nudge makes an edit, and with it something that a recovery copy would have to keep.
  await userEvent.keyboard('v{ArrowRight}')
  // Being in the document isn't enough: on a screen 390 pixels wide the warning must really be
  // visible, not pushed out of view by the open panel.
  await expect.element(page.getByRole('alert').getByText(/^Recovery unavailable/)).toBeInViewport({ ratio: 0.9 })
  vi.restoreAllMocks()
})
