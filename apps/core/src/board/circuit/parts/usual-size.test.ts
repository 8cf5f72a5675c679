import { expect, test } from 'vitest'
import { usualSize } from './usual-size.ts'

test.each([
  ['C1', ['100n', '0.47uF', '4u7', '22uF 6.3V'], ['47u', '470uF 25V', '1000u', '1mF']],
  ['L1', ['10nH', '120R 100MHZ'], ['4.7uH', '4u7', '22uH 3A']],
  ['R1', ['10k', '0R5', '2M2', '4.7k 1%'], ['0.01R 2W', '10R 1/2W']],
  ['D1', ['1N4148W', 'BAT54'], ['Schottky 3A']],
])('%s has a usual footprint, but not for values that are never so small', (ref, usual, larger) => {
  expect([...usual, ...larger].filter((value) => usualSize(ref, value).isTooSmall)).toEqual(larger)
})
