import { afterEach, expect } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { parseSvgViewBox } from '../viewer/svg-geometry.ts'
import { RootFindingOverlay } from './root-finding-overlay.tsx'

afterEach(() => useUiStore.setState({ activeProjectId: null, rootFinding: null, drafts: {} }))

test('a finding is marked on the board that was checked, and on no other', async ({ core }) => {
  const { client, projectId, read } = await drawnProject(core, 'render_pcb_svg', 'verify_drc')
  const svg = await read('renders/pcb.svg')
  const report = JSON.parse(await read('reports/drc.json'))
  const finding = {
    endpoint: client.baseUrl,
    projectId,
    sourceSha256: report.pcbRevision.sha256,
    reportFingerprint: JSON.stringify(report),
    description: 'Clearance violation',
    itemDescription: 'Pad 1 of C2',
  }
  const show = (point: { x: number; y: number }) => useUiStore.getState().openRootFinding({ ...finding, point })
  show({ x: 122.125, y: 79.9 })
  await render(
    <CoreProvider client={client}>
      <div style={{ position: 'relative', width: 800, height: 500 }}>
        <RootFindingOverlay projectId={projectId} svg={svg} box={parseSvgViewBox(svg)} ready />
      </div>
    </CoreProvider>,
  )
  const card = page.getByRole('region', { name: 'Selected saved PCB finding' })
  const marker = page.getByRole('img', { name: 'Saved PCB finding at 122.125, 79.9 mm' })
  await expect.element(marker).toBeVisible()
  await expect.element(card).toHaveTextContent('122.125, 79.900 mm · Pad 1 of C2')
  await expect.element(card).toHaveFocus()
  await card.getByRole('button', { name: 'Ask about finding' }).click()
  expect(Object.values(useUiStore.getState().drafts)).toEqual([expect.stringContaining('Clearance violation')])

  show({ x: 0, y: 0 })
  await expect.element(card).toHaveTextContent('This reported position lies outside the displayed drawing.')

  useUiStore.getState().openRootFinding({ ...finding, point: { x: 122.125, y: 79.9 }, reportFingerprint: '{}' })
  await expect.element(card).toHaveTextContent('Marker hidden; review checks again.')
  await expect.element(marker).not.toBeInTheDocument()
  await expect.element(card.getByRole('button', { name: 'Ask about finding' })).toBeDisabled()
  await card.getByRole('button', { name: 'Dismiss finding' }).click()
  await expect.element(card).not.toBeInTheDocument()
})
