import { expect, test } from 'vitest'
import { mayFeed, soundsLikeSupply } from './circuit.ts'

test('what only measures or switches a supply is none', () => {
  const names = ['VBAT', 'VDD_IO', 'VCC3V3', '+3V3', 'VBAT_ADC', 'VIN_MON', 'VBUS_DET', 'VCC_EN']
  expect(names.filter(soundsLikeSupply)).toEqual(['VBAT', 'VDD_IO', 'VCC3V3', '+3V3'])
})

test.each([
  ['a plug', 'J1', 'passive 1', ['+5V', 'GND'], true],
  ['a plug whose symbol calls it a load', 'J1', 'power_in VBUS', ['+5V', 'GND'], true],
  ['a coil behind a converter', 'L1', 'passive 2', ['SW', '+5V'], true],
  ['a diode behind another supply', 'D1', 'passive K', ['VBUS', '+5V'], true],
  ['a diode behind a coil', 'D1', 'passive K', ['SW', '+5V'], true],
  ['a resistor behind another supply', 'R1', 'passive 2', ['VBUS', '+5V'], true],
  ['a chip', 'U1', 'power_in VDD', ['+5V', 'GND', 'SDA'], false],
  ['a capacitor', 'C1', 'passive 1', ['+5V', 'GND'], false],
  ['a pull-up', 'R1', 'passive 1', ['+5V', 'SDA'], false],
  ['a lamp', 'D1', 'passive A', ['+5V', 'LAMP'], false],
  ['a diode that protects', 'D1', 'passive K', ['+5V', 'GND'], false],
])('%s may feed a supply, or only takes from it', (_what, ref, pin, nets, feeds) => {
  const [type = '', name = ''] = pin.split(' ')
  expect(mayFeed('+5V', { ref, value: '4.7k', name, type, nets })).toBe(feeds)
})

test.each([
  ['0R', true],
  ['10m', true],
  ['R010', true],
  ['2.2', true],
  ['10M', false],
  ['4k7', false],
  ['4K7', false],
  ['47', false],
])('a resistor of %s may feed a supply from behind a fuse, or only pulls', (value, feeds) => {
  expect(mayFeed('+5V', { ref: 'R1', value, name: '~', type: 'passive', nets: ['FUSED', '+5V'] })).toBe(feeds)
})
