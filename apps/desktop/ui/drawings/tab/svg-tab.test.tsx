import type { ReactNode } from 'react'
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { test } from '../../../../../tests/page-running-core.ts'
import type { TestCore } from '../../../../../tests/core-process.ts'
import pcb from '../../../../core/src/board/fixtures/lamp.kicad_pcb?raw'
import { browserHost } from '../../../bridge/adapters.ts'
import { type AppHost, nullHost } from '../../../bridge/contract/app-host.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { RootBoardPreview } from '../previews/root-board-preview.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { PcbTab, SchematicTab } from './svg-tab.tsx'

beforeEach(async () => {
  useUiStore.setState({ ...useUiStore.getInitialState(), canvasMode: true }, true)
  await page.viewport(960, 600)
})

/** A project with the lamp's board, open on a screen. */
async function openLamp(core: TestCore, screen: (projectId: string) => ReactNode, host: Partial<AppHost> = {}) {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, 'board.kicad_pcb', pcb)
  useUiStore.getState().setActiveProject(id)
  await render(
    <div className="zq-canvas-main h-screen">
      <CoreProvider client={client} host={{ ...nullHost, ...host }}>
        {screen(id)}
      </CoreProvider>
    </div>,
  )
  return { client, id, draftKey: `__new__:${id}` }
}

const button = (name: string) => page.getByRole('button', { name })
const drawing = page.getByRole('group', { name: 'Drawing canvas' })
const CORNER = { x: 4, y: 4 } // with no part below

test('the drawing follows the saved board, and stays where the user looks', async ({ core }) => {
  const { client, id } = await openLamp(core, () => <PcbTab />)
  await expect.element(page.getByText('Preview matches PCB')).toBeVisible()
  await button('Zoom in').click()
  await button('Zoom in').click()
  await expect.element(page.getByText('156%')).toBeVisible()
  const before = await client.readFile(id, 'renders/pcb.svg')
  const place = () => drawing.element().getBoundingClientRect().toJSON() as object
  const seen = place()

  const labels: string[] = []
  const status = page.getByText(/preview/i).element()
  const watch = new MutationObserver(() => labels.push(status.textContent))
  watch.observe(status, { characterData: true, childList: true, subtree: true })
  await client.writeFile(id, 'board.kicad_pcb', pcb.replace('"R1"', '"R77"'))
  await vi.waitFor(async () => expect(await client.readFile(id, 'renders/pcb.svg')).not.toBe(before))
  await expect.element(page.getByText('Preview matches PCB')).toBeVisible()
  watch.disconnect()
  expect(labels).toContain('Updating preview…')
  expect(place()).toEqual(seen)
})

test('a place of the board can be asked about, and Escape takes it back', async ({ core }) => {
  const { id, draftKey } = await openLamp(core, () => <PcbTab />)
  await drawing.click({ position: CORNER })
  const tools = page.getByRole('toolbar', { name: 'Selected drawing location' })
  await expect.element(tools).toHaveTextContent(/^-?\d+\.\d, -?\d+\.\d mm/)
  await userEvent.keyboard('{Escape}')
  await expect.element(tools).not.toBeInTheDocument()

  await page.viewport(640, 600) // the tools don't fit beside their place
  await drawing.click({ position: { x: drawing.element().getBoundingClientRect().width * 0.7, y: CORNER.y } })
  const frame = page.getByRole('group', { name: /^Drawing viewport/ }).element()
  await expect
    .poll(() => tools.element().getBoundingClientRect().right)
    .toBeLessThanOrEqual(frame.getBoundingClientRect().right)
  await button('Ask about this').click()
  await expect.element(tools).not.toBeInTheDocument()
  const { drafts, draftBoardContexts } = useUiStore.getState()
  expect(drafts[draftKey]).toBe('Explain the selected PCB location and what I should check there.')
  expect(draftBoardContexts[draftKey]).toMatchObject([{ projectId: id, label: 'PCB / Selected location' }])
  expect(draftBoardContexts[draftKey]?.[0]?.instruction).toContain('"coordinateSystem":"kicad-pcb-mm"')
})

test('a missing schematic can be looked for, imported or made with the agent', async ({ core }) => {
  const { draftKey } = await openLamp(core, () => <SchematicTab />, {
    pickFile: async () => ['/home/ada/lamp.kicad_sch'],
  })
  await expect.element(page.getByText('Add a schematic')).toBeVisible()
  await button('Find with agent').click()
  await button('Find with agent').click()
  await button('Import schematic').click()
  await expect.poll(() => useUiStore.getState().drafts[draftKey]?.split('\n\n')).toHaveLength(2)
  const { drafts, attachments } = useUiStore.getState()
  expect(drafts[draftKey]).toMatch(/^Find the matching native schematic for this project.*\n\nImport the attached/)
  expect(attachments[draftKey]).toEqual([
    { path: '/home/ada/lamp.kicad_sch', mime: 'text/plain', label: 'lamp.kicad_sch' },
  ])
})

test('a browser, in which no files can be picked, offers the other ways to a schematic', async ({ core }) => {
  await openLamp(core, () => <SchematicTab />, browserHost)
  await expect.element(button('Generate with agent')).toBeVisible()
  expect(button('Import schematic').query()).toBeNull()
})

test('layers are shown and hidden, also with the keyboard alone', async ({ core }) => {
  await openLamp(core, (projectId) => <RootBoardPreview projectId={projectId} mode="layers" onShowDrawing={() => {}} />)
  const first = page.getByRole('checkbox', { name: 'Top copper' })
  await expect.element(first).toBeChecked()
  await expect.element(page.getByRole('checkbox', { name: 'Top solder mask' })).not.toBeChecked() // all at once are a haze
  const boxes = page.getByRole('checkbox').elements() as HTMLInputElement[]
  ;(first.element() as HTMLElement).focus()
  for (const box of boxes) {
    await expect.element(box).toHaveFocus()
    await userEvent.keyboard(box.checked ? ' {ArrowDown}' : '{ArrowDown}')
  }
  await expect.element(page.getByText('All layers hidden. Select a layer to show it.')).toBeVisible()
  await button('Show all').click()
  await expect.element(first).toBeChecked()
})
