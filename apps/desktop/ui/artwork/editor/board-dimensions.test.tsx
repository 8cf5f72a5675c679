/*
 * Drives BoardDimensions in a browser through a small parent that keeps the size and records each
 * one passed on. Bad entries must be refused without a call, Escape must bring back the last good
 * text, and the upper limit must still be accepted.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { BoardDimensions } from './board-dimensions.tsx'

test('a board gets a new size only when both its lengths can be made', async () => {
  const sizes: number[][] = []
  // Hands an accepted size back as props, as a real parent would.
  function Board() {
    const [[widthMm, heightMm], setSize] = useState<[number, number]>([80, 50])
    const resize = (...size: [number, number]) => {
      sizes.push(size)
      setSize(size)
    }
    return <BoardDimensions {...{ widthMm, heightMm }} circular={false} onChange={resize} />
  }
  await render(<Board />)
  const width = page.getByRole('spinbutton', { name: 'Width (mm)' })
  const refusal = page.getByRole('alert')
  for (const typed of ['9.9', '400.5', '', 'wide']) {
    await width.fill(typed)
    // Typing takes away the refusal of the round before; only the commit on Enter brings it back.
    await expect.element(refusal).not.toBeInTheDocument()
    await userEvent.keyboard('{Enter}')
    await expect.element(refusal).toHaveTextContent('Enter a size from 10 to 400 mm.')
    await expect.element(width).toBeInvalid()
  }
  await width.click()
  // Enter now commits 80, the size the board already has, so there is still no call.
  await userEvent.keyboard('{Escape}{Enter}')
  await expect.element(width).toHaveValue('80')
  expect(sizes).toEqual([])
  await width.fill('400')
  await userEvent.keyboard('{Enter}')
  // The height goes along unchanged, since both lengths are passed on together.
  expect(sizes).toEqual([[400, 50]])
})
