/*
 * Runs the review in a real browser page, for a project with one board, for an assembly and for a
 * project whose board sources can't be read. The first three tests work with a running core: they
 * change files or call tools through the client and wait until the page shows the result. The last
 * one uses made-up answers, because it needs routes that respond with 404. The UI store is shared
 * by all of them, so it is emptied after each test.
 */
import { afterEach, expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { captureAssemblySelection } from '../../../data/inspections/assembly.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ReviewUpdates } from './review-updates.tsx'

// The store outlives a rendered page; a kept choice or a chosen board would otherwise carry over
// into the next test.
afterEach(() =>
  useUiStore.setState({ activeProjectId: null, boardTab: 'pcb', keptOutputChoices: {}, assemblyBoardByProject: {} }),
)

/**
 * The name of a row is built from its cells, so only its beginning is matched; the rest changes
 * with the status.
 */
const row = (name: string) => page.getByRole('row', { name: new RegExp(`^${name}`) })
const button = (name: string) => page.getByRole('button', { name, exact: true })

test('an outdated drawing may be kept until it or the board changes again', async ({ core }) => {
  const { client, projectId, read } = await drawnProject(core, 'render_pcb_svg', 'render_glb')
  const pcb = await read('board.kicad_pcb')
  // Each note is added to the text read at the start, not to the last version, so an empty note
  // restores the file exactly.
  const change = (note: string) => client.writeFile(projectId, 'board.kicad_pcb', `${pcb}${note}`)
  await render(
    <CoreProvider client={client}>
      <ReviewUpdates />
    </CoreProvider>,
  )
  const drawing = row('PCB preview')
  await expect.element(drawing).toHaveTextContent('Preview matches saved PCB')
  // There is nothing to keep as long as the drawing matches.
  await expect.element(button('Keep saved version')).not.toBeInTheDocument()

  await change('\n')
  await expect.element(drawing).toHaveTextContent('PCB source changed')
  await drawing.getByRole('button', { name: 'Keep saved version' }).click()
  await expect.element(drawing).toHaveTextContent('Kept saved version')
  // The pressed button is gone by now, so the focus has to have moved to the group around it.
  await expect.element(page.getByRole('group', { name: 'Saved version choice for PCB preview' })).toHaveFocus()
  // The same change made the model outdated too, but keeping the drawing decides nothing for the
  // model: choices are made by kind.
  await expect.element(row('3D model').getByRole('button', { name: 'Keep saved version' })).toBeVisible()

  // Two line breaks instead of one make a third version of the PCB. The choice was made for the
  // second, so the button must return.
  await change('\n\n')
  await expect.element(drawing.getByRole('button', { name: 'Keep saved version' })).toBeVisible()
  // The original text makes the drawing match again without a new one being made, although the
  // file has just been written.
  await change('')
  await expect.element(drawing).toHaveTextContent('Preview matches saved PCB')
  await drawing.getByRole('button', { name: 'Open board' }).click()
  expect(useUiStore.getState()).toMatchObject({ workspaceArea: 'boards', boardTab: 'pcb' })
})

test('the review says what a drawing and a check have proven, and no more', async ({ core }) => {
  const { client, projectId, call, read } = await drawnProject(core)
  await render(
    <CoreProvider client={client}>
      <ReviewUpdates />
    </CoreProvider>,
  )
  const drawing = row('PCB preview')
  const sources = page.getByRole('region', { name: 'Design sources' })
  await expect.element(drawing).toHaveTextContent('Not generated')
  await expect.element(drawing).not.toHaveTextContent('Drawing generated')
  // A check without schematic parity says something about the PCB only, so the sources must still
  // count as not compared.
  await call('verify_drc', { schematicParity: false })
  await expect.element(page.getByText('PCB unchanged since DRC')).toBeInTheDocument()
  await expect.element(sources).toHaveTextContent('not compared')

  await call('render_pcb_svg')
  // Now with parity left at its default, which is what allows the page to call the sources
  // compared.
  await call('verify_drc')
  await expect.element(drawing).toHaveTextContent('Drawing generated from the saved PCB.')
  await expect.element(sources).toHaveTextContent('compared by the last check')
  // A single line break in the schematic is enough to end the comparison.
  await client.writeFile(projectId, 'board.kicad_sch', `${await read('board.kicad_sch')}\n`)
  await expect.element(sources).toHaveTextContent('not compared')
})

/**
 * Two instances share the sensor design, which makes it possible to tell the chosen copy from the
 * design. The display is declared as well, but the test never writes files for it.
 */
const STATION = {
  contract: 'tallvine.assembly.v1',
  sources: ['sensor', 'display'].map((id) => ({ id, name: id, location: 'project', directory: id })),
  instances: ['indoor', 'outdoor'].map((id) => ({ id, sourceId: 'sensor', name: id })),
}

test('an assembly is reviewed board by board, and the chosen copy of a board stays chosen', async ({ core }) => {
  const { client, projectId, call, read } = await drawnProject(core)
  await client.writeFile(projectId, 'sensor/board.kicad_pcb', await read('board.kicad_pcb'))
  for (const sheet of ['board.kicad_sch', 'power.kicad_sch'])
    await client.writeFile(projectId, `sensor/${sheet}`, await read(sheet))
  await client.writeFile(projectId, 'tallvine.assembly.json', JSON.stringify(STATION))
  // The manifest has to be written first, since the selection carries its hash.
  const outdoor = captureAssemblySelection(await client.inspectBoardSources(projectId), 'outdoor')
  // Must happen before the page is rendered, because the scope reads the stored board only once,
  // on mount.
  useUiStore.getState().setAssemblyBoard(outdoor)
  await render(
    <CoreProvider client={client}>
      <ReviewUpdates />
    </CoreProvider>,
  )
  const scope = page.getByRole('combobox', { name: 'Review board scope' })
  await expect.element(scope).toHaveValue('sensor')
  await expect.element(row('Board preview')).toHaveTextContent('No saved preview')
  await expect.element(row('Board preview')).not.toHaveTextContent('Saved PCB drawing')

  const sources = page.getByRole('region', { name: 'Design sources' })
  await expect.element(sources).toHaveTextContent('not compared')
  const { sourceId, manifestSha256 } = outdoor!
  // The check names the design and the manifest hash, so it is run for the sensor and not for the
  // board in the root folder.
  await call('verify_drc', { board: { sourceId, manifestSha256 } })
  await expect.element(sources).toHaveTextContent('compared by the last check')

  await userEvent.selectOptions(scope, 'display')
  await expect.element(row('Board outputs')).toHaveTextContent('Source missing')
  await userEvent.selectOptions(scope, 'All boards')
  await page.getByRole('button', { name: /^sensor/ }).click()
  await button('Open board').click()
  // Opening the sensor from its tile must leave outdoor selected, even though indoor is listed
  // before it and has the same design.
  expect(useUiStore.getState()).toMatchObject({ boardTab: 'pcb', assemblyBoardByProject: { [projectId]: outdoor } })
})

// Without the manifest among the files the page falls back to the view of a single board; with it,
// the same 404 has to be reported as a failure.
test.for([
  [[], 'Source check unavailable'],
  [[{ path: 'tallvine.assembly.json' }], 'Could not inspect project board sources'],
] as const)('without board sources the files tell whether there is one board (%#)', async ([files, text]) => {
  const image = { path: 'renders/top.png', size: 1, mtime: '' }
  // The board sources and the contents of files answer 404; any other request gets the project
  // with the file list of the case.
  const { options } = coreThat((request) =>
    request.endsWith('/board-sources') || request.includes('/files/')
      ? new Response('{}', { status: 404 })
      : { id: 'p', files: [image, ...files], checks: {} },
  )
  useUiStore.setState({ activeProjectId: 'p' })
  await render(<ReviewUpdates />, options)
  await expect.element(page.getByText(text)).toBeVisible()
})
