/*
 * Drives the export screen in a browser against a stubbed core. open() renders the screen and
 * answers its requests from the fixtures and from the variables order and boards, while calls
 * collects the tool runs. beforeEach resets these variables, so a test that needs another answer
 * must set it before open(). Elements are found by role and visible text, so a change of wording
 * on the screen shows up here.
 */
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ExportFiles } from './export-files.tsx'

/**
 * The first three are what canMakePackage requires. export_bom isn't needed here, as
 * fileExportChoices lists it whatever the manifest says.
 */
const TOOLS = ['export_gerbers', 'export_drill', 'export_zip', 'export_pos', 'export_stencil', 'export_laser_stencil']
const PCB = { path: 'board.kicad_pcb', size: 9, mtime: '2026-01-01T00:00:00.000Z' }
/**
 * The first three answers belong together: exportGerberPackage takes a.gbr and a.drl from the
 * first two and expects gerbers/a.gbr and gerbers/a.drl in the ZIP. Renaming a file in one of them
 * alone makes the package fail.
 */
const RESULTS: Record<string, object> = {
  export_gerbers: { json: { files: ['exports/gerbers/a.gbr'], warnings: [{ message: 'The board has no outline.' }] } },
  export_drill: { json: { files: ['exports/gerbers/a.drl'] } },
  export_zip: { json: { files: ['gerbers/a.gbr', 'gerbers/a.drl'] } },
  export_pos: { json: {} },
  export_stencil: { isError: true, text: 'This board has no openings for solder paste.' },
}

let calls: { tool: string; args: Record<string, unknown> }[]
let order: object
/**
 * Either a plain object or a whole Response, for an answer with an error status.
 */
let boards: object

beforeEach(() => {
  // true replaces the whole state instead of merging into it, so a thickness chosen in one test
  // can't reach the next.
  useUiStore.setState(useUiStore.getInitialState(), true)
  useUiStore.getState().setActiveProject('p')
  calls = []
  boards = { mode: 'single', projectId: 'p', sources: [], manifestSha256: null }
  order = { ready: false, reasons: ['The board has not been checked.'], warnings: ['Old Gerbers'] }
})

async function open(tools = TOOLS) {
  const core = coreThat((request, body) => {
    // Only a POST to a tool matches; GET /tools/manifest falls through to its own answer below.
    const tool = /^POST \/tools\/(\w+)$/.exec(request)?.[1]
    if (tool) {
      calls.push({ tool, args: (body as { args: Record<string, unknown> }).args })
      return { result: RESULTS[tool] }
    }
    if (request === 'GET /tools/manifest') return tools.map((name) => ({ name }))
    if (request === 'GET /projects/p') return { id: 'p', name: 'Lamp', path: '/lamp', manifest: {}, files: [PCB] }
    if (request === 'GET /projects/p/order') return order
    if (request.includes('/files/')) return new Response('(kicad_pcb)')
    // Requests that matched nothing above get the board list, so a new request of the screen would
    // receive it too. A Response body can be read once, hence the clone for repeated requests.
    return boards instanceof Response ? boards.clone() : boards
  })
  // The screen fills its parent's height, so the parent needs one for the checks of what is in the
  // viewport.
  await render(
    <main className="h-screen">
      <ExportFiles projectId="p" />
    </main>,
    core.options,
  )
}

/**
 * Without exact, a name would also match buttons that merely contain it.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })

test('a package is made of the saved board and offered for download, whatever the order lacks', async () => {
  await open()
  const gate = page.getByRole('region', { name: 'Before ordering' })
  await expect.element(gate).toHaveTextContent('Not ready to orderThe board has not been checked.')
  expect(gate.element().textContent).not.toContain('Old Gerbers')
  await button('Create Gerber package').click()
  await expect.element(page.getByText(/^Gerber package saved · 2 files/)).toBeInViewport()
  // The export disables this button while it runs, and the keyboard user must still be on it
  // afterwards.
  await expect.element(button('Create Gerber package')).toHaveFocus()
  await expect.element(page.getByRole('note')).toHaveTextContent('Export notes · 1The board has no outline.')
  await expect.element(button('Download Lamp-gerbers.zip')).toBeEnabled()
  expect(calls.map(({ tool }) => tool)).toEqual(['export_gerbers', 'export_drill', 'export_zip'])
})

test('a stencil that the tool refuses is no success, and keeps the thickness that was chosen', async () => {
  await open()
  await page.getByRole('radio', { name: /^3D stencil/ }).click()
  await page.getByRole('combobox', { name: 'Stencil thickness' }).selectOptions('0.20 mm')
  await button('Export stencil').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('This board has no openings for solder paste.')
  expect(page.getByText(/saved under/).query()).toBeNull()
  // The option's text "0.20 mm" must arrive as the number 0.2, in a single call.
  expect(calls).toEqual([{ tool: 'export_stencil', args: { thicknessMm: 0.2 } }])
})

test('placements are found from the help for assembled orders', async () => {
  await open()
  await page.getByText('What do I need for an assembled order?').click()
  // This only selects the format; nothing is exported until the next click.
  await button('Choose placement export').click()
  await expect.element(page.getByRole('radio', { name: /^Pick and place/ })).toBeChecked()
  await button('Export placements').click()
  await expect.element(page.getByText('Pick and place saved under exports/.')).toBeVisible()
})

test('without all three exporters there is no package, and the screen says so', async () => {
  await open(TOOLS.filter((name) => name !== 'export_zip'))
  await expect.element(page.getByText(/^This core must provide Gerber, drill and ZIP exporters/)).toBeVisible()
  await expect.element(button('Create Gerber package')).toBeDisabled()
})

test('a list of boards that can’t be read is named, with what is wrong with it', async () => {
  const message = 'tallvine.assembly.json can’t be read: it is empty.'
  boards = new Response(JSON.stringify({ error: { code: 'unreadable', message } }), { status: 422 })
  await open()
  await expect.element(page.getByText(message)).toBeVisible()
  await expect.element(button('Retry source check')).toBeEnabled()
  await expect.element(button('Create Gerber package')).toBeDisabled()
})

test('in a low window, the row of the other formats stays in sight when it unfolds', async () => {
  // 330 pixels are too low for the unfolded list, so the browser has to scroll.
  await page.viewport(720, 330)
  await open()
  const row = page.getByText('More formats')
  await row.click()
  await expect.element(page.getByRole('radio', { name: /^Pick/ })).toBeVisible()
  await expect.element(row).toBeInViewport()
})
