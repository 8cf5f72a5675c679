import { expect, test } from 'vitest'
import { readBoard } from '../../pcb/scene.ts'
import { labelsLeftBehind } from './left-labels.ts'

const part = (ref: string, x: number) => `(footprint "Plug" (layer "F.Cu") (at ${x} 10) (property "Reference" "${ref}")
  (fp_rect (start -2 -2) (end 2 2) (layer "F.CrtYd")) (pad "1" smd rect (at 0 0) (size 1 1) (layers "F.Cu")))`
const board = (first: number) =>
  readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (5 "F.SilkS" user) (31 "F.CrtYd" user))
    (gr_text "IN" (at 10 13) (layer "F.SilkS") (effects (font (size 1 1) (thickness 0.15))))
    (gr_text "OUT" (at 30 13) (layer "F.SilkS") (effects (font (size 1 1) (thickness 0.15))))
    ${part('J1', first)} ${part('J2', 30)})`)

test.each([
  ['far away', 20, ['Texts of the board stay where they are: J1 stood beside "IN".']],
  ['a little', 10.5, []],
])('a part that moves %s leaves what is printed beside it', (_how, x, told) => {
  expect(labelsLeftBehind(['J1'], board(10), board(x))).toEqual(told)
})
