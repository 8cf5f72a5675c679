import { expect, test } from 'vitest'
import { isConnectorPart } from './connector-parts.ts'

test.each([
  ['J3', 'Custom:Plug', true],
  ['EXT1', 'Maker_Connectors:HN1x10', true],
  ['SWD1', 'Library:PinHeader_1x05_P2.54mm_Vertical', true],
  ['X1', 'Crystal:Crystal_SMD_3225-4Pin_3.2x2.5mm', false],
  ['TP4', 'Maker_Connectors:TestPoint-1.25mm', false],
  ['U7', 'Protection:USBLC6-2SC6', false],
])('%s as %s: %s', (ref, footprint, expected) => {
  expect(isConnectorPart({ ref, footprint })).toBe(expected)
})
