/*
 * Checks how a part takes on another footprint and how a new one is added to a board, using small
 * boards and footprints written as text. `PADS` and `NEW` share the pad numbers 1 and 2, so that a
 * replacement fits unless a case edits one of them. `partOf` imports its board anew at each call,
 * so a test can change its part in place without disturbing the others.
 */
import { partFromNode } from '@orvenix/common/kicad/footprint'
import { child, children, val, type KicadList } from '@orvenix/common/kicad/tree'
import { expect, test } from 'vitest'
import { addPlacementFootprint } from './add-footprint.ts'
import { importBoard } from './import-board.ts'
import { replaceFootprint, replacementPreview } from './replace-footprint.ts'
import type { PlacementPart } from './session.ts'

const PADS = '(pad "1" smd rect (at 1 1 0) (size 1 1) (net 1 "GND")) (pad "2" smd rect (at 3 1) (size 1 1))'
const board = (side: string, pads = PADS) =>
  importBoard(`(kicad_pcb (gr_rect (start 0 0) (end 40 30) (layer "Edge.Cuts"))
    (footprint "Old" (layer "${side}.Cu") (at 5 5 90) (uuid "own") (path "/sheet/symbol")
      (property "Reference" "R1") (property "Value" "10k" (uuid "old")) ${pads}))`)
const partOf = (...arguments_: Parameters<typeof board>) => board(...arguments_).parts[0]!

/**
 * Pad 1 comes twice here and after pad 2, which shows that nets follow the numbers and not the
 * order of pads. The courtyard from (-2, -1) to (2, 3) gives the expected bounds.
 */
const NEW = `(footprint "New" (version 20260206) (layer "F.Cu") (property "Value" "New" (at 0 2 0) (effects (font (size 1 1))))
  (fp_rect (start -2 -1) (end 2 3) (layer "F.CrtYd") (uuid "drawn"))
  (pad "2" smd rect (at 1 1 30) (size 1 1) (layers "F.Cu" "F.Mask")) (pad "1" thru_hole oval (at -1 1) (size 1 1) (layers "*.Cu"))
  (pad "1" smd rect (at 0 0) (layers "F.Cu" "B.Cu")) (pad "" np_thru_hole circle (at 0 0)))`

const nets = (node: KicadList) => children(node, 'pad').map((pad) => [val(pad[1]), val(child(pad, 'net')?.at(-1))])
const ids = (list: KicadList): string[] =>
  list.flatMap((item) => (typeof item === 'string' ? [] : item[0] === 'uuid' ? [val(item[1])] : ids(item)))

test('another footprint takes over nets, texts and the place in the schematic', () => {
  const part = partOf('F')
  const before = structuredClone(part.node)
  const old = part.node
  replaceFootprint(part, NEW, 'Lib:New')
  // Copies of a session share the node, so a replacement must put a new one in its place and leave
  // the old as it was.
  expect(old).toEqual(before)
  // The part stays turned by 90 while its new node is unturned, hence the original angle of 0.
  expect(part).toMatchObject({ ref: 'R1', value: '10k', x: 5, y: 5, angle: 90, originalAngle: 0, footprint: 'Lib:New' })
  expect(part.bounds).toEqual({ minX: -2, minY: -1, maxX: 2, maxY: 3 })
  expect(nets(part.node)).toEqual([
    ['2', ''],
    ['1', 'GND'],
    ['1', 'GND'],
    ['', ''],
  ])
  const texts = children(part.node, 'property').map((property) => [val(property[1]), val(property[2])])
  expect(texts).toEqual([
    ['Value', '10k'],
    ['Reference', 'R1'],
  ])
  expect([child(part.node, 'uuid')?.[1], child(part.node, 'path')?.[1]]).toEqual(['"own"', '"/sheet/symbol"'])
  // The drawn rectangle gets a fresh ID, and the part's own is carried over. The ID "old" of the
  // former value property is gone, as just the property's text is copied into the one already
  // present.
  expect(ids(part.node)).toEqual([expect.stringMatching(/^[\da-f]{8}-/), 'own'])
})

test('a part of an older board keeps its name and value, too', () => {
  const part = partOf('F')
  part.node = part.node.filter((item) => item[0] !== 'property')
  part.node.push(['fp_text', 'reference', '"R7"'], ['fp_text', 'value', '"1k"'])
  replaceFootprint(part, NEW.replace('(fp_rect', '(property "Reference" "REF**") (fp_rect'), 'New')
  // Reading the node again shows that the texts were written into the tree itself.
  expect(partFromNode(part.node, 0)).toMatchObject({ ref: 'R7', value: '1k' })
})

