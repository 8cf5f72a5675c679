/*
 * Pins down what an anchor says about its coordinates, and when an unfinished pin keeps the
 * project from being left.
 */
import { expect, test } from 'vitest'
import { CLOSED, commentPinAnchor, unfinishedPin } from './pin-state.ts'

const point = { x: 10, y: 20.25 }

// The first case leaves nativeCoordinates at its default, true, and so gets xMm and yMm. A
// schematic gets no coordinateSystem at all, and its empty net is dropped.
test.each([
  [
    'of a board in its own millimetres',
    commentPinAnchor({ view: 'pcb', point, ref: 'U1' }),
    { view: 'pcb', ...point, coordinateSystem: 'kicad-pcb-mm', xMm: 10, yMm: 20.25, ref: 'U1' },
  ],
  [
    'of a board drawn in unknown units',
    commentPinAnchor({ view: 'pcb', point, nativeCoordinates: false }),
    { view: 'pcb', ...point, coordinateSystem: 'svg' },
  ],
  ['of a schematic', commentPinAnchor({ view: 'schematic', point, net: '' }), { view: 'schematic', ...point }],
])('a place %s says what its numbers mean', (_case, anchor, expected) => expect(anchor).toEqual(expected))

test('a project stays open for what has been written, not for a mere place', () => {
  const placed = { ...CLOSED, draftPoint: point }
  // Texts are trimmed before they count, so two spaces are nothing to lose.
  expect(unfinishedPin({ ...placed, texts: { ...CLOSED.texts, net: '  ' } }, false)).toBeNull()
  expect(unfinishedPin({ ...placed, texts: { ...CLOSED.texts, net: 'GND' } }, false)).toContain('unfinished')
  // Saving is looked at first and blocks even without a place or texts.
  expect(unfinishedPin(CLOSED, true)).toContain('being saved')
})
