import { expect, test } from 'vitest'
import { soundsLikeSupply } from './circuit.ts'

test('what only measures or switches a supply is none', () => {
  const names = ['VBAT', 'VDD_IO', 'VCC3V3', '+3V3', 'VBAT_ADC', 'VIN_MON', 'VBUS_DET', 'VCC_EN']
  expect(names.filter(soundsLikeSupply)).toEqual(['VBAT', 'VDD_IO', 'VCC3V3', '+3V3'])
})
