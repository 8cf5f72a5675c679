/*
 * Runs the part tools in a real browser against a running core, so that a move made on the drawing
 * is checked in the saved board as well. The tests share one path: choose C1, preview a new
 * position, then apply, discard or revert it. `drawnBoard` sets up the project and the PCB tab for
 * the first two; the third builds a member board and renders the tools without a drawing.
 * `placeOfC1` asks the core where the part stands, which tells a preview from a saved move.
 */
import type { ReactNode } from 'react'
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import pcb from '../../../../core/samples/projects/USB timer/board.kicad_pcb?raw'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { inspectPcbParts } from '../../../data/inspections/pcb-inspection.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { PcbTab } from '../tab/svg-tab.tsx'
import { partEditView } from '../positioning/part-edit.ts'
import { usePartEditing } from '../positioning/part-editing.ts'
import { parseSvgViewBox } from '../viewer/svg-geometry.ts'
import { NativePartTools } from './native-part-tools.tsx'

// The second argument replaces the whole store instead of merging, so a project, finding or exit
// block left by one test can't reach the next.
beforeEach(async () => {
  useUiStore.setState({ ...useUiStore.getInitialState(), canvasMode: true }, true)
  await page.viewport(1280, 720)
})

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const picker = page.getByRole('combobox', { name: 'Select nearby PCB component' })
const target = page.getByRole('button', { name: /^Drag C1 position target/ })
const dialog = page.getByRole('dialog', { name: 'Component position' })

const bar = page.getByRole('toolbar', { name: 'Selected part' })

/** The USB timer's drawing, and how to point at a place of its board. */
async function drawnBoard(core: TestCore) {
  const project = await drawnProject(core, 'render_pcb_svg')
  const { client, projectId, read } = project
  // The provider stays mounted when `show(null)` takes the view away, so the client and its
  // connection outlive the drawing.
  const screen = (view: ReactNode) => (
    <CoreProvider client={client}>
      <main className="zq-canvas-main h-screen">{view}</main>
    </CoreProvider>
  )
  const { rerender } = await render(screen(<PcbTab />))
  // Parts can't be positioned until the preview matches the saved PCB, so nothing may be clicked
  // before this shows.
  await expect.element(page.getByText('Preview matches PCB')).toBeVisible()
  const canvas = page.getByRole('group', { name: /^Drawing canvas/ })
  const box = parseSvgViewBox(await read('renders/pcb.svg'))!
  return {
    ...project,
    show: (view: ReactNode) => rerender(screen(view)),
    // Takes board millimetres and turns them into pixels of the canvas by way of the viewBox. With
    // a box that starts at x 100 and is 50 wide, drawn 1000 px wide, x 115 lands at 300 px. The
    // size is measured at each click, as the layout may have changed.
    click: async (x: number, y: number) => {
      const drawn = canvas.element().getBoundingClientRect()
      const position = { x: ((x - box.x) / box.width) * drawn.width, y: ((y - box.y) / box.height) * drawn.height }
      await canvas.click({ position })
    },
    placeOfC1: async () => {
      const [part] = (await inspectPcbParts(client, projectId, { reference: 'C1' })).parts
      return [part?.x, part?.y]
    },
  }
}

const FINDING = {
  endpoint: '',
  sourceSha256: '',
  reportFingerprint: '',
  point: { x: 0, y: 0 },
  description: 'A short',
  itemDescription: 'Pad 1 of C1',
}

test('a part is selected, moved with the arrow keys and put back', async ({ core }) => {
  const { client, projectId, read, show, click, placeOfC1 } = await drawnBoard(core)
  const drawing = await read('renders/pcb.svg')
  const [x, y] = await placeOfC1()
  await click(x!, y!)
  await expect.element(target).toHaveFocus()

  // Escape takes back a move before it lets go of the part.
  await userEvent.keyboard('{ArrowRight}')
  // With a move pending, a click on another place doesn't select what lies there; the bar asks for
  // a decision on C1 instead.
  await click(122, 84)
  await expect.element(bar).toHaveTextContent('Apply or discard the proposed position for C1.')
  await userEvent.keyboard('{Escape}')
  await expect.element(bar).not.toHaveTextContent('Apply or discard')
  // The keys work on the target while it has the focus, so it is given back after the click
  // elsewhere.
  target.element().focus()

  // A plain arrow key moves by 0.1 mm and one with Shift by 0.01 mm: two to the right and one fine
  // step down give x + 0.2 and y + 0.01.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{Shift>}{ArrowDown}{/Shift}')
  await expect.element(bar).toHaveTextContent(`C1 · ${x! + 0.2}, ${y! + 0.01} mm`)
  await expect.element(page.getByRole('img', { name: 'C1 at its new place' })).toBeVisible()
  expect(await seriousProblems()).toEqual([])
  // The core still reports the old place: up to Enter the move is a preview.
  expect(await placeOfC1()).toEqual([x, y])

  // Neither a click on another part nor a look at another view puts an end to it.
  await click(122, 84)
  await expect.element(bar).toHaveTextContent('Apply or discard the proposed position for C1.')
  await show(null)
  await show(<PcbTab />)
  await expect.element(bar).toHaveTextContent('Apply or discard the proposed position for C1.')

  target.element().focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(bar).toHaveTextContent('C1 moved')
  expect(await placeOfC1()).toEqual([x! + 0.2, y! + 0.01])
  // The new drawing comes some time after the move is saved, so it is read repeatedly until it
  // differs from the one read at the start.
  await vi.waitFor(async () => expect(await read('renders/pcb.svg')).not.toBe(drawing))

  await show(null) // as on the way to the checks
  await show(<PcbTab />)
  // The editing state is found by base URL and project, outside the component, which is why the
  // test can open the popover on C1 from here.
  const edit = partEditView(client.baseUrl, { projectId })
  edit.setState({ place: { x: x!, y: y! }, reference: 'C1', tools: 'parts' })
  await expect.element(dialog.getByRole('button', { name: 'Revert last position' })).toBeVisible()
  useUiStore.getState().openRootFinding({ ...FINDING, projectId })
  await expect.element(dialog).not.toBeInTheDocument() // it would lie over what was found
  await expect.element(bar.getByRole('button', { name: 'Revert last position' })).toBeVisible()
  // Undo takes the same way back as the button: C1 returns to the coordinates read at the start.
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.element(bar).toHaveTextContent('C1 is back')
  expect(await placeOfC1()).toEqual([x, y])
})

