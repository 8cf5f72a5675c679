/*
 * Sorts sample net names into generated, rail and signal, and checks the leaf name shown for them.
 */
import { expect, test } from 'vitest'
import { isGeneratedNet, isRailNet, namedNet } from './net-names.ts'

// Generated prefixes are case-sensitive and count only at the very start, so "net-(" and a name
// below a sheet are signals. "3V3-EN" fails at the hyphen.
test.each<[kind: string, names: string[]]>([
  ['generated', ['Net-(U1-Pad3)', 'unconnected-(J1-Pad2)', 'N$5', 'GND/', '']],
  ['rail', ['GND', 'agnd', 'DGND_ISO', 'VSS', 'vssa', 'EARTH', '0V', '0v', '/power/GND']],
  ['rail', ['+3V3', '3.3V', '-5V', '5V0', '0V5', '+12V_IN', 'VCC', 'vdd_3v3', 'VBUS', '-VIN', 'VIO', '/power/+3V3']],
  ['signal', ['XGND', 'VREF', 'V', '+V', '12', 'net-(U1-Pad3)', '/sheet/Net-(U1-Pad3)', '3V3-EN']],
])('%s nets: %j', (kind, names) => {
  const kindOf = (name: string) => (isGeneratedNet(name) ? 'generated' : isRailNet(name) ? 'rail' : 'signal')
  // Keeps the misjudged names, so a failure lists them.
  expect(names.filter((name) => kindOf(name) !== kind)).toEqual([])
})

test('a named net is called by its leaf name', () => {
  expect(['/power/+3V3', '/sheet/Net-(U1-Pad3)', 'N$5', null].map(namedNet)).toEqual([
    '+3V3',
    'Net-(U1-Pad3)',
    null,
    null,
  ])
})
