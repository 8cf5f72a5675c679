import { expect, test } from 'vitest'
import { readBoard } from '../pcb/scene.ts'
import { boardLooks } from './looks.ts'

const looksOf = (mask: string, print = 'White') => {
  const layers = `(layer "F.SilkS" (color "${print}")) (layer "F.Mask" (color "${mask}"))`
  return boardLooks(readBoard(`(kicad_pcb (setup (stackup ${layers} (copper_finish "HAL"))))`))
}

test('a board has the mask and the print that it is ordered with', () => {
  const [red, green, blue] = [1, 3, 5].map((at) => parseInt(looksOf('#E0311DD4').mask[1].slice(at, at + 2), 16))
  expect(red).toBeGreaterThan(120)
  expect(Math.max(green!, blue!)).toBeLessThan(70)
  expect(looksOf('Black').mask).not.toEqual(looksOf('Green').mask)
  expect(looksOf('Not specified').mask).toEqual(looksOf('Green').mask)
  expect(looksOf('Blue', '#FFC800FF').print).toBe('#ffc800')
})

test('print can be read on every mask', () => {
  expect(looksOf('White').print).not.toBe(looksOf('Green').print)
  expect(looksOf('Black', 'Black').print).toBe(looksOf('Green').print)
})
