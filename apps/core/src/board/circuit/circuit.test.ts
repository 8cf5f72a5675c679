import { expect, test } from 'vitest'
import { mayFeed, soundsLikeSupply } from './circuit.ts'

test('what only measures or switches a supply is none', () => {
  const names = ['VBAT', 'VDD_IO', 'VCC3V3', '+3V3', 'VBAT_ADC', 'VIN_MON', 'VBUS_DET', 'VCC_EN']
  expect(names.filter(soundsLikeSupply)).toEqual(['VBAT', 'VDD_IO', 'VCC3V3', '+3V3'])
})

test.each([
  ['a plug', 'J1', 'passive', ['+5V', 'GND'], true],
  ['a coil behind a converter', 'L1', 'passive', ['SW', '+5V'], true],
  ['a diode behind another supply', 'D1', 'passive', ['VBUS', '+5V'], true],
  ['a resistor behind another supply', 'R1', 'passive', ['VBUS', '+5V'], true],
  ['a chip', 'U1', 'power_in', ['+5V', 'GND', 'SDA'], false],
  ['a capacitor', 'C1', 'passive', ['+5V', 'GND'], false],
  ['a pull-up', 'R1', 'passive', ['+5V', 'SDA'], false],
  ['a diode that protects', 'D1', 'passive', ['+5V', 'GND'], false],
])('%s may feed a supply, or only takes from it', (_what, ref, type, nets, feeds) => {
  expect(mayFeed('+5V', { ref, type, nets })).toBe(feeds)
})
