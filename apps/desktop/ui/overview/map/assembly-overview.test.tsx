/*
 * Exercises the map of a project's boards in a browser page, against the core service that the
 * core fixture provides. The helper project writes two board files and a declaration, then hands
 * back show, which a test may call again or with another client. Rendered cards are found by
 * locators that look them up anew at each use, so they outlive a remount. Choices and places live
 * in the UI store, outside the rendered tree, and are reset before each test.
 */
import { beforeEach, expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { spreadFingers } from '../../../../../tests/fingers.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import pcb from '../../../../core/samples/projects/USB timer/board.kicad_pcb?raw'
import schematic from '../../../../core/samples/projects/USB timer/board.kicad_sch?raw'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useKeptBoardChoice } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ProjectOverview } from '../summary/project-overview.tsx'

// The store outlives a rendered tree, so places or an open board from one test would reach the
// next. The true replaces the whole state instead of merging into it. Some tests press at fixed
// client coordinates, hence the fixed window size.
beforeEach(async () => {
  useUiStore.setState({ ...useUiStore.getInitialState(), canvasMode: true }, true)
  await page.viewport(1280, 720)
})

/**
 * Connections point to instances and instances to sources, each by id. Tests that redeclare spread
 * over this object and replace whole lists, so a changed list must repeat the entries it keeps.
 */
const declaration = {
  contract: 'tallvine.assembly.v1',
  sources: [
    { id: 'timer', name: 'Timer', location: 'project', directory: 'timer' },
    { id: 'lamp', name: 'Lamp', location: 'project', directory: 'lamp' },
  ],
  instances: [
    { id: 'left', sourceId: 'timer', name: 'Left timer' },
    { id: 'lamp-1', sourceId: 'lamp', name: 'Lamp' },
  ],
  connections: [
    {
      id: 'cable',
      name: 'Cable',
      a: { instanceId: 'left', connector: 'J1' },
      b: { instanceId: 'lamp-1', connector: 'J2' },
    },
  ],
}

/** A timer with its files, and a lamp that is only declared. */
async function project(core: TestCore) {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id: projectId } = await client.createProject('Timer and lamp')
  await client.writeFile(projectId, 'timer/board.kicad_pcb', pcb)
  await client.writeFile(projectId, 'timer/board.kicad_sch', schematic)
  await client.writeFile(projectId, 'tallvine.assembly.json', JSON.stringify(declaration))
  useUiStore.setState({ activeProjectId: projectId, workspaceArea: 'overview' })
  // Each call mounts a new tree over the same project, so whatever is still there after an unmount
  // was kept outside the components.
  const show = (by = client) =>
    render(
      <CoreProvider client={by}>
        <main className="zq-canvas-main h-screen">
          <Shown projectId={projectId} />
        </main>
      </CoreProvider>,
    )
  return { client, projectId, show }
}

/**
 * AssemblyOverview opens a saved board only while boardPicker is true, so this follows the store:
 * a change of workspaceArea switches between map and board without a new mount.
 */
function Shown({ projectId }: { projectId: string }) {
  useKeptBoardChoice()
  return <ProjectOverview projectId={projectId} boardPicker={useUiStore((ui) => ui.workspaceArea === 'boards')} />
}

const button = (name: string | RegExp) => page.getByRole('button', { name })
/**
 * The pattern reaches into the label as far as the source, since the toolbar of a selected board
 * carries the bare name too.
 */
const timer = button(/^Left timer\. Source/)
const lamp = button(/^Lamp\. Source/)
const tools = (name: string) => page.getByRole('toolbar', { name })
/**
 * The places saved under the first layout key, or an empty list when nothing was saved. A drag in
 * progress doesn't show up here, because it is kept in the component until the release.
 */
const places = () => Object.values(Object.values(useUiStore.getState().assemblyMapLayouts)[0] ?? {})

