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
  /** Marks of KiCad, such as "dnp". */
  marks?: string
}

const part = ({
  ref = 'R1',
  value = '1k',
  at = '10 10',
  id = 'a',
  layer = 'F',
  pad = '1 1',
  nets = ['VCC', 'OUT'],
  marks = '',
}: Part) =>
  `(footprint "R" (attr smd ${marks}) (layer ${layer}.Cu) (uuid ${id}) (at ${at}) (property Reference ${ref}) (property Value ${value})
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
  [
    'left out',
    [{}],
    [{ marks: 'dnp exclude_from_bom' }],
    [{ kind: 'changed', reasons: ['no longer fitted', 'no longer in the parts list'] }],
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
      { kind: 'removed', fromRef: 'R1', was: '1k | R | front 10, 10, 0° | 1=VCC, 2=OUT' },
      { kind: 'added', toRef: 'R2' },
    ],
  ],
])('%s', (_case, older, newer, changes) => {
  expect(partChanges(partsOf(...older), partsOf(...newer))).toMatchObject(changes)
})

test.each<[string, Part[], Part[], object[]]>([
  [
    'copies',
    [{}],
    [{}, { id: 'b', at: '20 10' }, { id: 'c', at: '30 10' }],
    [
      { kind: 'added', toRef: 'R1 (2)' },
      { kind: 'added', toRef: 'R1 (3)' },
    ],
  ],
  [
    'one of two has moved, and the file has them the other way round',
    [{}, { id: 'b', at: '20 10' }],
    [{ id: 'b', at: '25 10' }, {}],
    [{ kind: 'moved', fromRef: 'R1 (2)', toRef: 'R1', distance: 5 }],
  ],
  [
    'the same places under other ids',
    [{ ref: 'REF**' }, { ref: 'REF**', id: 'b', at: '20 10' }],
    [
      { ref: 'REF**', id: 'd', at: '20 10' },
      { ref: 'REF**', id: 'c' },
    ],
    [],
  ],
  [
    'a copy that has got its own number',
    [{}, { id: 'b', at: '20 10' }],
    [{}, { ref: 'R2', id: 'b', at: '20 10' }],
    [{ kind: 'renamed', fromRef: 'R1 (2)', toRef: 'R2' }],
  ],
])('parts that share a reference: %s', (_case, older, newer, changes) => {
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

test('tells that two nets which KiCad has named are one now, or one is two', () => {
  const board = (...nets: string[]) =>
    partsOf(
      ...nets.map((net, index) => ({ ref: `R${index + 1}`, id: `${index}`, nets: [net, 'GND'] as [string, string] })),
    )
  const apart = board('Net-(Q4-D)', 'Net-(Q4-D)', 'Net-(D1-Pad2)', 'Net-(D1-Pad2)')
  const joined = board('Net-(D1-A)', 'Net-(D1-A)', 'Net-(D1-A)', 'Net-(D1-A)')
  const told = [
    { fromRef: 'R3', reasons: ['nets'] },
    { fromRef: 'R4', reasons: ['nets'] },
  ]
  expect(partChanges(apart, joined)).toMatchObject(told)
  expect(partChanges(joined, apart)).toMatchObject(told)
})

test('a part on the other side has the same pads, and so has a board that another version has saved', () => {
  const board = (version: number, side: string, pads: string) =>
    read(
      Buffer.from(`(kicad_pcb (version ${version}) (layers (0 F.Cu signal) (31 B.Cu signal))
        (footprint "R" (layer ${side}.Cu) (at 10 10) (property Reference R1) ${pads}))`),
    )
  const pad = (about: string, layers: string) => `(pad ${about} (size 1 0.5) (layers ${layers}))`
  const front = board(
    20211014,
    'F',
    pad('1 smd rect (at -0.7875 1 30)', 'F.Cu') + pad('2 np_thru_hole circle (at 0 0)', '*.Cu'),
  )
  const back = board(
    20241229,
    'B',
    pad('1 smd rect (at -0.7875000001 -1 -30)', 'B.Cu') + pad('"" np_thru_hole circle (at 0 0)', 'F.Cu B.Cu'),
  )
  expect(partChanges(front, back)).toMatchObject([{ reasons: ['on the back'] }])

  const named = (version: number, net: string) =>
    board(version, 'F', `(pad 1 smd rect (at 0 0) (layers F.Cu) (net 1 "${net}"))`)
  expect(partChanges(named(20171130, '/~RESET'), named(20241229, '/~{RESET}'))).toEqual([])
})
