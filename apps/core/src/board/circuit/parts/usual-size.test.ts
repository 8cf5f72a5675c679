import { expect, test } from 'vitest'
import { usualSize } from './usual-size.ts'

test.each([
  ['C1', ['100n', '0.47uF', '4u7', '22uF 6.3V'], ['47u', '470uF 25V', '1000u', '1mF']],
  ['L1', ['10nH', '120R 100MHZ', '10nH 300mA'], ['4.7uH', '4u7', '22uH 3A']],
  ['FB1', ['600R 500mA', '120R@100MHz 2A'], []],
  ['R1', ['10k', '0R5', '2M2', '4.7k 1%', '10k 0.1W', '10k 1/10W', '0R 1A'], ['0.01R 2W', '10R 1/2W', '1R 0.5W']],
  ['D1', ['1N4148W', 'BAT54', '1N4148W 0.15A', 'B5819W 1A'], ['Schottky 3A']],
])('%s has a usual footprint, but not for values that are hardly ever so small', (ref, usual, larger) => {
  expect([...usual, ...larger].filter((value) => usualSize(ref, value).isTooSmall)).toEqual(larger)
})
