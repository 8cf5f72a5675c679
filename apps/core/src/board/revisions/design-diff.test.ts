/*
 * Checks how the differences between two revisions are told: as reasons for each part, as nets
 * that came, went or changed, and as summary counts. Parts are built by hand, turned into
 * documents by `comparedDocument` and given to `designDiff` as a board, or as a board with its
 * schematic. Cases copy the shared resistors rather than change them, so the order of the tests
 * doesn't matter.
 */
import { expect, test } from 'vitest'
import type { ComparedPart } from './compared-parts.ts'
import { comparedDocument, designDiff } from './design-diff.ts'

/** A resistor; each net is that of the next pin. */
const part = (ref: string, nets: string[], more: Partial<ComparedPart> = {}): ComparedPart => ({
  ref,
  value: '1k',
  footprint: 'R_0603',
  uuid: ref,
  x: 0,
  y: 0,
  angle: 0,
  flipped: false,
  pads: '',
  pins: nets.map((net, index) => [String(index + 1), net]),
  fitted: true,
  listed: true,
  ...more,
})
/**
 * OUT joins pin 2 of R1 with pin 1 of R2 and of R3, so two of its three pins stay together when R3
 * leaves it.
 */
const R1 = part('R1', ['VCC', 'OUT'])
const R2 = part('R2', ['OUT', 'GND'])
const R3 = part('R3', ['OUT', 'GND'])

type Revision = ComparedPart[]
const diffOf = (older: Revision, newer: Revision) => designDiff({ pcb: comparedDocument({ older, newer }) })

// A shift by 3 and 4 is told as √(9 + 16) = 5 mm. The copy called R9 keeps the `uuid` and pins of
// R1, and is expected as one changed part instead of one removed and one added.
test.each<[string, Revision, Revision, string[]]>([
  ['moved', [R1], [{ ...R1, x: 3, y: 4 }], ['moved 5 mm']],
  ['left out', [R1], [{ ...R1, fitted: false, listed: false }], ['no longer fitted', 'no longer in the parts list']],
  ['renamed', [R1], [{ ...R1, ref: 'R9', x: 1 }], ['was R1', 'moved 1 mm']],
  ['joined to another net', [R1, R2, R3], [R1, R2, part('R3', ['VCC', 'GND'])], ['nets']],
])('a part that was %s', (_case, older, newer, reasons) => {
  const { diff } = diffOf(older, newer)
  expect(diff.components.changed.map((changed) => changed.reasons)).toEqual([reasons])
})

test('nets are told by their pins, and a new name of a net not with each of its parts', () => {
  const { diff, summary } = diffOf(
    [R1, R2, R3],
    [part('R1', ['VCC', 'LED']), part('R2', ['LED', 'GND']), part('R3', ['VCC', 'GND'])],
  )
  expect(diff.components.changed).toEqual([{ ref: 'R3', reasons: ['nets'] }])
  // `toMatchObject` lets fields be left out but still compares the lengths of arrays, so GND,
  // whose pins stay the same, must not turn up.
  expect(diff.nets).toMatchObject({
    added: [
      {
        name: 'LED',
        nodes: [
          { ref: 'R1', pin: '2' },
          { ref: 'R2', pin: '1' },
        ],
      },
    ],
    removed: [{ name: 'OUT' }],
    changed: [
      { name: 'VCC', addedNodes: [{ ref: 'R3', pin: '1' }], removedNodes: [], before: { nodes: [{ ref: 'R1' }] } },
    ],
  })
  expect(summary).toEqual({ added: 0, removed: 0, changed: 1, moved: 0, netsAdded: 1, netsRemoved: 1, netsChanged: 1 })
})

test('what board and schematic have in common is told once, and of the rest, where it has changed', () => {
  const higher = { ...R1, value: '2k' }
  const onBoard = comparedDocument({
    older: [R1, R2],
    newer: [
      { ...higher, x: 2 },
      { ...R2, value: '3k' },
    ],
  })
  const inSchematic = comparedDocument({ older: [R1, R2], newer: [higher, R2, R3] })
  // R1 has the same new value in both documents, so no place is added to it. R3 counts as added
  // because the board, which has it in neither revision, doesn't speak against it.
  expect(designDiff({ pcb: onBoard, schematic: inSchematic }).diff.components).toEqual({
    added: [{ ref: 'R3', value: '1k' }],
    removed: [],
    changed: [
      { ref: 'R1', reasons: ['moved 2 mm', 'value 1k → 2k'] },
      { ref: 'R2', reasons: ['value 1k → 3k on the board only'] },
    ],
  })
  const placed = comparedDocument({ older: [R1, R2], newer: [R1, R2, R3] })
  const drawn = comparedDocument({ older: [R1, R2, R3], newer: [R1, R2, R3] })
  const taken = comparedDocument({ older: [R1, R2, R3], newer: [R1, R2] })
  expect(designDiff({ pcb: placed, schematic: drawn }).diff.components.added).toEqual([{ ref: 'R3', value: '1k' }])
  // One document gains R3 while the other loses it, which makes it changed. "Only" is not
  // appended, as R3 isn't in both newer documents.
  expect(designDiff({ pcb: placed, schematic: taken }).diff.components.changed).toEqual([
    { ref: 'R3', reasons: ['new on the board', 'no longer in the schematic'] },
  ])
})

test('a net that nobody has named is the same on the board and in the schematic, whatever they call it', () => {
  const [a, b, c] = ['R1', 'R2', 'R3'].map((ref) => (net: string) => part(ref, [net]))
  const pcb = {
    older: [a!('Net-(R1-Pad1)'), b!('Net-(R1-Pad1)'), c!('')],
    newer: ['R1', 'R2', 'R3'].map((ref) => part(ref, ['Net-(R1-Pad1)'])),
  }
  const sheets = {
    older: [a!('Net-(R1-A)'), b!('Net-(R1-A)'), c!('unconnected-(R3-A)')],
    newer: [a!('Net-(R3-A)'), b!('Net-(R3-A)'), c!('Net-(R3-A)')],
  }
  // The newer board parts lend their net names to the schematic, so its nets fall together with
  // those of the board.
  const { diff } = designDiff({ pcb: comparedDocument(pcb), schematic: comparedDocument(sheets, pcb.newer) })
  expect(diff.nets).toMatchObject({
    added: [],
    removed: [],
    changed: [{ name: 'Net-(R1-Pad1)', addedNodes: [{ ref: 'R3' }] }],
  })
})
