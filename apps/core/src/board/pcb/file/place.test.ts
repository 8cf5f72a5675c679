/*
 * Runs `placeParts` on tiny boards written out as text and compares the whole file that comes
 * back, so a change to a byte that should have stayed fails as well. One test picks a part among
 * several with the same reference; the table then puts one item after another into the same
 * footprint, moves it once without a turn and once by 90 degrees.
 */
import { expect, test } from 'vitest'
import { placeParts } from './place.ts'

/** A part at 10, 20 with one more item; the same item is to be found in it after the part has moved to 30, 40. */
const part = (place: string, item: string) =>
  `(kicad_pcb (version 20221018) (footprint "F" (layer "F.Cu") (at ${place}) (property "Reference" "J1") ${item}))`

test('of parts that share a reference, the one with that number moves', () => {
  const holes = (...places: string[]) =>
    `(kicad_pcb ${places.map((at) => `(footprint "H" (at ${at}) (property "Reference" "REF**"))`).join('\n')})`
  // The holes are written without an angle, yet the expected text is `3 3 0`: a moved part gets
  // its angle written out even when it is 0.
  const place = (reference: string) =>
    placeParts(Buffer.from(holes('1 1', '2 2')), [{ reference, position: { x: 3, y: 3 } }]).data.toString()
  expect(place('REF** (2)')).toBe(holes('1 1', '3 3 0'))
  // The bare name fits both holes, so it is refused and the message offers the numbered names; a
  // number past the last hole finds nothing.
  expect(() => place('REF**')).toThrow('2 parts called REF**: say "REF** (1)" to "REF** (2)"')
  expect(() => place('REF** (3)')).toThrow('no part REF** (3)')
})

// Pads and texts are placed relative to their part, so a move alone leaves them and a turn changes
// only their angle, as 45 to 135. Zones, letter outlines and barcodes hold places on the board and
// must be shifted too.
test.each<[what: string, item: string, moved: string, turned: string]>([
  ['a pad', '(pad 1 smd rect (at 1 2))', '(pad 1 smd rect (at 1 2))', '(pad 1 smd rect (at 1 2 90))'],
  [
    'a text',
    '(fp_text user "A" (at 1 2 45 unlocked))',
    '(fp_text user "A" (at 1 2 45 unlocked))',
    '(fp_text user "A" (at 1 2 135 unlocked))',
  ],
  // KiCad 7 doesn't open a board in which such a property has got a place.
  ['a property without a place', '(property "Sheetfile" "a.kicad_sch")', '', ''],
  [
    'its own keep-out area and copper',
    '(zone (polygon (pts (xy 10 20) (xy 13 20))) (filled_polygon (pts (xy 10 20) (arc (start 13 20) (mid 12 21) (end 10 22)))))',
    '(zone (polygon (pts (xy 30 40) (xy 33 40))) (filled_polygon (pts (xy 30 40) (arc (start 33 40) (mid 32 41) (end 30 42)))))',
    '(zone (polygon (pts (xy 30 40) (xy 30 37))) (filled_polygon (pts (xy 30 40) (arc (start 30 37) (mid 31 38) (end 32 40)))))',
  ],
  [
    'the letters of a text in a font of the designer',
    '(fp_text user "A" (at 0 0 0) (render_cache "A" 0 (polygon (pts (xy 10 20) (xy 11 21)))))',
    '(fp_text user "A" (at 0 0 0) (render_cache "A" 0 (polygon (pts (xy 30 40) (xy 31 41)))))',
    '(fp_text user "A" (at 0 0 90) (render_cache "A" 0 (polygon (pts (xy 30 40) (xy 31 39)))))',
  ],
  [
    'a barcode, which stands where the board has it,',
    '(barcode (at 12 20 0) (type qr))',
    '(barcode (at 32 40 0) (type qr))',
    '(barcode (at 30 38 90) (type qr))',
  ],
])('%s goes along with its part', (_what, item, moved, turned) => {
  const board = part('10 20', item)
  const place = (rotation: number) =>
    placeParts(Buffer.from(board), [{ reference: 'J1', position: { x: 30, y: 40 }, rotation }]).data.toString()
  expect(place(0)).toBe(part('30 40 0', moved || item))
  // With y pointing down, the zone corner 3 to the right of the part, at 13 20, ends up 3 above
  // it, at 30 37. An empty expectation stands for an item that stays as written.
  expect(place(90)).toBe(part('30 40 90', turned || item))
})
