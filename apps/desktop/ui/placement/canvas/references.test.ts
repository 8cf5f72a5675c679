/*
 * Checks which references placeReferences finds room for on a small board with one large part on
 * the back and three on the front.
 */
import { expect, test } from 'vitest'
import { importBoard } from '../geometry/board/import-board.ts'
import { placeReferences } from './references.ts'
import { shownParts } from './shown.ts'

const part = (
  ref: string,
  layer: string,
  x: number,
  half: number,
) => `(footprint "Lib:Part" (layer "${layer}") (at ${x} 10)
  (property "Reference" "${ref}") (fp_rect (start ${-half} ${-half}) (end ${half} ${half}) (layer "${layer[0]}.CrtYd")))`

const session = importBoard(`(kicad_pcb (gr_rect (start 0 0) (end 40 20) (layer "Edge.Cuts"))
  ${part('U1', 'F.Cu', 10, 4)} ${part('DISPLAY', 'B.Cu', 15, 9)} ${part('C1', 'F.Cu', 25, 0.5)} ${part('C2', 'F.Cu', 26, 0.5)})`)

/** Ten pixels to the millimetre, where a reference is about a millimetre high. */
const named = (selected: string[] = []) => {
  const parts = shownParts(session, 'both')
  const ids = new Set(session.parts.filter(({ ref }) => selected.includes(ref)).map(({ id }) => id))
  const places = placeReferences(parts, ids, 0.1)
  return parts.filter(({ id }) => places.has(id)).map(({ ref }) => ref)
}

test('the front lies over the back, and only references that have room are written', () => {
  // References are 1.1 mm high, so those of C1 and C2, about 1.4 mm wide and 1 mm apart, would
  // overlap. The later part, C2, is served first and wins, unless C1 is selected. The names come
  // in drawing order, back first.
  expect(named()).toEqual(['DISPLAY', 'U1', 'C2'])
  expect(named(['C1'])).toEqual(['DISPLAY', 'U1', 'C1'])
})
