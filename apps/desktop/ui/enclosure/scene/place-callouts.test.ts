/*
 * Checks the placing of labels as plain geometry: targets and sizes go in as pixels, and the
 * placements that come back are compared.
 */
import { expect, test } from 'vitest'
import { placeReviewCallouts } from './place-callouts.ts'

const viewport = { width: 800, height: 600 }
const label = { width: 220, height: 44 }
const at = (id: string, x: number, y: number) => ({ id, target: { x, y }, label })

test('a label stands at the right of its target where there is room', () => {
  expect(placeReviewCallouts({ items: [at('a', 300, 200)], viewport })).toEqual([
    { id: 'a', target: { x: 300, y: 200 }, label: { x: 324, y: 178, ...label }, anchor: { x: 324, y: 200 } },
  ])
})

test('it avoids panels, what is marked and the labels before it', () => {
  const panel = { x: 320, y: 0, width: 480, height: 600 }
  const marked = { x: 250, y: 150, width: 60, height: 100 }
  const [first, second, ...others] = placeReviewCallouts({
    items: [{ ...at('a', 280, 200), marked }, at('b', 270, 215)],
    viewport,
    obstacles: [panel],
  })
  // At the right the label would end at 280 + 24 + 220 = 524, past the panel's edge at 320. So it
  // goes left of what is marked: 250 - 12 - 220 = 18.
  expect(first).toMatchObject({ id: 'a', label: { x: 18, y: 178 }, anchor: { x: 238, y: 200 } })
  expect(second).toMatchObject({ id: 'b' })
  expect(second!.label.y).toBeGreaterThanOrEqual(first!.label.y + label.height + 12)
  expect(others).toEqual([])
})

// In the last case no height is left for a label: 60 - 12 - 44 = 4, which is less than the margin
// of 12.
test.each([
  ['its target is out of sight', at('a', 900, 200), viewport, []],
  ['its target lies under a panel', at('a', 100, 100), viewport, [{ x: 0, y: 0, width: 200, height: 200 }]],
  ['the view is too small', at('a', 100, 20), { width: 800, height: 60 }, []],
])('there is none where %s', (_case, item, size, obstacles) => {
  expect(placeReviewCallouts({ items: [item], viewport: size, obstacles })).toEqual([])
})
