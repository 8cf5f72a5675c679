import { expect, test } from 'vitest'
import { readBoard } from '../pcb/scene.ts'
import { designLines } from './design-lines.ts'

const part = (ref: string, value: string, pins: number) =>
  `(footprint "Test:${value}" (layer "F.Cu") (at 0 0) (property "Reference" "${ref}") (property "Value" "${value}")
    ${Array.from({ length: pins }, (_, index) => `(pad "${index + 1}" smd rect (at ${index} 0) (size 0.5 0.5) (layers "F.Cu"))`).join(' ')})`

test('what comes first has a line of its own, and many alike share one', () => {
  const keys = Array.from({ length: 70 }, (_, index) => part(`SW${index + 1}`, 'Key', 2))
  const others = [part('R1', '1k', 2), part('J1', 'USB', 4), part('U1', 'Chip', 8)]
  const board = `(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal)) ${[...keys, ...others].join(' ')})`
  const [, ...lines] = designLines({}, readBoard(board)).split('\n')
  expect(lines.map((one) => one.slice(0, 9))).toEqual(['U1 | Chip', 'J1 | USB ', 'Key: SW1,', '1k: R1'])
})

test('parts that are named come first, then those around a place', () => {
  const board = `(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal)) ${['R1', 'R2', 'R3'].map((ref) => part(ref, '1k', 2)).join(' ')})`
  const question = { references: ['R3', 'R9'], near: { x: 0, y: 0, radius: 2 } }
  const lines = designLines(question, readBoard(board)).split('\n')
  expect(lines.map((one) => one.split(' | ')[0])).toEqual(['R3', 'There is no part R9.', 'R1', 'R2'])
})
