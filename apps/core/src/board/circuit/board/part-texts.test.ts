/*
 * Checks, on a board with one part close above the other, when `withClearReferences` finds a new
 * place for a reference and when it leaves it alone.
 */
import { expect, test } from 'vitest'
import { readBoard } from '../../pcb/scene.ts'
import { referenceBox, withClearReferences } from './part-texts.ts'

const part = (ref: string, y: number, text: number) =>
  `(footprint "Pad" (layer "F.Cu") (at 10 ${y}) (property "Reference" "${ref}" (at 0 ${text} 0) (layer "F.SilkS")
    (effects (font (size 0.8 0.8) (thickness 0.12)))) (pad "1" smd rect (at 0 0) (size 2 1) (layers "F.Cu")))`
/** `text` is how far the references stand from the middle of their parts. */
const board = (text: number) =>
  readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (5 "F.SilkS" user) (25 "Edge.Cuts" user))
    (gr_rect (start 0 0) (end 20 20) (layer "Edge.Cuts")) ${part('R1', 10, text)} ${part('R2', 8.5, text)})`)

test('the reference of a moved part keeps off others, unless a designer has placed it', () => {
  // 1.15 is half the pad's height, 0.5, plus half the room for letters, 0.65: just where
  // `placeReferences` prints above a part. R1's text then lies on the pad of R2.
  const scene = board(-1.15)
  const [moved] = withClearReferences(scene, new Set(['R1', 'R2'])).values()
  const [text] = referenceBox(moved!)
  expect(text![0] > 11 || text![1] > 10).toBe(true)
  // Nothing lies above R2, and 1.2 is more than 0.002 off the spot, so it counts as a designer's
  // choice.
  expect([
    withClearReferences(scene, new Set(['R2'])).size,
    withClearReferences(board(-1.2), new Set(['R1'])).size,
  ]).toEqual([0, 0])
})