test('on the back it is turned over, each layer to its other side', () => {
  const part = partOf('B')
  replaceFootprint(part, NEW, '')
  // Turning over negates y, so the courtyard's range from -1 to 3 becomes -3 to 1.
  expect(part).toMatchObject({ side: 'B', footprint: 'New', bounds: { minY: -3, maxY: 1 } })
  // An angle of 30 becomes 360 - 30 = 330. Wildcard layers cover both sides and stay; a pad
  // without layers gets none.
  expect(children(part.node, 'pad').map((pad) => [child(pad, 'at'), child(pad, 'layers')])).toEqual([
    [
      ['at', '1', '-1', '330'],
      ['layers', '"B.Cu"', '"B.Mask"'],
    ],
    [
      ['at', '-1', '-1'],
      ['layers', '"*.Cu"'],
    ],
    [
      ['at', '0', '0'],
      ['layers', '"B.Cu"', '"F.Cu"'],
    ],
    [['at', '0', '0'], undefined],
  ])
  expect(child(child(part.node, 'property')!, 'effects')?.at(-1)).toEqual(['justify', 'mirror'])
})

// The extra pad makes the numbers 1|2|3 against 1|2. In the last case the numbers agree, but pad 1
// is on both GND and VCC, so there is no single net to hand over.
test.each<[string, PlacementPart, string, string]>([
  ['a locked part', { ...partOf('F'), locked: true }, NEW, 'Unlock this part before replacing its footprint.'],
  ['a board', partOf('F'), '(kicad_pcb)', 'Choose a .kicad_mod footprint.'],
  [
    'another pad',
    partOf('F'),
    NEW.replace('""', '"3"').replace('np_', ''),
    'Pad numbers differ. Choose a footprint with the same numbered pads; pin remapping is not supported.',
  ],
  [
    'one number with two nets',
    partOf('F', `${PADS} (pad "1" smd rect (net 2 "VCC"))`),
    NEW,
    'Duplicate pad number has conflicting nets.',
  ],
])('refuses %s and changes nothing', (_case, part, text, message) => {
  const before = { ...part }
  expect(() => replaceFootprint(part, text, 'New')).toThrow(new Error(message))
  expect(part).toEqual(before)
})

test('a comparison shows also what doesn’t fit, and isn’t held up by a lock', () => {
  const part = { ...partOf('F'), locked: true }
  const pads = [
    { number: '1', net: 'GND' },
    { number: '2', net: '' },
  ]
  // The old pads are 1 wide at x 1 and 3, so they reach from 0.5 to 3.5, which is 3. The new size
  // is the courtyard's 4 by 4, even when the pad numbers differ, because the preview then takes
  // the footprint regardless.
  const sizes = { pads, oldSize: [3, 1], newSize: [4, 4] }
  expect(replacementPreview(part, NEW, 'New')).toMatchObject({ compatible: true, error: null, ...sizes })
  const other = replacementPreview(part, NEW.replaceAll('"2"', '"A"'), 'New')
  expect(other).toMatchObject({ compatible: false, error: expect.stringMatching(/^Pad numbers differ/), ...sizes })
  // The preview reads the file again after a refusal, so a text that holds no footprint still
  // throws.
  expect(() => replacementPreview(part, '(kicad_pcb)', '')).toThrow('Choose a .kicad_mod footprint.')
})

// The board already has R1, so the next resistor is R2, while J and U start at 1.
test.each([
  ['Resistor_SMD:R_0603_1608Metric', 'R2'],
  ['Connector_PinHeader_2.54mm:PinHeader_1x02_P2.54mm_Vertical', 'J1'],
  ['LED_SMD:LED_0805_2012Metric', 'U1'],
])('adds %s as %s, without connections', (name, ref) => {
  const session = board('F')
  const part = addPlacementFootprint(session, NEW.replace('(size 1 1)', '(size 1 1) (net "GND")'), name)
  expect(session.parts[1]).toBe(part)
  // Without a given place it lands in the middle of the 40 by 30 board.
  expect(part).toMatchObject({ ref, value: 'New', footprint: name, x: 20, y: 15, angle: 0, side: 'F' })
  expect(part.pads.map(({ net }) => net).join('')).toBe('')
  expect([val(part.node[1]), part.id]).toEqual([name, expect.stringMatching(/^[\da-f]{8}-/)])
  expect(addPlacementFootprint(session, NEW, name, [1, 2])).toMatchObject({ x: 1, y: 2 })
})

test('adds no more than 1,500 parts', () => {
  const session = board('F')
  session.parts = Array.from({ length: 1500 }, () => session.parts[0]!)
  expect(() => addPlacementFootprint(session, NEW, 'New')).toThrow('Placement supports up to 1,500 components.')
})