test('boards are chosen and arranged with the keyboard, and stay where they were put', async ({ core }) => {
  const { show } = await project(core)
  const { unmount } = await show()
  await expect.element(page.getByText('2 boards · 1 connection')).toBeVisible()
  await expect.element(button(/^Sources to review/)).toHaveTextContent('1')

  timer.element().focus()
  await userEvent.keyboard('{ArrowRight}')
  await expect.element(lamp).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  // Selecting with Enter moves the focus from the card into the board's toolbar. Escape has to
  // undo both steps: the focus returns to the card and the selection goes.
  await expect.element(tools('Lamp').getByRole('button', { name: 'Review updates' })).toHaveFocus()
  // Between the two lines that a card shows, its name tells the source as well.
  const problems = (await seriousProblems()).filter((problem) => !problem.startsWith('label-content-name-mismatch'))
  expect(problems).toEqual([])
  await userEvent.keyboard('{Escape}')
  await expect.element(lamp).toHaveFocus()
  await expect.element(lamp).toHaveAttribute('aria-pressed', 'false')

  // Alt stays held for both arrows and Shift for the second alone. From 290, 0 the plain step down
  // adds 1 to y and the step right with Shift adds 10 to x, which gives 300, 1.
  await userEvent.keyboard('{Alt>}{ArrowDown}{Shift>}{ArrowRight}{/Shift}{/Alt}')
  await expect.element(lamp).toHaveAttribute('transform', 'translate(300 1)')
  // Unmounting drops all component state, so the second mount can show 300, 1 only if the nudges
  // were stored.
  await unmount()
  await show()
  await expect.element(lamp).toHaveAttribute('transform', 'translate(300 1)')
  await button('Reset map layout').click()
  await expect.element(lamp).toHaveAttribute('transform', 'translate(290 0)')
  await expect.element(button('Fit')).toHaveFocus()
})

test('whether a board has an image isn’t told while the project can’t be read', async ({ core }) => {
  const { projectId, show } = await project(core)
  let isBroken = true
  const client = new CoreClient({
    baseUrl: core.url,
    token: core.token,
    // Only the request for the project itself fails. The others go through, so the map and its
    // cards appear while the list of images remains unknown. The flag is read at each request,
    // which lets the same client recover later.
    fetch: (url, init) =>
      isBroken && (url as string).endsWith(`/projects/${projectId}`)
        ? Promise.resolve(new Response('{}', { status: 500 }))
        : fetch(url, init),
  })
  await show(client)
  // The files are there but can't be listed, so the images are null. The caption for a board
  // without images needs an empty list and would claim something that nobody knows yet.
  await expect.element(timer).toHaveTextContent('Image unavailable')
  isBroken = false
  // Clearing the flag sends no request by itself. This write changes the project and gives the
  // page a reason to read it again.
  await client.writeFile(projectId, 'notes.md', 'Lamp')
  await expect.element(timer).not.toHaveTextContent('Image unavailable')
})

test('a drag moves a board, and Escape brings it back', async ({ core }) => {
  const { show } = await project(core)
  await show()
  // The events bubble from the card to the map, which handles them. They share one pointerId,
  // because a drag ignores moves and releases of other pointers.
  const press = (type: string, x: number, y: number) =>
    timer
      .element()
      .dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1, button: 0, clientX: x, clientY: y }))
  await expect.element(timer).toBeVisible()
  const element = timer.element() as SVGGElement
  element.setPointerCapture = element.releasePointerCapture = () => {} // only for pointers that the browser knows
  press('pointerdown', 300, 300)
  press('pointermove', 340, 300)
  await expect.element(timer).not.toHaveAttribute('transform', 'translate(0 0)')
  await userEvent.keyboard('{Escape}')
  await expect.element(timer).toHaveAttribute('transform', 'translate(0 0)')
  // Escape has already emptied the drag, so this late release finds nothing to finish and must not
  // store a place.
  press('pointerup', 340, 300)
  expect(places()).toEqual([])

  press('pointerdown', 300, 300)
  // One pixel is below the threshold of 4, so the press counts as a click: the card is selected
  // and no place is saved.
  press('pointermove', 301, 300)
  press('pointerup', 301, 300)
  expect(places()).toEqual([])
  await expect.element(timer).toHaveAttribute('aria-pressed', 'true')

  press('pointerdown', 300, 300)
  press('pointermove', 340, 320)
  press('pointerup', 340, 320)
  // The saved x and y are in units of the map and depend on the zoom, so just the source and the
  // unit are compared.
  expect(places()).toMatchObject([{ sourceId: 'timer', units: 'canvas-px' }])
})

test('two fingers zoom, also on a board, which stays between them', async ({ core }) => {
  const { show } = await project(core)
  await show()
  await expect.element(timer).toBeVisible()
  const middle = () => {
    const { x, y, width, height } = timer.element().getBoundingClientRect()
    return { x: x + width / 2, y: y + height / 2, width }
  }
  const before = middle()
  // The distance between the fingers grows from 100 to 200, so the card should become twice as
  // wide.
  await spreadFingers(before, 100, 200)
  await expect.poll(() => middle().width / before.width).toBeCloseTo(2, 1)
  // A precision of -1 allows a difference below 5 pixels. The fingers land on the card, yet its
  // saved place must not change.
  expect(middle().x).toBeCloseTo(before.x, -1)
  expect(places()).toEqual([])
})

