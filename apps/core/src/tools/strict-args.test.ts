import { expect, test } from 'vitest'
import { schemaOf } from './for-agents.ts'
import { TOOLS } from './index.ts'
import { withoutBlanks } from './strict-args.ts'

test.each([
  [
    'schematic_edit',
    { parts: [{ ref: 'U1', value: null, pins: { 1: null, 2: 'SDA' } }], remove: null },
    { parts: [{ ref: 'U1', pins: { 1: null, 2: 'SDA' } }] }, // null is a pin that is to lead nowhere
  ],
  ['design_inspect', { references: [], nets: ['GND'], near: null }, { nets: ['GND'] }],
])('what agents fill with nothing is left out: %s', (name, given, meant) => {
  expect(withoutBlanks(schemaOf(TOOLS.find((tool) => tool.name === name)!), given)).toEqual(meant)
})
