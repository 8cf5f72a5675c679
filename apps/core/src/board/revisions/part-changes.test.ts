import { expect, test } from 'vitest'
import { partsReader } from './compared-parts.ts'
import { partChanges } from './part-changes.ts'

interface Part {
  ref?: string
  value?: string
  at?: string
  id?: string
  layer?: string
  pad?: string
  nets?: [string, string]
}

const part = ({
  ref = 'R1',
  value = '1k',
  at = '10 10',
  id = 'a',
  layer = 'F',
  pad = '1 1',
  nets = ['VCC', 'OUT'],
}: Part) =>
  `(footprint "R" (layer ${layer}.Cu) (uuid ${id}) (at ${at}) (property Reference ${ref}) (property Value ${value})
    ${nets.map((net, pin) => `(pad ${pin + 1} smd rect (at ${pin} 0 ${at.split(' ')[2] ?? 0}) (size ${pad}) (layers F.Cu) (net "${net}"))`).join('')})`

const read = partsReader()
const partsOf = (...parts: Part[]) =>
  read(
    Buffer.from(
      `(kicad_pcb (layers (0 F.Cu signal) (2 B.Cu signal)) ${parts.map(part).join('')} (segment (start 0 0)))`,
    ),
  )

test.each<[string, Part[], Part[], object[]]>([
  ['nothing', [{}], [{ at: '10.0001 10' }], []],
  ['moved', [{}], [{ at: '13 14' }], [{ kind: 'moved', fromRef: 'R1', toRef: 'R1', distance: 5, reasons: ['moved'] }]],
  ['turned', [{ at: '10 10 -90' }], [{ at: '10 10 180' }], [{ kind: 'moved', reasons: ['turned 90°'] }]],
  ['to the back', [{}], [{ layer: 'B' }], [{ kind: 'moved', reasons: ['on the back'] }]],
  [
    'value',
    [{}],
    [{ value: '2k', at: '10 11' }],
    [{ kind: 'changed', distance: 1, reasons: ['moved', 'value 1k → 2k'] }],
  ],
  ['pads', [{}], [{ pad: '1 2' }], [{ kind: 'changed', reasons: ['pads'] }]],
  ['other net', [{}], [{ nets: ['VCC', 'OUT2'] }], [{ kind: 'changed', reasons: ['nets'] }]],
  ['renamed', [{}], [{ ref: 'R7', at: '20 10' }], [{ kind: 'renamed', fromRef: 'R1', toRef: 'R7', distance: 10 }]],
  ['renamed, saved anew', [{}], [{ ref: 'R7', id: 'b' }], [{ kind: 'renamed', fromRef: 'R1', toRef: 'R7' }]],
  [
    'another part',
    [{}],
    [{ ref: 'R2', id: 'b', at: '20 10' }],
    [
      { kind: 'removed', fromRef: 'R1' },
      { kind: 'added', toRef: 'R2' },
    ],
  ],
])('%s', (_case, older, newer, changes) => {
  expect(partChanges(partsOf(...older), partsOf(...newer))).toMatchObject(changes)
})

test('knows a net that KiCad has named anew by the pins that it joins', () => {
  const joined = (net: string, other = net) =>
    partsOf(
      { nets: ['VCC', net] },
      { ref: 'R2', id: 'b', at: '20 10', nets: [other, 'GND'] },
      { ref: 'R3', id: 'c', at: '30 10', nets: [net === other ? 'Net-(R3)' : net, 'GND'] },
    )
  expect(partChanges(joined('Net-(R1-Pad2)'), joined('Net-(R1-B)'))).toEqual([])
  expect(partChanges(joined('Net-(R1-Pad2)'), joined('Net-(R1-Pad2)', 'Net-(R2-Pad1)'))).toMatchObject([
    { fromRef: 'R2', reasons: ['nets'] },
    { fromRef: 'R3', reasons: ['nets'] },
  ])
})
