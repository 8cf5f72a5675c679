import { expect, test } from 'vitest'
import { designRules } from '../../pcb/rules.ts'
import { readBoard } from '../../pcb/scene.ts'
import { troublesAround } from './new-troubles.ts'

const part = (ref: string, x: number) =>
  `(footprint "Pad" (layer "F.Cu") (at ${x} 5) (property "Reference" "${ref}") (pad "1" smd rect (at 0 0) (size 1 1) (layers "F.Cu") (net "${ref}"))
    (fp_rect (start -1 -1) (end 1 1) (layer "F.CrtYd") (stroke (width 0.05)) (fill no)))`
const board = (x: number) =>
  readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (5 "F.CrtYd" user))
    ${part('R1', x)} ${part('R2', 10)} ${part('R3', 30)} ${part('R4', 31.1)})`)

test('what has become worse around a moved part is named, and nothing that was so before', async () => {
  const now = board(8.9)
  const troubles = (x: number) => troublesAround(['R1'], board(x), now, designRules(now.root))
  expect(await troubles(5)).toEqual(['R1 covers R2 now.', 'Copper too near to other copper now: R1 and R2.'])
  expect(await troubles(8.9)).toEqual([])
})
