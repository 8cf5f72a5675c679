/*
 * Runs the board preview in a real browser page against a running core with a drawn project. The
 * first test samples the canvas on each animation frame while the board file is saved over and
 * over, and expects one single position. The second keeps two outputs, opens the view, and
 * compares revision files to see when a new model is made. Both wait by polling, since previews
 * arrive some time after a write or a click.
 */
import { beforeEach, expect } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { rootBoard } from '../../../data/connection/board-ref.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { captureKeptOutput, keptOutputKey } from '../../../data/inspections/kept-outputs.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { BoardPreview } from './board-preview.tsx'

beforeEach(async () => {
  // `true` replaces the whole state instead of merging, so nothing that an earlier test has set
  // stays behind.
  useUiStore.setState(useUiStore.getInitialState(), true)
  await page.viewport(1100, 600)
})

test('a board that is saved twenty times stays where it is, whatever is said above it', async ({ core }) => {
  const { client, projectId, read } = await drawnProject(core, 'render_pcb_svg', 'render_glb')
  await render(
    <CoreProvider client={client}>
      <main className="zq-canvas-main h-screen">
        <BoardPreview board={rootBoard(projectId)} mode="pcb" />
      </main>
    </CoreProvider>,
  )
  const list = page.getByRole('combobox', { name: 'Selected component across views' })
  await list.selectOptions('U1')
  // Looks the canvas up afresh on each call, so one that took the place of another would be
  // measured too.
  const canvas = () => document.querySelector<HTMLElement>('canvas[data-view-mode]')
  // `watch` reads the canvas without a check, so it may begin only when there is one with the
  // part's bounds on it.
  await expect.poll(() => canvas()?.dataset['componentBounds']).toBeTruthy()

  /** Where the drawing and the part on it were in any picture that the screen has shown. */
  const [frames, places] = [new Set<string>(), new Set<string>()]
  let next = 0
  // The sets keep distinct values only. However many frames are sampled, each stays at size 1
  // unless something moved, even for one frame.
  const watch = () => {
    const { componentBounds } = canvas()!.dataset
    frames.add(JSON.stringify(canvas()!.getBoundingClientRect()))
    // Digits after the sixth decimal are cut, so 12.3456789 counts as 12.345678 and rounding noise
    // isn't taken for movement.
    if (componentBounds) places.add(componentBounds.replace(/(\.\d{6})\d+/g, '$1'))
    next = requestAnimationFrame(watch)
  }
  watch()
  const pcb = await read('board.kicad_pcb')
  for (let save = 1; save <= 20; save++) {
    // Each save starts from the text read before the loop. The name becomes R71, then R72, up to
    // R720, and numbers don't pile up.
    await client.writeFile(projectId, 'board.kicad_pcb', pcb.replaceAll('"R7"', `"R7${save}"`))
  }
  // R720 comes from the last save only, so sampling goes on until that one has reached the screen.
  await expect.element(list.getByRole('option', { name: 'R720' })).toBeInTheDocument()
  await expect.element(page.getByText('Saved board · previews ready')).toBeVisible()
  cancelAnimationFrame(next)
  expect([frames.size, places.size]).toEqual([1, 1])
})

test('pictures that the user keeps outlive a look at the board, until he wants the present one', async ({ core }) => {
  const { client, projectId, read } = await drawnProject(core, 'render_pcb_svg', 'render_glb')
  await client.writeFile(projectId, 'board.kicad_pcb', (await read('board.kicad_pcb')).replaceAll('"R7"', '"R70"'))
  for (const kind of ['pcb-preview', 'board-model'] as const) {
    const kept = await captureKeptOutput(client, projectId, kind)
    useUiStore.getState().setKeptOutputChoice(keptOutputKey(client.baseUrl, projectId, kind), kept)
  }
  // The revision files stand for the pictures: equal text means that neither has been made anew.
  const pictures = () => Promise.all([read('renders/pcb.svg.revision.json'), read('renders/board.glb.revision.json')])
  const before = await pictures()
  await render(
    <CoreProvider client={client}>
      <main className="zq-canvas-main h-screen">
        <BoardPreview board={rootBoard(projectId)} mode="3d" />
      </main>
    </CoreProvider>,
  )
  await expect.element(page.getByText('Kept saved version · the PCB has changed')).toBeVisible()
  await expect.poll(() => document.querySelector('canvas[data-view-mode]')).toBeTruthy()
  // Opening the view has left both revisions as they were.
  expect(await pictures()).toEqual(before)
  const parts = page.getByRole('toolbar', { name: 'Selected part' })
  expect(parts.query()).toBeNull() // nobody knows where they are in it

  await page.getByRole('button', { name: 'Update preview' }).click()
  await expect.element(parts).toBeVisible()
  await expect.element(page.getByText('Kept saved version · the PCB has changed')).not.toBeInTheDocument()
  // Index 1 is the revision of `board.glb`. It is polled because the new model is written only
  // some time after the click.
  await expect.poll(async () => (await pictures())[1]).not.toBe(before[1])
})
