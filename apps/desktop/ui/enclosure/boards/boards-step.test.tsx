import { overlap, placeRect } from '@orvenix/common/board-in-case'
import { useState } from 'react'
import { expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { timerDesigner } from '../../../../../tests/enclosure-designer.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { controllerOf } from '../design/designer-reports.ts'
import { mountingBoards } from '../design/designer-state.ts'
import { BoardDimensions } from './board-dimensions.tsx'
import { EnclosureBoardPicker } from './board-picker.tsx'
import { BoardsStep } from './boards-step.tsx'

const PCB = 'board.kicad_pcb'

const button = (name: string) => page.getByRole('button', { name, exact: true })

async function type(name: string, value: string) {
  await page.getByLabelText(name, { exact: true }).fill(value)
  await userEvent.keyboard('{Enter}')
}

test('boards are chosen, brought to their exact places with their posts, and taken out again', async ({ core }) => {
  const designer = await timerDesigner(core, 'io')
  const { design, state } = designer
  await render(
    <>
      <BoardDimensions designer={designer} />
      <BoardsStep designer={designer} />
    </>,
  )
  await page.getByRole('checkbox', { name: /^io\/board/ }).click()
  expect(design().boards.map(({ path }) => path)).toEqual([PCB, 'io/board.kicad_pcb'])
  await designer.rest()

  await page.getByLabelText('Board measurements', { exact: true }).selectOptions(PCB)
  await expect.element(page.getByLabelText('Selected board measurements')).toHaveTextContent('Width46 mmLength28 mm')
  await page.getByText('Board positions & PCB editing').click()
  await page.getByText('Exact position').click()
  const before = design()
  const [board, post] = [before.boards[0]!, before.mounts[0]!]
  await type('Board 1 x', '130,5')
  const moved = 130.5 - (board.x + 123)
  expect(design().boards[0]).toEqual({ ...board, x: board.x + moved })
  expect(design().mounts[0]).toEqual({ ...post, x: post.x + moved })
  await type('Board 1 rotation', '400')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Use a value from -360 to 360.')
  expect(await seriousProblems()).toEqual([])
  designer.restoreHistory()
  expect(design()).toEqual(before)

  designer.edit({ ...before, boards: before.boards.map((one) => ({ ...one, locked: true })) })
  await type('Board 1 x', '130')
  expect(state().notice).toBe('Unlock this board before changing its position.')
  await button('Remove from enclosure').click()
  expect(design()).toMatchObject({ boards: [{ path: 'io/board.kicad_pcb' }], mounts: [] })
  designer.close()
})

test('all boards of a product are shown at once, none inside another', async ({ core }) => {
  const designer = await timerDesigner(core, 'io')
  expect(controllerOf(designer).showBoards()).toBe(true)
  await designer.rest()
  const [first, second, ...others] = mountingBoards(designer.state()).map(({ placement, features }) =>
    placeRect(placement, features.outline),
  )
  expect(overlap(first!, second!, 0)).toBe(false)
  expect(others).toEqual([])
  designer.close()
})

test('the project’s board gets the edge that its case leaves it, after a second look, and its old one back', async ({
  core,
}) => {
  const designer = await timerDesigner(core)
  const { design, state } = designer
  designer.edit({ ...design(), confirmed: true })
  designer.set({ manualPlacement: true })
  const original = await designer.read(PCB)
  await render(
    <CoreProvider client={designer.client}>
      <BoardsStep designer={designer} />
    </CoreProvider>,
  )
  await page.getByText('Edit actual project PCB').click()
  await button('Review outline change').click()
  await button('Hole').click() // another form takes the question back
  await expect.element(button('Apply PCB edit')).not.toBeInTheDocument()

  await button('Outline').click()
  await button('Review outline change').click()
  await button('Apply PCB edit').click()
  await expect.poll(() => state().notice).toContain('Actual PCB saved.')
  const { width, depth, clearance } = design().space
  const [widthMm, heightMm] = [width, depth].map((size) => size - 2 * clearance)
  expect(state().board?.outline).toMatchObject({ widthMm, heightMm, closed: true })

  await button('Take it back…').click()
  await button('Work on it').click()
  await expect.poll(() => designer.read(PCB)).toBe(original)
  designer.close()
})

function Picker({ count }: { count: number }) {
  const files = Array.from({ length: count }, (_, index) => `v${index + 1}/board.kicad_pcb`)
  const [selected, setSelected] = useState<string[]>([])
  return <EnclosureBoardPicker files={files} selected={selected} onChange={setSelected} />
}

test('many boards are found by their names and walked through with the arrow keys; twenty fit into a case', async () => {
  await render(<Picker count={21} />)
  await expect.element(button('Select all')).not.toBeInTheDocument()
  await page.getByLabelText('Find a board').fill('V2/')
  await expect.element(page.getByRole('checkbox')).toHaveAccessibleName(/^v2\/board/)
  await page.getByLabelText('Find a board').fill('')
  await userEvent.keyboard('{Tab}')
  for (let index = 0; index < 20; index++) await userEvent.keyboard(' {ArrowDown}')
  await expect.element(page.getByText('20 selected')).toBeVisible()
  await expect.element(page.getByRole('checkbox', { name: /^v21/ })).toBeDisabled()
  await button('Clear selection').click()
  await expect.element(page.getByText('Select a board to continue.')).toBeVisible()
})
