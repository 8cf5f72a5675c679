/*
 * Renders the comparison in a real browser, with a project drawn by a running core, and follows
 * one part through its views. The part is chosen in the shared list, has to be highlighted on the
 * board and on its schematic sheet, and then a click in a pane and its expand button have to reach
 * the UI store.
 */
import { beforeEach, expect } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { BoardComparison } from './board-comparison.tsx'

beforeEach(async () => {
  // The last argument replaces the whole state, so nothing set by an earlier test remains.
  useUiStore.setState({ ...useUiStore.getInitialState(), canvasMode: true }, true)
  await page.viewport(1280, 720)
})

test('a part that is selected in one view comes into sight in the other', async ({ core }) => {
  const { client, projectId } = await drawnProject(core, 'render_pcb_svg', 'render_schematic_svg')
  useUiStore.setState({ workspaceArea: 'boards', boardTab: 'pcb', boardComparisonByProject: { [projectId]: true } })
  // Takes the active view from the store, as a click in a pane changes it there. Without this the
  // data-active checks below would see no change.
  function Views() {
    const tab = useUiStore((ui) => ui.boardTab)
    const active = tab === 'schematic' ? tab : 'pcb'
    return <BoardComparison projectId={projectId} active={active} onOpenChecks={() => {}} />
  }
  await render(
    <CoreProvider client={client}>
      <main className="zq-canvas-main h-screen">
        <Views />
      </main>
    </CoreProvider>,
  )
  const board = page.getByRole('region', { name: 'PCB comparison pane' })
  const sheet = page.getByRole('region', { name: 'Schematic comparison pane' })
  const list = page.getByRole('combobox', { name: 'Selected component across views' })
  await expect.element(list).toBeEnabled()
  await expect.element(sheet.getByRole('combobox', { name: 'Schematic sheet' })).toBeVisible()

  // It stands on the second sheet. The first one stays while comments are placed on it.
  const comment = sheet.getByRole('button', { name: 'Comment', exact: true })
  await comment.click()
  await list.selectOptions('J1')
  await expect.element(board.getByRole('img', { name: 'J1 highlighted' })).toBeVisible()
  // The second click ends commenting, and only then may the schematic turn to the sheet with J1.
  await comment.click()
  await expect.element(sheet.getByRole('img', { name: 'J1 highlighted' })).toBeVisible()
  // Checked while both highlights are showing.
  expect(await seriousProblems()).toEqual([])

  await sheet.getByRole('button', { name: 'Zoom in' }).click()
  await expect.element(sheet).toHaveAttribute('data-active', 'true')
  await expect.element(board).toHaveAttribute('data-active', 'false')
  // Expanding leaves the comparison for this project only and keeps the chosen view as the open
  // tab.
  await page.getByRole('button', { name: 'Expand PCB' }).click()
  expect(useUiStore.getState()).toMatchObject({ boardTab: 'pcb', boardComparisonByProject: { [projectId]: false } })
})
