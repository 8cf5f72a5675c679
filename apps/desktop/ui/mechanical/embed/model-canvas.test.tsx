/*
 * Runs the model canvas in a real browser against a running core: selecting parts, failing to read
 * them, and recovering from a missing or broken file. The tests read the selection and the place
 * of the selected part from data attributes on the canvas. Drawing and loading take time, so these
 * values are polled.
 */
import { beforeEach, expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ModelCanvas } from './model-canvas.tsx'

beforeEach(async () => {
  // The second argument replaces the whole state instead of merging, so nothing chosen in one test
  // reaches the next.
  useUiStore.setState(useUiStore.getInitialState(), true)
  await page.viewport(900, 600)
})

/**
 * Null until the canvas is in the page, which the readers below pass on as undefined so that a
 * poll can go on.
 */
const canvas = () => document.querySelector<HTMLCanvasElement>('canvas[data-view-mode]')
const selected = () => canvas()?.dataset['selectedComponent']
/** Where the selected part is in the picture. */
const place = () => canvas()?.dataset['componentBounds']?.replace(/(\.\d{6})\d+/g, '$1')

test('a part is chosen by name and by a click, and stays in sight when the board changes', async ({ core }) => {
  const { client, projectId, call, read } = await drawnProject(core, 'render_glb')
  await render(
    <CoreProvider client={client}>
      <main className="h-screen">
        <ModelCanvas projectId={projectId} path="renders/board.glb" selectionSource={{ projectId }} />
      </main>
    </CoreProvider>,
  )
  const list = page.getByRole('combobox', { name: 'Selected component across views' })
  await list.selectOptions('U1')
  await expect.poll(selected).toBe('U1')
  await expect.poll(place).toBeTruthy() // drawn with its frame
  const fitted = place()
  await page.getByRole('button', { name: 'Zoom in' }).click()
  // Zooming moves the bounds away from the fitted ones, which makes a later refit noticeable.
  await expect.poll(place).not.toBe(fitted)
  const before = place()!
  expect(await seriousProblems()).toEqual([])

  // The selection is cleared first, so that the click has to bring it back by itself.
  canvas()!.focus()
  await userEvent.keyboard('{Escape}')
  await expect.poll(selected).toBe('')
  const { left, right, top, bottom } = JSON.parse(before) as Record<string, number>
  const { width, height } = canvas()!.getBoundingClientRect()
  // Bounds run from -1 to 1 with y pointing up, while a click counts pixels from the top left.
  // With left -0.2 and right 0.6 in a width of 900, x is 2.4 / 4 * 900 = 540; with top 0.5 and
  // bottom 0.1 in a height of 600, y is 1.4 / 4 * 600 = 210.
  const position = { x: ((2 + left! + right!) / 4) * width, y: ((2 - top! - bottom!) / 4) * height }
  await userEvent.click(canvas()!, { position })
  await expect.poll(selected).toBe('U1')

  const pcb = await read('board.kicad_pcb')
  await client.writeFile(projectId, 'board.kicad_pcb', pcb.replaceAll('"R7"', '"R77"'))
  await call('render_glb')
  // The new name proves that the new model has arrived; without this wait the next two checks
  // could pass on the old one.
  await expect.element(list.getByRole('option', { name: 'R77' })).toBeInTheDocument()
  await expect.poll(selected).toBe('U1')
  // Equal bounds mean that the camera kept its zoom. Digits after the sixth decimal are cut off by
  // place, so rounding noise doesn't count.
  await expect.poll(place).toBe(before)
})

test('parts that can’t be read aren’t said to be on their way', async ({ core }) => {
  const { client, projectId } = await drawnProject(core, 'render_glb')
  const board = { sourceId: 'gone', manifestSha256: '0'.repeat(64) }
  await render(
    <CoreProvider client={client}>
      <main className="h-screen">
        <ModelCanvas projectId={projectId} path="renders/board.glb" selectionSource={{ projectId, board }} />
      </main>
    </CoreProvider>,
  )
  // A failed lookup has to end in a message and a usable retry, not in a text that promises parts.
  await expect.element(page.getByText('Could not load components · retry inspection')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Retry component inspection' })).toBeEnabled()
})

test('what can’t be shown is said, until there is a model', async ({ core }) => {
  const { client, projectId } = await drawnProject(core)
  await render(
    <CoreProvider client={client}>
      <main className="h-screen">
        <ModelCanvas projectId={projectId} path="case.stl" />
      </main>
    </CoreProvider>,
  )
  await expect.element(page.getByRole('alert')).toHaveTextContent('Model file not found.')
  await expect.element(page.getByRole('button', { name: 'Fit view' })).toBeDisabled()
  await client.writeFile(projectId, 'case.stl', 'no model')
  await expect.element(page.getByRole('alert')).toHaveTextContent('This STL is empty or invalid.')
  // One triangle is enough to make a valid model.
  const facet = 'facet normal 0 0 1\nouter loop\nvertex 0 0 0\nvertex 9 0 0\nvertex 0 9 0\nendloop\nendfacet'
  await client.writeFile(projectId, 'case.stl', `solid a\n${facet}\nendsolid a`)
  // The same mounted canvas gets from the missing file over the invalid one to the model, with no
  // new render by the test.
  await expect.element(page.getByRole('button', { name: 'Fit view' })).toBeEnabled()
})
