/*
 * Tests the placement overlay in a browser with made-up pointer events, typed keys and a gesture
 * of two fingers. A helper mounts it at a known scale and returns a spy for the changes and a
 * sender that takes millimetres of the board, so positions and expected results share one unit.
 * The wrapper stores each change, so later steps of a test build on earlier ones.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { ArtPlacement } from '@orvenix/model/artwork/placement'
import { spreadFingers } from '../../../../../tests/fingers.ts'
import { ArtPlacementOverlay } from './art-placement-overlay.tsx'

/**
 * Spans 20 to 60 across and 15 to 35 down, with its centre in the middle of the board. The
 * positions in the tests follow from that.
 */
const start: ArtPlacement = { centerXmm: 40, centerYmm: 25, widthMm: 40, heightMm: 20, rotationDeg: 0 }
const box = page.getByRole('button', { name: 'Move artwork; use arrow keys for fine positioning' })

/** A board of 80 × 50 mm, drawn ten pixels to the millimetre, on a canvas that keeps fingers from zooming the page. */
async function board({ disabled = false } = {}) {
  const onChange = vi.fn<(placement: ArtPlacement) => void>()
  function Board() {
    const [value, setValue] = useState(start)
    const change = (next: ArtPlacement) => {
      onChange(next)
      setValue(next)
    }
    // 880 × 580 pixels are the board with 4 mm around it, (80 + 8) × 10 by (50 + 8) × 10. The `+
    // 4` in send() skips that margin.
    return (
      <div style={{ position: 'relative', width: 880, height: 580, touchAction: 'none' }}>
        <ArtPlacementOverlay
          {...{ value, disabled }}
          onChange={change}
          crop="none"
          widthMm={80}
          heightMm={50}
          lock={false}
        />
      </div>
    )
  }
  await render(<Board />)
  const { left, top } = page
    .getByRole('group', { name: 'Drag, resize, or rotate artwork' })
    .element()
    .getBoundingClientRect()
  /** `x` and `y` in millimetres of the board. */
  const send = (target: Element, type: string, x: number, y: number) =>
    target.dispatchEvent(
      new PointerEvent(type, {
        bubbles: true,
        cancelable: true,
        pointerId: 1,
        isPrimary: true,
        clientX: left + 10 * (x + 4),
        clientY: top + 10 * (y + 4),
      }),
    )
  // All events go to one element, as they do under pointer capture, even when the position lies
  // outside it.
  const grip = (element: Element) => {
    element.setPointerCapture = () => {} // only for pointers that the browser knows
    return (type: string, x: number, y: number) => send(element, type, x, y)
  }
  return { onChange, grip }
}

test('the image follows the pointer once a frame, and what is pending at the end counts', async () => {
  const { onChange, grip } = await board()
  const move = grip(box.element())
  move('pointerdown', 30, 20)
  // The loop runs without a pause, so no frame can pass before the check that follows.
  for (const x of [31, 32, 33]) move('pointermove', x, 20)
  expect(onChange).not.toHaveBeenCalled()
  move('pointerup', 33, 20)
  // From 30 to 33 the pointer went 3 mm, so the centre goes from 40 to 43. One call shows that 31
  // and 32 were skipped.
  expect(onChange.mock.calls).toEqual([[{ ...start, centerXmm: expect.closeTo(43, 3) as number }]])
  move('pointermove', 50, 20)
  await expect.element(box).toHaveFocus()
  // Neither the move after the release nor the frame requested before it may add a call.
  expect(onChange).toHaveBeenCalledOnce()
})

test('a corner resizes the image, after which arrow keys move it, and Escape takes a drag back', async () => {
  const { onChange, grip } = await board()
  // The third handle is the bottom right one. The text sits in its title element, so the parent is
  // what takes the pointer events.
  const corner = grip(page.getByText('Drag corner to resize artwork').elements()[2]!.parentElement!)
  corner('pointerdown', 60, 35)
  corner('pointermove', 80, 30)
  corner('pointerup', 80, 30)
  // The opposite corner stays at (20, 15) while this one goes from (60, 35) to (80, 30). That
  // leaves 60 × 15 around (50, 22.5).
  const resized = { widthMm: 60, heightMm: 15, centerXmm: 50, centerYmm: 22.5 }
  const near = (values: object) =>
    expect.objectContaining(
      Object.fromEntries(Object.entries(values).map(([key, value]) => [key, expect.closeTo(value as number, 3)])),
    ) as object
  expect(onChange).toHaveBeenLastCalledWith(near(resized))
  // The press on the corner has focused the box, so the keys arrive there. A plain arrow moves by
  // 0.1 mm, one with Shift by 1 mm.
  await userEvent.keyboard('{ArrowRight}{Shift>}{ArrowUp}{/Shift}')
  expect(onChange).toHaveBeenLastCalledWith(near({ ...resized, centerXmm: 50.1, centerYmm: 21.5 }))

  corner('pointerdown', 80, 30)
  corner('pointermove', 20, 10)
  // Sends the placement from before the drag again; the release that follows finds no drag and
  // sends nothing.
  await userEvent.keyboard('{Escape}')
  corner('pointerup', 20, 10)
  expect(onChange).toHaveBeenLastCalledWith(near({ ...resized, centerXmm: 50.1, centerYmm: 21.5 }))
})

test('two fingers on the image leave it where it is', async () => {
  // Large enough for the whole layer of 880 × 580 pixels.
  await page.viewport(900, 700)
  const { onChange } = await board()
  const { x, y, width, height } = box.element().getBoundingClientRect()
  await spreadFingers({ x: x + width / 2, y: y + height / 2 }, 100, 200)
  // Calls that repeat the old centre are tolerated; only a moved one fails the test.
  expect(onChange.mock.calls.flat().filter(({ centerXmm }) => centerXmm !== start.centerXmm)).toEqual([])
})

test('while artwork is being saved its place stays', async () => {
  const { onChange, grip } = await board({ disabled: true })
  const move = grip(box.element())
  move('pointerdown', 30, 20)
  move('pointerup', 40, 20)
  // Sent straight to the box, because a refused press does not focus it. Keys have their own check
  // of `disabled`, apart from the one for pointers.
  box.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true }))
  expect(onChange).not.toHaveBeenCalled()
})
