import { describe, expect, test } from 'vitest'
import {
  canEditLinkPins,
  checkPinMap,
  connectionCandidates,
  linkPinMap,
  pinCheckLabel,
  pinKind,
  pinPairsForLink,
  rankConnectionTargets,
  sortedBoardParts,
  suggestPinMap,
} from './pin-map.ts'

const part = (pins: Record<string, string>) => ({ pads: Object.entries(pins).map(([pin, net]) => ({ pin, net })) })

test.each([
  ['GND', 'gnd', 'match'],
  ['/sheet1/SDA', 'SDA', 'match'],
  ['GND', 'AGND', 'differs'],
  ['SDA', '3V3', 'differs'],
  ['GND', '+3V3', 'conflict'],
  ['VCC', '5V', 'conflict'],
  ['+3V3', '3.3V', 'match'],
  ['+5V', '-5V', 'conflict'],
  ['unconnected-(J1-Pad3)', 'SDA', 'unnamed'],
  [undefined, 'SDA', 'unnamed'],
])('%s against %s is "%s"', (a, b, kind) => expect(pinKind(a, b)).toBe(kind))

test('a check names conflicts before doubts, and counts the pins left over', () => {
  const source = part({ 1: 'GND', 2: 'SDA', 3: 'SCL' }).pads
  const target = part({ 1: 'GND', 2: 'SDA', 3: '+5V' }).pads
  const check = (...pins: string[]) =>
    checkPinMap(
      source,
      target,
      pins.map((pin) => ({ a: pin.charAt(0), b: pin.charAt(1) })),
    )
  expect([check(), check('11', '22'), check('11', '22', '33'), check('13')].map(pinCheckLabel)).toEqual([
    'No pins stated yet',
    '1 named pin not mapped',
    '1 with different names',
    '1 power conflict, 2 named pins not mapped',
  ])
  expect([check(), check('11', '22'), check('13')].map(({ status }) => status)).toEqual(['none', 'review', 'conflict'])
  expect(pinCheckLabel(checkPinMap(source.slice(0, 1), target, [{ a: '1', b: '1' }]))).toBe(
    'All 1 pins agree by net name',
  )
})

describe('suggested pins', () => {
  test.each([
    ['follow the nets', { 1: 'A', 2: 'B' }, { 1: 'B', 2: 'A' }, { 1: '2', 2: '1' }],
    ['take free pins in natural order', { 1: 'GND', 3: 'GND' }, { 10: 'GND', 5: 'GND' }, { 1: '5', 3: '10' }],
    ['keep equal pin names together', { 5: 'GND', 6: 'GND' }, { 2: 'GND', 5: 'GND' }, { 5: '5', 6: '2' }],
    ['tell letter case apart', { 1: 'gnd' }, { 1: 'GND' }, {}],
    ['know no special names', { constructor: 'A' }, { valueOf: 'A' }, { constructor: 'valueOf' }],
  ])('%s', (_case, source, target, expected) => {
    expect({ ...suggestPinMap(part(source), part(target)) }).toEqual(expected)
  })
})

test('a saved link is edited from the end that has one partner for each pin', () => {
  const [a, b] = [
    { boardPath: 'a.kicad_pcb', ref: 'J1' },
    { boardPath: 'b.kicad_pcb', ref: 'J2' },
  ]
  const pins = [
    { a: '1', b: '2' },
    { a: '1', b: '3' },
  ]
  expect([canEditLinkPins({ a, b, pins }, a), canEditLinkPins({ a, b, pins }, b)]).toEqual([false, true])
  expect(pinPairsForLink({ ...linkPinMap({ a, b, pins }, b), 4: '' }, false)).toEqual(pins)
})

test('connectors and parts that share signals come first', () => {
  const parts = ['R1', 'J10', 'C2', 'J2', 'USB1'].map((ref) => ({
    ref,
    nets: ref === 'C2' ? ['/x/SDA', 'GND'] : ['GND'],
  }))
  const source = { ref: 'J1', nets: ['SDA', 'GND'] }
  expect(sortedBoardParts(parts).map(({ ref }) => ref)).toEqual(['J2', 'J10', 'USB1', 'C2', 'R1'])
  expect(rankConnectionTargets(source, parts).map(({ ref }) => ref)).toEqual(['C2', 'J2', 'J10', 'USB1', 'R1'])
  expect([...connectionCandidates(source, parts)]).toEqual([['C2', 1]])
})
