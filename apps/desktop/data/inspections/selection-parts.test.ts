/*
 * Checks where parts lie on boards and schematic sheets, and which of them can be chosen at all.
 * Short KiCad texts are parsed into trees, turned into parts and compared by their boxes, names or
 * units. Board cases go through `partsOnBoard`; sheet cases go through `partsOnSheet`, which also
 * needs the sheet's place in the hierarchy and the root sheet.
 */
import { parseSelectionTree } from '@orvenix/common/kicad/design'
import { expect, test } from 'vitest'
import { pcbSelectionParts, schematicSelectionParts, type SelectionPart } from './selection-parts.ts'

/** The corners of a part's box without its margin: left, top, right, bottom. */
const extent = ({ box }: SelectionPart) =>
  [box.x + 0.4, box.y + 0.4, box.x + box.width - 0.4, box.y + box.height - 0.4].map(
    (value) => Math.round(value * 1000) / 1000 + 0,
  )

const partsOnBoard = (...footprints: string[]) =>
  pcbSelectionParts(parseSelectionTree(`(kicad_pcb ${footprints.join(' ')})`, 'kicad_pcb'))

const r1 = (at: string, content: string) => `(footprint "R" (at ${at}) (property "Reference" "R1") ${content})`

// Y points down and angles turn counterclockwise: at 90 degrees the corner (4, 1) becomes (1, -4),
// and from (10, 20) that is (11, 16). A pad's angle isn't added to the footprint's: at 90 in both,
// the 4 by 2 pad stands upright around (0, -3). The slanted pad is a circle of radius 1, whereas
// square corners would reach 1.41.
test.each([
  ['a turned footprint', r1('10 20 90', '(fp_line (start 0 0) (end 4 1))'), [10, 16, 11, 20]],
  [
    'a placed footprint of newer boards',
    r1('0 0', '(fp_line (start 0 0) (end 4 1))').replace('(at 0 0)', '(transform (translate 10 20) (rotate 90))'),
    [10, 16, 11, 20],
  ],
  ['a pad, whose own angle counts', r1('0 0 90', '(pad "1" smd rect (at 3 0 90) (size 4 2))'), [-1, -5, 1, -1]],
  [
    'a pad beside its hole',
    r1('0 0', '(pad "1" thru_hole rect (at 0 0) (size 2 2) (drill 1 (offset 3 0)))'),
    [2, -1, 4, 1],
  ],
  ['a slanted pad with round ends', r1('0 0', '(pad "1" smd oval (at 0 0 45) (size 2 2))'), [-1, -1, 1, 1]],
  ['an arc over the top only', r1('0 0', '(fp_arc (start 1 0) (mid 0 1) (end -1 0))'), [-1, 0, 1, 1]],
  ['a circle', r1('5 5', '(fp_circle (center 0 0) (end 0 2))'), [3, 3, 7, 7]],
])('finds the extent of %s', (_case, footprint, expected) => {
  // `extent` takes off the margin of 0.4 on each side. It also adds 0 to turn -0 into 0, which
  // `toEqual` tells apart.
  expect(partsOnBoard(footprint).map(extent)).toEqual([expected])
})

test('a part is filled to its outermost corners, and leaves room beside a slanted edge', () => {
  const [part] = partsOnBoard(r1('0 0', '(fp_poly (pts (xy 0 0) (xy 4 0) (xy 0 4) (xy 1 1) (xy 2 0)))'))
  // (1, 1) lies inside the triangle and (2, 0) on its edge, so neither is a corner. The order of
  // the corners is compared, too.
  expect(part?.hull).toEqual([
    { x: 0, y: 0 },
    { x: 4, y: 0 },
    { x: 0, y: 4 },
  ])
})

test('leaves out what can not be told apart, has no reference or no place', () => {
  const line = '(fp_line (start 0 0) (end 1 1))'
  const parts = partsOnBoard(
    r1('0 0', line),
    r1('9 9', line),
    `(footprint "H" (at 0 0) (property "Reference" "#H1") ${line})`,
    `(footprint "H" (property "Reference" "H2") ${line})`,
    `(footprint "H" (at 0 0) (property "Reference" "H3"))`,
    `(module "C" (tstamp old) (at 0 0) (fp_text reference C1) ${line})`,
  )
  // Both R1 are dropped, not just the second. C1 is written in the older form, with `module`,
  // `tstamp` and `fp_text`, and still counts.
  expect(parts.map(({ ref, uuid }) => [ref, uuid])).toEqual([['C1', 'old']])
})

