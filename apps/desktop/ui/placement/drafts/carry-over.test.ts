import { expect, test } from 'vitest'
import { board, footprint } from '../../../../../tests/placement-board.ts'
import { readPlacement } from '../geometry/board/load-session.ts'
import { carryOver } from './carry-over.ts'

const opened = (...footprints: string[]) => readPlacement(board(...footprints), 'board.kicad_pcb')

test('a layout is laid over what was saved meanwhile, part by part', () => {
  const draft = opened(footprint('R1', 110, 110), footprint('C1', 130, 110), footprint('C2', 135, 110))
  const [r1, c1] = draft.parts
  Object.assign(r1!, { x: 115, angle: 90 })
  Object.assign(c1!, { group: 'filter' })
  draft.netWeights = { GND: 0 }

  const saved = opened(footprint('L1', 120, 120), footprint('C1', 131, 112), footprint('R1', 111, 111, '22k'))
  expect(carryOver(draft, saved)).toBe(true)
  expect(saved.parts).toMatchObject([
    { ref: 'L1', x: 120, y: 120 },
    { ref: 'C1', x: 131, y: 112, group: 'filter' }, // only KiCad has moved it
    { ref: 'R1', x: 115, y: 110, angle: 90, value: '22k' },
  ])
  expect(saved.netWeights).toEqual({ GND: 0 })
  expect(carryOver(opened(footprint('R1', 1, 1)), saved)).toBe(false)
})
