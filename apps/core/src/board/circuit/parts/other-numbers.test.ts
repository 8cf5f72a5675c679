import { expect, test } from 'vitest'
import { FootprintLibrary } from './footprint-library.ts'
import { otherNumbers } from './other-numbers.ts'

const withPads = (count: number) =>
  `(footprint "Part" ${Array.from({ length: count }, (_, pin) => `(pad "${pin + 1}" smd rect (at ${pin} 0) (size 0.5 0.5))`).join(' ')})`
const tab = '(pad "3" smd rect (at 0 5) (size 6 6))'
const footprints = new FootprintLibrary((_library, name) =>
  Promise.resolve(
    withPads(/4Pin/.test(name) ? 4 : /TabPin1/.test(name) ? 2 : 3).replace(/\)$/, /HSOF/.test(name) ? `${tab})` : ')'),
  ),
)

test.each([
  ['Transistor_FET:Q_NMOS_GSD', 'Package_TO_SOT_SMD:SOT-23', []],
  ['Transistor_BJT:Q_NPN_BEC', 'Package_TO_SOT_SMD:SOT-323_SC-70', []],
  ['Transistor_FET:Q_NMOS_GSD', 'Package_TO_SOT_THT:TO-220-3_Vertical', ['1 G, 2 S, 3 D']],
  ['Transistor_BJT:Q_NPN_BEC', 'Package_TO_SOT_THT:TO-92_Inline', ['1 B, 2 E, 3 C']],
  ['Transistor_FET:Q_PMOS_GSD', 'Package_TO_SOT_SMD:SOT-23-6', ['1 G, 2 S, 3 D']],
  ['Device:Q_NMOS_GSD', 'Package_TO_SOT_THT:TO-220-3_Vertical', ['1 G, 2 S, 3 D']], // where it lay until KiCad 7
  ['Transistor_FET:Q_NMOS_GSD', 'Package_TO_SOT_SMD:Infineon_PG-HSOF-8-1', []],
  ['Transistor_FET:IRLZ44N', 'Package_TO_SOT_THT:TO-220-3_Vertical', []],
  ['Device:D_Schottky', 'Package_TO_SOT_SMD:SOT-23', ['1 K, 2 A']],
  ['Device:D_Schottky', 'Package_TO_SOT_SMD:TO-252-2_TabPin1', []],
  ['Device:D_Schottky', 'Diode_SMD:D_Powermite3', []],
  ['Diode:BAT54W', 'Package_TO_SOT_SMD:SOT-323_SC-70', []],
  ['Device:Crystal', 'Crystal:Crystal_HC49-U-3Pin_Vertical', []],
  ['Device:Crystal', 'Crystal:Crystal_SMD_3225-4Pin_3.2x2.5mm', ['between 1 and 3']],
])('the pins of %s in %s are told apart from others with the same numbers', async (symbol, footprint, said) => {
  const reasons = await otherNumbers({ ref: 'Q1', symbol, footprint }, footprints)
  expect(reasons).toEqual(said.map((words) => expect.stringContaining(words)))
})
