import { afterEach, expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import pcb from '../../../../core/samples/projects/USB timer/board.kicad_pcb?raw'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { captureAssemblySelection } from '../../../data/inspections/assembly.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { DrcTab } from './drc-tab.tsx'

afterEach(() => useUiStore.setState({ activeProjectId: null, assemblyFinding: null, boardTab: 'pcb' }))

const manifest = (name: string) =>
  JSON.stringify({
    contract: 'tallvine.assembly.v1',
    sources: ['sensor', 'display'].map((id) => ({ id, name: id, location: 'project', directory: id })),
    instances: ['indoor', 'outdoor'].map((id) => ({ id, sourceId: 'sensor', name: `${name} ${id}` })),
  })

test('each of several boards is checked on its own, and its findings lead to the board that was viewed', async ({
  core,
}) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id: projectId } = await client.createProject('Station')
  await client.writeFile(projectId, 'sensor/board.kicad_pcb', pcb.replaceAll(/\n {2}\(segment(\n {4}.*)*/g, ''))
  await client.writeFile(projectId, 'tallvine.assembly.json', manifest('Sensor'))
  useUiStore.setState({ activeProjectId: projectId })
  await render(
    <CoreProvider client={client}>
      <div style={{ height: 700 }}>
        <DrcTab />
      </div>
    </CoreProvider>,
  )
  await expect.element(page.getByText('Select a board to review its checks')).toBeVisible()
  const source = page.getByRole('combobox', { name: 'Board source for checks' })
  await expect.element(source.getByRole('option', { name: 'display · unavailable' })).toBeDisabled()
  await userEvent.selectOptions(source, 'sensor')
  await expect.element(page.getByText('No saved PCB check for this source.')).toBeVisible()
  await page.getByRole('button', { name: 'Run PCB-only DRC' }).click()
  await expect.element(page.getByText('PCB unchanged since this report')).toBeVisible()

  const outdoor = captureAssemblySelection(await client.inspectBoardSources(projectId), 'outdoor')
  useUiStore.getState().setAssemblyBoard(outdoor)
  await page
    .getByRole('row', { name: /^error .*unconnected_items/ })
    .first()
    .click()
  await page.getByRole('button', { name: 'Show on PCB' }).first().click()
  expect(useUiStore.getState()).toMatchObject({ boardTab: 'pcb', assemblyFinding: { selection: outdoor } })

  // After a change of the assembly the user says again which board is meant.
  await client.writeFile(projectId, 'tallvine.assembly.json', manifest('New sensor'))
  await page.getByRole('button', { name: 'Select source again' }).click()
  await expect.element(page.getByText('Saved report ownership is unverified')).toBeVisible()
})