test('a part near a place is moved by numbers, as long as it stands where it was', async ({ core }) => {
  const { client, projectId, click, placeOfC1 } = await drawnBoard(core)
  const [x, y] = await placeOfC1()
  await click(115.5, 79.5)
  await button('Parts').click()
  await picker.selectOptions('C1')
  await dialog.getByText('Position & rotation').click()
  await dialog.getByRole('spinbutton', { name: 'X (mm)' }).fill(String(x! + 1))
  await expect.element(dialog).toHaveTextContent(`Preview · Not saved · X ${x! + 1} mm · Y ${y} mm`)
  // An unsaved preview registers a block against leaving its project.
  expect(Object.values(useUiStore.getState().projectExitBlocks)).toMatchObject([{ projectId }])

  const placements = [{ reference: 'R1', position: { x: 100, y: 70 }, rotation: 0 }]
  // This changes the board file under the open preview but leaves C1 where it was, so reloading
  // keeps the proposed X.
  await client.callTool('pcb_place', { projectId, placements, staleCopper: 'keep' }) // an agent's work on another part
  await button('Reload part').click()
  await expect.element(dialog).toHaveTextContent(`Preview · Not saved · X ${x! + 1} mm`)
  await button('Discard preview').click()
  await expect.element(dialog).toHaveFocus()
  expect(await placeOfC1()).toEqual([x, y])
})

// The tools get a `board` here, so reads and moves go to the board in `sensor` instead of one at
// the project's root.
test('a part of a member board is moved there, and only on the board that was seen', async ({ core }) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id: projectId } = await client.createProject('Station')
  const path = 'sensor/board.kicad_pcb'
  await client.writeFile(projectId, path, pcb)
  const manifest = {
    contract: 'tallvine.assembly.v1',
    sources: [{ id: 'sensor', name: 'Sensor', location: 'project', directory: 'sensor' }],
    instances: [{ id: 'sensor-1', sourceId: 'sensor', name: 'Sensor' }],
  }
  await client.writeFile(projectId, 'tallvine.assembly.json', JSON.stringify(manifest))
  // The hash stands for the manifest as it was read, and goes along with the source id in each
  // request for this board. The manifest has to be written first.
  const { manifestSha256 } = await client.inspectBoardSources(projectId)
  const board = { sourceId: 'sensor', manifestSha256: manifestSha256! }
  useUiStore.setState({ activeProjectId: projectId })
  // No drawing is rendered, so `box` is null and the popover gets no marker; `canPosition` is set
  // by hand, as there is no preview to wait for.
  const Tools = () => {
    const editing = usePartEditing({ projectId, board, canPosition: true })
    return <NativePartTools editing={editing} box={null} openAbove={false} />
  }
  // Project and board together must match those given to `usePartEditing`, or the place would be
  // set in another view's state.
  const edit = partEditView(client.baseUrl, { projectId, board })
  edit.setState({ place: { x: 115.5, y: 79.5 } })
  await render(
    <CoreProvider client={client}>
      <Tools />
    </CoreProvider>,
  )
  await button('Parts').click()
  await picker.selectOptions('C1')
  await button('Rotate 90°').click()
  await dialog.getByText('Position & rotation').click()
  // A decimal comma is accepted: "115,25" is read as 115.25.
  await dialog.getByRole('spinbutton', { name: 'X (mm)' }).fill('115,25')
  await expect.element(dialog).toHaveTextContent('Preview · Not saved · X 115.25 mm')

  // Just the next call fails, so nothing else may call a tool before "Apply position". The preview
  // outlives the failure and can be applied again.
  const callTool = vi.spyOn(client, 'callTool').mockRejectedValueOnce(new Error('The board has changed.'))
  await button('Apply position').click()
  await expect.element(dialog.getByRole('alert')).toHaveTextContent(/^Could not apply.*The board has changed\.$/)
  await expect.element(dialog).toHaveTextContent('Preview · Not saved')
  callTool.mockRestore()

  await button('Apply position').click()
  await expect.element(dialog).toHaveTextContent('C1 position saved.')
  const { parts } = await inspectPcbParts(client, projectId, { reference: 'C1' }, board)
  expect(parts).toMatchObject([{ x: 115.25, rotation: 180 }])
  // The chosen place follows the part to its saved position, away from the 115.5, 79.5 set above.
  expect(edit.getState().place).toEqual({ x: parts[0]?.x, y: parts[0]?.y })
})
