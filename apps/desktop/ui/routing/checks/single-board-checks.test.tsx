import { afterEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { DrcTab } from './drc-tab.tsx'

afterEach(() => {
  useUiStore.setState({ activeProjectId: null, rootFinding: null, schematicFocus: null, boardTab: 'pcb' })
})

const status = () => page.getByRole('region', { name: 'PCB checks' }).getByRole('status')
const row = (name: RegExp) => page.getByRole('row', { name })
const details = page.getByRole('complementary', { name: 'Finding details' })

test('a board is checked, and its findings lead to their places', async ({ core }) => {
  const { client, projectId, read } = await drawnProject(core)
  const whole = await read('board.kicad_pcb')
  const tracks = /\n {2}\(segment(\n {4}.*)*/g
  await client.writeFile(projectId, 'board.kicad_pcb', whole.replaceAll(tracks, ''))
  const screen = () =>
    render(
      <CoreProvider client={client}>
        <div style={{ height: 700 }}>
          <DrcTab />
        </div>
      </CoreProvider>,
    )
  const { unmount } = await screen()
  await expect.element(page.getByText('No saved results yet')).toBeVisible()
  await page.getByRole('button', { name: 'Run PCB checks' }).click()
  await expect.element(status()).toHaveTextContent('PCB unchanged since report')

  const search = page.getByRole('searchbox', { name: 'Find saved check findings' })
  await search.fill('missing connection U1 MOSI')
  const found = row(/^DRC error .*unconnected_items/).first()
  await found.click()
  await expect.element(details).toHaveTextContent('DRC · error')
  await details.getByText('Item 1').click()
  await userEvent.keyboard('{Escape}')
  await expect.element(details).not.toBeInTheDocument()
  await expect.element(found).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await details.getByRole('button', { name: 'Show on PCB' }).first().click()
  const { rootFinding, workspaceArea, boardTab } = useUiStore.getState()
  expect({ workspaceArea, boardTab }).toEqual({ workspaceArea: 'boards', boardTab: 'pcb' })
  await unmount()

  // Whoever comes back finds the same finding, though another one is about the same pad.
  const selected = page.getByRole('row', { selected: true })
  const again = await screen()
  await expect.element(details).toHaveTextContent(rootFinding!.itemDescription)
  await expect.element(selected).toHaveFocus()
  await expect.element(search).toHaveValue('missing connection U1 MOSI')
  await details.getByRole('button', { name: 'on schematic' }).first().click()
  await expect.poll(() => useUiStore.getState().boardTab).toBe('schematic')
  await again.unmount()
  await screen()
  await expect.element(selected).toHaveFocus()

  // Its place means nothing once the board is another one.
  await client.writeFile(projectId, 'board.kicad_pcb', whole)
  await expect.element(status()).toHaveTextContent('Out of date · run again')
  await expect.element(details.getByRole('button', { name: 'Show on PCB' }).first()).toBeDisabled()

  await client.writeFile(projectId, 'reports/drc.json', '{ "violations": [')
  await expect.element(status()).toHaveTextContent('Report unavailable')
  await expect.element(page.getByText('Checks could not be verified')).toBeVisible()
  await page.getByRole('button', { name: 'Run PCB checks' }).click()
  await expect.element(status()).toHaveTextContent('PCB unchanged since report')
})

test('nobody is sent to add a board that only can’t be read', async ({ core }) => {
  const { client } = await drawnProject(core)
  vi.spyOn(client, 'getProject').mockRejectedValue(new Error('Closed.'))
  await render(
    <CoreProvider client={client}>
      <DrcTab />
    </CoreProvider>,
  )
  await expect.element(page.getByText('Could not inspect saved design files')).toBeVisible()
  await expect.element(page.getByRole('button', { name: /^Add / })).not.toBeInTheDocument()
})
