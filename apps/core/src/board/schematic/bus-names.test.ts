import { expect, test } from 'vitest'
import { busWires } from './bus-names.ts'

const aliases = new Map([
  ['ULPI', ['DATA[0..1]', '~{RESET}']],
  ['LOOP', ['{LOOP}', '{LOOP}']],
])

test.each([
  ['D[2..0]', ['D0', 'D1', 'D2']],
  ['~{CS[0..1]}', ['~{CS0}', '~{CS1}']],
  ['I2C{SCL SDA}', ['I2C.SCL', 'I2C.SDA']],
  ['HDMI{D[0..1],CK+,SCL}', ['HDMI.D0', 'HDMI.D1', 'HDMI.CK+', 'HDMI.SCL']],
  ['AUX_PHY{ULPI}', ['AUX_PHY.DATA0', 'AUX_PHY.DATA1', 'AUX_PHY.~{RESET}']],
  ['{A ~{B}}', ['A', '~{B}']],
  ['~{RESET}', []],
  ['V_{IO}', []],
  ['X[0..999999999]', []],
  ['{LOOP}', ['{LOOP}']],
])('the wires of %s', (name, wires) => expect(busWires(name, aliases).map((wire) => wire.name)).toEqual(wires))
