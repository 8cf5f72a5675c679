import type { ReactNode } from 'react'
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import pcb from '../../../../core/samples/projects/USB timer/board.kicad_pcb?raw'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { inspectPcbParts } from '../../../data/inspections/pcb-inspection.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { PcbTab } from '../tab/svg-tab.tsx'
import { keptEdit } from '../positioning/kept-edit.ts'
import { parseSvgViewBox } from '../viewer/svg-geometry.ts'
import { NativePartTools } from './native-part-tools.tsx'

beforeEach(async () => {
  useUiStore.setState({ ...useUiStore.getInitialState(), canvasMode: true }, true)
  await page.viewport(1280, 720)
})

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const picker = page.getByRole('combobox', { name: 'Select nearby PCB component' })
const target = page.getByRole('button', { name: /^Drag C1 position target/ })
const dialog = page.getByRole('dialog', { name: 'Component position' })

test('a part is moved on the drawing, and the last move taken back', async ({ core }) => {
  const { client, projectId, read } = await drawnProject(core, 'render_pcb_svg')
  const before = await read('renders/pcb.svg')
  const placeOfC1 = async () => {
    const [part] = (await inspectPcbParts(client, projectId, { reference: 'C1' })).parts
    return [part?.x, part?.y]
  }
  const screen = (view: ReactNode) => (
    <CoreProvider client={client}>
      <main className="zq-canvas-main h-screen">{view}</main>
    </CoreProvider>
  )
  const { rerender } = await render(screen(<PcbTab />))
  await expect.element(page.getByText('Preview matches PCB')).toBeVisible()
  const canvas = page.getByRole('group', { name: /^Drawing canvas/ })
  const box = parseSvgViewBox(before)!
  const drawn = canvas.element().getBoundingClientRect()
  await canvas.click({
    position: { x: ((115.5 - box.x) / box.width) * drawn.width, y: ((79.5 - box.y) / box.height) * drawn.height },
  })
  await button('Parts').click()
  await picker.selectOptions('C1')
  const [x, y] = await placeOfC1()

  target.element().focus()
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{Shift>}{ArrowDown}{/Shift}')
  await expect.element(dialog).toHaveTextContent(`Preview · Not saved · X ${x! + 0.2} mm · Y ${y! + 0.01} mm`)
  expect(Object.values(useUiStore.getState().projectExitBlocks)).toMatchObject([{ projectId }])
  expect(await seriousProblems()).toEqual([])
  expect(await placeOfC1()).toEqual([x, y])

  // It waits while another view of the board is looked at.
  await rerender(screen(null))
  await rerender(screen(<PcbTab />))
  await button('C1').click()
  await expect.element(dialog).toHaveTextContent(`Preview · Not saved · X ${x! + 0.2} mm · Y ${y! + 0.01} mm`)

  // Neither a click beside it nor an agent's work on other parts puts an end to it.
  await canvas.click({ position: { x: 5, y: 5 } })
  await expect.element(dialog).toHaveTextContent('Apply or discard the proposed position for C1.')
  const placements = [{ reference: 'R1', position: { x: 100, y: 70 }, rotation: 0 }]
  await client.callTool('pcb_place', { projectId, placements, staleCopper: 'keep' })
  await button('Reload part').click()
  await expect.element(dialog).toHaveTextContent(`Preview · Not saved · X ${x! + 0.2} mm · Y ${y! + 0.01} mm`)

  await button('Apply position').click()
  await expect.element(dialog).toHaveTextContent('C1 position saved.')
  await expect.element(button('Apply position')).toHaveFocus()
  expect(await placeOfC1()).toEqual([x! + 0.2, y! + 0.01])
  await vi.waitFor(async () => expect(await read('renders/pcb.svg')).not.toBe(before))

  await button('Revert last position').click() // once the drawing has followed
  await expect.element(dialog).toHaveTextContent('C1 previous position restored.')
  expect(await placeOfC1()).toEqual([x, y])
  await expect.element(button('Revert last position')).not.toBeInTheDocument()

  // Whoever leaves while it is being saved finds nothing unfinished afterwards.
  await button('Rotate 90°').click()
  await button('Apply position').click()
  await rerender(screen(null))
  await expect.poll(() => keptEdit(projectId)).toBeUndefined()
})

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
  const { manifestSha256 } = await client.inspectBoardSources(projectId)
  const board = { sourceId: 'sensor', manifestSha256: manifestSha256! }
  useUiStore.setState({ activeProjectId: projectId })
  const onMoved = vi.fn<(point: object) => void>()
  await render(
    <CoreProvider client={client}>
      <NativePartTools
        {...{ projectId, board, onMoved }}
        point={{ x: 115.5, y: 79.5 }}
        box={null}
        canPosition
        openAbove={false}
        onMutationBusyChange={() => {}}
      />
    </CoreProvider>,
  )
  await button('Parts').click()
  await picker.selectOptions('C1')
  await button('Rotate 90°').click()
  await dialog.getByText('Position & rotation').click()
  await dialog.getByRole('spinbutton', { name: 'X (mm)' }).fill('115,25')
  await expect.element(dialog).toHaveTextContent('Preview · Not saved · X 115.25 mm')

  const callTool = vi.spyOn(client, 'callTool').mockRejectedValueOnce(new Error('The board has changed.'))
  await button('Apply position').click()
  await expect.element(dialog.getByRole('alert')).toHaveTextContent(/^Could not apply.*The board has changed\.$/)
  await expect.element(dialog).toHaveTextContent('Preview · Not saved')
  callTool.mockRestore()

  await button('Apply position').click()
  await expect.element(dialog).toHaveTextContent('C1 position saved.')
  const { parts } = await inspectPcbParts(client, projectId, { reference: 'C1' }, board)
  expect(parts).toMatchObject([{ x: 115.25, rotation: 180 }])
  expect(onMoved).toHaveBeenCalledWith({ x: parts[0]?.x, y: parts[0]?.y })
})