/**
 * The first number in a name such as U_1_1 is the unit, and 0 stands for what the units share.
 * Unit 1 thus has the rectangle and the pin at 6, unit 2 the rectangle and the pin at -6.
 */
const LIBRARY = `(lib_symbols (symbol "Device:U"
  (symbol "U_0_1" (rectangle (start 0 0) (end 4 1)))
  (symbol "U_1_1" (pin input line (at 6 0 0) (length 2)))
  (symbol "U_2_1" (pin input line (at -6 0 0) (length 2)))))`
const ROOT = '(kicad_sch (uuid root))'

function partsOnSheet(symbols: string[], identity = 'root/power', root = ROOT) {
  const sheet = parseSelectionTree(`(kicad_sch ${LIBRARY} ${symbols.join(' ')})`, 'kicad_sch')
  return schematicSelectionParts(sheet, identity, parseSelectionTree(root, 'kicad_sch'))
}

const symbol = (at: string, content = '(property "Reference" "U1")') =>
  `(symbol (lib_id "Device:U") (at ${at}) (uuid s) ${content})`

// Y points up in the library and down on the sheet, so the rectangle's 1 becomes 9 at (10, 10).
// The mirror applies after the turn: at 90 degrees the pin is at (10, 4), and `mirror x` takes it
// to (10, 16).
test.each([
  ['10 10 0', '', [10, 9, 16, 10]],
  ['10 10 90', '', [9, 4, 10, 10]],
  ['10 10 90', '(mirror y)', [10, 4, 11, 10]],
  ['10 10 90', '(mirror x)', [9, 10, 10, 16]],
])('a symbol at %s %s lies where KiCad draws it', (at, mirror, expected) => {
  const [part] = partsOnSheet([symbol(at, `(property "Reference" "U1") ${mirror}`)])
  expect(part && extent(part)).toEqual(expected)
})

test('a symbol has the name and the unit that it has at this place of the hierarchy', () => {
  const instances = (...names: [path: string, ref: string, unit: number][]) =>
    `(instances (project "p" ${names.map(([path, ref, unit]) => `(path "${path}" (reference "${ref}") (unit ${unit}))`).join(' ')}))`
  const names = (content: string, identity?: string, root?: string) =>
    partsOnSheet([symbol('0 0', `(property "Reference" "U1") ${content}`)], identity, root).map(
      ({ ref, unit }) => `${ref} ${unit}`,
    )
  // One sheet file used at two places: the path picks the name. 'captured/other' finds U8 although
  // its first part isn't 'root', while a place that isn't listed gives no part. With no instances
  // in the symbol, the root's list is asked by sheet and symbol uuid, and last the symbol's own
  // property.
  const shared = instances(['/root/power', 'U7', 2], ['/root/other', 'U8', 1])
  expect(names(shared)).toEqual(['U7 2'])
  expect(names(shared, 'captured/other')).toEqual(['U8 1'])
  expect(names(shared, 'root')).toEqual([])
  expect(names(instances(['/root', 'U9', 1]), 'root')).toEqual(['U9 1'])
  const listed = '(kicad_sch (uuid root) (symbol_instances (path "/power/s" (reference "U5") (unit 2))))'
  expect(names('', 'root/power', listed)).toEqual(['U5 2'])
  expect(names('')).toEqual(['U1 1'])
})

test('two units of a part can both be chosen, two symbols for the same unit can not', () => {
  const unit = (number: number) => symbol('0 0', `(property "Reference" "U1") (unit ${number})`)
  expect(partsOnSheet([unit(1), unit(2)]).map(extent)).toEqual([
    [0, -1, 6, 0],
    [-6, -1, 4, 0],
  ])
  // Unit 2 goes as well, though it occurs once: a doubled unit rules out the whole reference.
  expect(partsOnSheet([unit(1), unit(1), unit(2)])).toEqual([])
})