test('a board stays open with its drawing and a question that is being written, as long as it is declared', async ({
  core,
}) => {
  const { client, projectId, show } = await project(core)
  await show()
  await timer.click()
  await tools('Left timer').getByRole('button', { name: 'Open board' }).click()
  await page.getByLabelText('More board tools').click()
  await button('PCB drawing & comments').click()
  const drawing = page.getByRole('group', { name: /^Drawing canvas/ })
  await expect.element(page.getByText('Preview matches saved PCB')).toBeVisible()
  await expect.element(page.getByText(/^\d+ parts · /)).toBeVisible()
  for (const name of ['Realistic', 'Drawing']) {
    await button(name).click()
    // The locator asks for the pressed state, so it matches only after the switch has happened,
    // and the focus must have survived that.
    await expect.element(page.getByRole('button', { name, pressed: true })).toHaveFocus()
  }

  const question = page.getByRole('textbox', { name: 'Board source comment' })
  await drawing.click({ position: { x: 6, y: 6 } })
  await button('Pin comment').click()
  await question.fill('Why so close to the edge?')
  // Escape closes the form but has to keep the draft, which the next opening shows again.
  await userEvent.keyboard('{Escape}')
  await button('Pin comment').click()
  await expect.element(question).toHaveValue('Why so close to the edge?')

  const declare = (declared: object) =>
    client.writeFile(projectId, 'tallvine.assembly.json', JSON.stringify({ ...declaration, ...declared }))
  const right = { id: 'right', sourceId: 'timer', name: 'Right timer' }
  // A second instance of the same source arrives while the question is being written. The board
  // must be renewed in place: a remount would take the focus out of the text field.
  await declare({ instances: [...declaration.instances, right] })
  await expect.element(page.getByText(/Shared by 2 boards/)).toBeVisible()
  await expect.element(question).toHaveFocus()
  await button('Save pin').click()
  await expect.element(page.getByRole('dialog')).toHaveTextContent('Why so close to the edge?')
  await button('Show on board').click()
  await expect.element(button('Comments · 1')).toBeVisible()

  await page.getByLabelText('Switch board').click()
  await button('← All boards').click()
  await expect.element(timer).toHaveFocus()
  const [bar, card] = [tools('Left timer').element(), timer.element()].map((each) => each.getBoundingClientRect())
  // The toolbar is centred on its card, give or take 5 pixels.
  expect(bar!.left + bar!.width / 2).toBeCloseTo(card!.left + card!.width / 2, -1)
  await tools('Left timer').getByRole('button', { name: 'Open board' }).click()

  // Comments belong to the source, not to an instance, and are asked for by the hash of the
  // current manifest, so it is read after the redeclaration.
  const { manifestSha256 } = await client.inspectBoardSources(projectId)
  const { comments } = await client.listComments(projectId, { sourceId: 'timer', manifestSha256: manifestSha256! })
  expect(comments).toMatchObject([{ anchor: { coordinateSystem: 'kicad-pcb-mm' } }])

  // The left timer is gone although its source is still used by the right one. The open board
  // stays on the screen with a notice until the user goes back.
  await declare({ instances: [right, declaration.instances[1]], connections: [] })
  await expect
    .element(page.getByRole('status').filter({ hasText: /^Project definition changed\. Return/ }))
    .toBeVisible()
  await page.getByLabelText('Switch board').click()
  await button('← All boards').click()
  await expect.element(button(/^Right timer\. Source/)).toBeVisible()
})

test('on a map of many boards, only those looked at from near are drawn line by line', async ({ core }) => {
  const { client, projectId, show } = await project(core)
  const square = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><path d="M1 1h7v7h-7z"/></svg>'
  await client.writeFile(projectId, 'timer/renders/pcb.svg', square)
  // All 30 boards share one source, so a single small file gives each card a picture.
  const instances = Array.from({ length: 30 }, (_, index) => ({
    id: `b${index}`,
    sourceId: 'timer',
    name: `B${index}`,
  }))
  await client.writeFile(
    projectId,
    'tallvine.assembly.json',
    JSON.stringify({ ...declaration, instances, connections: [] }),
  )
  const { container } = await show()
  const pictures = () => container.querySelectorAll('image').length
  // Seen from afar each card has one image, its pixel copy. A near card lays the drawing over it
  // as a second image, so between 31 and 39 images mean that one to nine boards are near.
  await expect.poll(pictures).toBe(30)
  // The click in an empty corner gives the canvas the focus, which the keys for zooming need.
  await page.getByRole('group', { name: /^Assembly canvas/ }).click({ position: { x: 4, y: 4 } })
  for (let step = 0; step < 10; step++) await userEvent.keyboard('+')
  await expect.poll(pictures).toBeGreaterThan(30)
  await expect.poll(pictures).toBeLessThan(40)
  await userEvent.keyboard('{Home}')
  await expect.poll(pictures).toBe(30)
})
