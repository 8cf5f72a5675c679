/*
 * Runs the model hook and both panels together in a browser against a running core. One board goes
 * through three states in order: loaded, kept after a failed refresh, and unavailable. Each step
 * builds on the one before, so their order matters.
 */
import { sha256 } from '@orvenix/common/sha256'
import { expect, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import type { BoardRequest } from '../models/pcb-model-cache.ts'
import { usePcbModels } from '../models/pcb-models.ts'
import { PcbModelHealth } from './pcb-model-health.tsx'
import { PcbModelStatus } from './pcb-model-status.tsx'

/**
 * Feeds both panels from one hook call, so they report on the same models.
 */
function Boards({ projectId, boards }: { projectId: string; boards: BoardRequest[] }) {
  const models = usePcbModels(projectId, boards)
  return (
    <main>
      <PcbModelHealth {...models} />
      <PcbModelStatus {...models} />
    </main>
  )
}

test('a board is shown as it is saved, or what to do is said', async ({ core }) => {
  const { client, projectId, read } = await drawnProject(core)
  const path = 'board.kicad_pcb'
  const pcb = await read(path)
  // The revision is the hash of the file's text, which ties the request to exactly this saved
  // state.
  const pcbRevision = await sha256(pcb)
  const shown = (boards: BoardRequest[]) => (
    <CoreProvider client={client}>
      <Boards projectId={projectId} boards={boards} />
    </CoreProvider>
  )
  const screen = await render(shown([{ path, pcbRevision }]))
  await expect.element(page.getByText('1 board visible')).toBeVisible()
  await expect.element(page.getByText(/^\d+ \/ \d+ component models loaded · dimensions in mm$/)).toBeVisible()
  expect(await seriousProblems()).toEqual([])

  // Stubbed so that the browser starts no download; the mock still records the link that was
  // clicked, and with it the file name.
  const clicked = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  await page.getByRole('button', { name: /^Download PCB STL/ }).click()
  // Either name will do, as the test doesn't depend on complete part models.
  await expect
    .poll(() => clicked.mock.contexts.map((link) => (link as HTMLAnchorElement).download))
    .toEqual([expect.stringMatching(/^board(-partial)?\.stl$/)])

  // The file changes but the requested revision doesn't, so the refresh must fail and the loaded
  // model must stay.
  await client.writeFile(projectId, path, pcb.replace('"R7"', '"R77"'))
  await page.getByRole('button', { name: 'Refresh' }).click()
  await expect.element(page.getByText('Refresh did not finish. Your unchanged boards are still visible.')).toBeVisible()
  await page.getByText('Why a detailed model is unavailable').click()
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent(`${path}: ${path} has changed in the meantime. Look at it again. Keeping the loaded model`)

  // For another revision the kept model no longer counts: 1 requested and 0 loaded leaves 1
  // unavailable.
  await screen.rerender(shown([{ path, pcbRevision: '0'.repeat(64) }]))
  await expect.element(page.getByText('1 board need a 3D model')).toBeVisible()
  // This button is there only when no exporter is suggested, and it leads to the settings instead
  // of changing the setup.
  await page.getByRole('button', { name: 'Fix setup' }).click()
  expect(useUiStore.getState()).toMatchObject({ settingsOpen: true, settingsSection: 'kicad' })
  expect(await seriousProblems()).toEqual([])
})
