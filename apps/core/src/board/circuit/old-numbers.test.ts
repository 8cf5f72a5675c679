import { expect, test } from 'vitest'
import { oldPins } from './old-numbers.ts'

test.each([
  ['another regulator', 'AP2112K-3.3', 'XC6206P332', ['U1 is still drawn as AP2112K-3.3: XC6206P332']],
  ['the same with another voltage', 'AP2112K-3.3', 'AP2112K-1.8', []],
  ['the same of another maker', 'AP2112K-3.3', 'SPX2112M', []],
  ['a part that was drawn by a general symbol', 'Regulator', 'XC6206P332', []],
])('a chip that becomes %s is told where its pins are still those of the old one', (_what, value, next, said) => {
  const old = { value, footprint: 'Package_TO_SOT_SMD:SOT-23-5', symbol: 'Regulator_Linear:AP2112K-3.3', fields: {} }
  const notes = oldPins([{ ref: 'U1', old, now: { ...old, value: next } }])
  expect(notes).toEqual(said.map((text) => expect.stringContaining(text)))
})
