/*
 * Renders pins over a box of known size and checks their centres in pixels, their numbers, and
 * that a click on a pin doesn't reach the drawing below. The comments mix places in millimetres
 * with one in other units, to show that a comment without a pin still uses up its number.
 */
import { BoardComment, type CommentAnchor } from '@orvenix/model/comments'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { CommentPins } from './comment-pins.tsx'

/**
 * Goes through the model's own parser, so an invalid anchor fails here. `view` is `pcb` unless the
 * given anchor replaces it.
 */
const comment = (id: string, anchor: Partial<CommentAnchor>) =>
  BoardComment.parse({
    id: `cmt_${id}`,
    createdAt: 'now',
    updatedAt: 'now',
    question: 'Why?',
    anchor: { view: 'pcb', ...anchor },
  })

test('pins stand at their places under the numbers of the list, and a click on one is meant for it alone', async () => {
  const onSelect = vi.fn<(id: string) => void>()
  const onDrawingClick = vi.fn<() => void>()
  // The second has no millimetres, so it gets no pin on a drawing in board units.
  const comments = [
    comment('a', { xMm: 110, yMm: 55 }),
    comment('b', { x: 1, y: 2 }),
    comment('c', { xMm: 120, yMm: 60 }),
  ]
  await render(
    <div style={{ position: 'relative', width: 400, height: 200 }} onClick={onDrawingClick}>
      <CommentPins
        comments={comments}
        box={{ x: 100, y: 50, width: 40, height: 20 }}
        selectedId="cmt_a"
        onSelect={onSelect}
        draftPoint={{ x: 130, y: 65 }}
        nativePcbCoordinates
      />
    </div>,
  )
  const pins = [...document.querySelectorAll<HTMLElement>('[data-comment-pin]')]
  const origin = pins[0]!.closest<HTMLElement>('[style*="400px"]')!.getBoundingClientRect()
  const places = pins.map((pin) => {
    const { x, y, width, height } = pin.getBoundingClientRect()
    return [pin.textContent, Math.round(x + width / 2 - origin.x), Math.round(y + height / 2 - origin.y)]
  })
  // 110 lies 10 of 40 units into the box, a quarter of 400 px, so 100; 55 lies 5 of 20 into it, a
  // quarter of 200 px, so 50. The third comment sits halfway both ways.
  expect(places).toEqual([
    ['1', 100, 50],
    ['3', 200, 100],
  ])
  await expect.element(page.getByRole('img', { name: 'New pin location' })).toBeVisible()
  await page.getByRole('button', { name: '3' }).click()
  expect(onSelect).toHaveBeenCalledExactlyOnceWith('cmt_c')
  expect(onDrawingClick).not.toHaveBeenCalled()
})
