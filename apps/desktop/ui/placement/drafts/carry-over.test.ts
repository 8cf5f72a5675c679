/*
 * Checks how a draft's edits are merged into a newer reading of the same board. Both sides are
 * sessions read from generated board text; the draft is edited, `carryOver` changes the saved
 * session in place, and the assertions look at that one. What counts as an edit is a difference
 * from the draft's own file, not from the saved board.
 */
import { electricalPads } from '@orvenix/common/kicad/footprint'
import { child } from '@orvenix/common/kicad/tree'
import { expect, test } from 'vitest'
import { board, footprint } from '../../../../../tests/placement-board.ts'
import { addPlacementFootprint } from '../geometry/board/add-footprint.ts'
import { readPlacement } from '../geometry/board/load-session.ts'
import { replaceFootprint } from '../geometry/board/replace-footprint.ts'
import { setPartValue } from '../geometry/moves/edit-part.ts'
import { carryOver } from './carry-over.ts'

const opened = (...footprints: string[]) => readPlacement(board(...footprints), 'board.kicad_pcb')

test('a layout is laid over what was saved meanwhile, part by part', () => {
  const draft = opened(footprint('R1', 110, 110), footprint('C1', 130, 110), footprint('C2', 135, 110))
  const [r1, c1] = draft.parts
  Object.assign(r1!, { x: 115, angle: 90 })
  Object.assign(c1!, { group: 'filter' })
  draft.netWeights = { GND: 0 }

  // The parts come in another order, so matching by index would fail. C2 is gone: its numeric id
  // marks it as a part of the old board, so it isn't put back.
  const saved = opened(footprint('L1', 120, 120), footprint('C1', 131, 112), footprint('R1', 111, 111, '22k'))
  expect(carryOver(draft, saved)).toBe(true)
  // Position and angle travel as one: R1 gets y 110 from the draft, although only its x and angle
  // were edited there and the saved y is 111.
  expect(saved.parts).toMatchObject([
    { ref: 'L1', x: 120, y: 120 },
    { ref: 'C1', x: 131, y: 112, group: 'filter' }, // only KiCad has moved it
    { ref: 'R1', x: 115, y: 110, angle: 90, value: '22k' },
  ])
  expect(saved.netWeights).toEqual({ GND: 0 })
  // R1 stands elsewhere here, at 1, 1, but just as in its own file, so nothing is carried.
  expect(carryOver(opened(footprint('R1', 1, 1)), saved)).toBe(false)
})

test('other footprints and values go along, and parts that were added', () => {
  const draft = opened(footprint('R1', 110, 110), footprint('C1', 130, 110), footprint('C2', 135, 110))
  const [r1, c1] = draft.parts
  const library = (pads: string) => `(footprint "Wide" (layer "F.Cu") ${pads} (fp_line (start -3 0) (end 3 0)))`
  const pad = '(pad "1" smd rect (at 0 0) (size 2 2) (layers "F.Cu"))'
  replaceFootprint(r1!, library(pad), 'Wide')
  replaceFootprint(c1!, library(pad), 'Wide')
  setPartValue(c1!, '22n')
  addPlacementFootprint(draft, library(''), 'MountingHole', [105, 105])

  const saved = opened(footprint('R1', 116, 110, '47k'), footprint('C1', 130, 110))
  // Pad "A" has no counterpart in the wide footprint, so the swap fails for C1, while its value is
  // still carried.
  saved.parts[1]!.node = opened(footprint('C1', 130, 110).replace('pad "1"', 'pad "A"')).parts[0]!.node
  expect(carryOver(draft, saved)).toBe(true)
  expect(saved.parts).toMatchObject([
    { ref: 'R1', footprint: 'Wide', x: 116, value: '47k' }, // moved and valued in KiCad
    { ref: 'C1', footprint: 'Test:Pad', x: 130, value: '22n' }, // whose pads fit no longer
    { ref: 'H1', footprint: 'MountingHole', x: 105 },
  ])
  // The library's pad names no net, so GND must have come from the pad that it replaced.
  const [wide] = electricalPads(saved.parts[0]!.node)
  expect(child(wide!, 'net')).toEqual(['net', '1', '"GND"'])
})
