/*
 * Checks how texts, text boxes, dimensions and tables of a tiny KiCad board come out as shapes.
 * Source written as a string goes through `readBoard`, and the tests look at the `texts` of the
 * board or of its first part. Where wording matters, two drawings are compared, one from a text
 * with variables or old marks and one from the plain text it stands for, so no letter shapes have
 * to be written down. The others check coordinates and counts.
 */
import { inside } from '@orvenix/common/polygons'
import { expect, test } from 'vitest'
import { flatten } from '../shapes.ts'
import { readBoard } from './scene.ts'

/**
 * Content with an `fp_text` goes into the footprint, anything else directly onto the board. The
 * escaped `\${` reaches the reader as a variable instead of being filled in by JavaScript. Each
 * call reads a new board, so no letters counted for one use up the allowance of the next.
 */
const board = (content: string, version = 20241229) =>
  readBoard(`(kicad_pcb (version ${version}) (layers (0 "F.Cu" signal) (5 "F.SilkS" user "Front"))
    (title_block (title "Lamp \${VERSION}") (comment 1 "Bright"))
    (property "VERSION" "2") (property "LOOP" "\${LOOP}")
    (footprint "L:A" (layer "F.Cu") (uuid "u-1") (at 0 0) (property "Reference" "R5") (property "Value" "330")
      (pad "1" smd rect (at 0 0) (size 1 1) (layers "F.Cu") (net 1 "/A/B"))
      ${content.includes('fp_text') ? content : ''})
    ${content.includes('fp_text') ? '' : content})`)
const boardText = (text: string, version?: number) =>
  board(`(gr_text "${text}" (at 3 4) (layer "F.SilkS"))`, version).texts
const partText = (text: string) => board(`(fp_text user "${text}" (at 3 4) (layer "F.SilkS"))`).parts[0]?.texts

// The old bars, traced: `~RESET~` becomes `~{RESET}`, `~CS` ends at the space without a second
// tilde and becomes `~{CS}`, and `~~` is a plain tilde. The expected text has the newer default
// version, so its braces stay as written. `${LAYER}` gives `Front` on the board but `F.Cu` in a
// part, whose own variables are asked first.
test.each([
  ['the title block, which names a variable itself', boardText('${TITLE}, ${COMMENT1}'), boardText('Lamp 2, Bright')],
  ['the project', boardText('v${VERSION} ${UNKNOWN}'), boardText('v2 ${UNKNOWN}')],
  ['nothing that only the program knows', boardText('${VERSION} ${constructor}'), boardText('2 ${constructor}')],
  ['a part by its id', boardText('${u-1:REFERENCE} ${u-1:NET_NAME(1)}'), boardText('R5 /A/B')],
  ['their layer as the designer calls it', boardText('${LAYER}{slash}'), boardText('Front/')],
  [
    'the part that the text belongs to',
    partText('${REFERENCE} %V ${LAYER} ${FOOTPRINT_NAME} ${SHORT_NET_NAME(1)}'),
    partText('R5 330 F.Cu A B'),
  ],
  ['bars of older boards', boardText('~RESET~ ~CS A~~', 20171130), boardText('~{RESET} ~{CS} A~')],
  ['Greek and Cyrillic letters like Latin ones', boardText('μ АВС'), boardText('µ ABC')],
])('texts name %s', (_case, written, shown) => {
  // Two empty drawings would be equal, too, so a text that vanished must fail here.
  expect(written).not.toEqual([])
  expect(written).toEqual(shown)
})

test('a text without a size is as high as KiCad has it', () => {
  const sized = board('(gr_text "I" (at 3 4) (layer "F.SilkS") (effects (font (size 1.524 1.524))))').texts
  expect(boardText('I')).toEqual(sized)
})

test.each([
  ['top', 1.042],
  ['center', 0.457],
  ['bottom', -0.128],
])('a text stands where KiCad plots it: %s', (side, baseline) => {
  const justify = side === 'center' ? '' : `(justify ${side})`
  const { texts } = board(
    `(gr_text "I" (at 0 0) (layer "F.SilkS") (effects (font (size 1 1) (thickness 0.1)) ${justify}))`,
  )
  // Y grows downwards, so the greatest one is the foot of the "I". Points lie in the middle of a
  // stroke, which keeps its thickness out of the number.
  expect(Math.max(...texts.flatMap(({ points }) => points.map(([, y]) => y)))).toBeCloseTo(baseline, 2)
})

test.each([0, 90])('a text keeps within its box, turned by %i°', (angle) => {
  const { texts } = board(`(gr_text_box "Words that need three lines" (start 10 10) (end 20 20) (margins 1 1 1 1)
    (angle ${angle}) (layer "F.SilkS") (effects (font (size 1 1)) (justify left top)) (border no))`)
  const points = texts.flatMap((shape) => flatten(shape.points))
  expect(points.length).toBeGreaterThan(50)
  // Margins of 1 leave 11 to 19, and 0.1 is allowed beyond that. As the box is square, the same
  // limits hold after a quarter turn. A border would put points at 10 and 20, hence `border no`.
  expect(points.filter(([x, y]) => x < 10.9 || x > 19.1 || y < 10.9 || y > 19.1)).toEqual([])
})

// `LOOP` has itself as its value. What counts is that the call returns at all.
test('a variable that names itself ends', () => expect(boardText('${LOOP}')).toEqual(boardText('${LOOP}')))

test('a knocked-out text is open in a filled box', () => {
  const text = '(effects (font (size 10 10) (thickness 1)))'
  const [box, ...others] = board(`(gr_text "HO" (at 0 0 90) (layer "F.SilkS" knockout) ${text})`).texts
  const strokes = board(`(gr_text "HO" (at 0 0 90) (layer "F.SilkS") ${text})`).texts.flatMap(({ points }) => points)
  const around = (x: number, y: number) => box?.holes?.filter((hole) => inside([x, y], flatten(hole))).length
  expect(others).toEqual([])
  // A point on a stroke lies in one loop: within the outer edge of the "O" but not the inner one.
  // Two would mean the middle of the "O", and none the filled box.
  expect(strokes.map(([x, y]) => around(x, y))).toEqual(strokes.map(() => 1))
  // The edge of an "O" is two loops, and that of an "H" is one.
  expect(box?.holes).toHaveLength(3)
})

test.each([
  [
    'lines that keep off what is measured, and a bar with arrows',
    'aligned',
    '(pts (xy 0 0) (xy 10 0)) (height 5)',
    ['0,0.5 0,5.6', '10,0.5 10,5.6', '0,5 10,5', '0.9,5.5 0,5 0.9,4.5', '9.1,4.5 10,5 9.1,5.5'],
  ],
  ['a cross', 'center', '(pts (xy 5 5) (xy 6 5))', ['4,5 6,5', '5,6 5,4']],
  [
    'a cross and an arrow from outside',
    'radial',
    '(pts (xy 0 0) (xy 5 0)) (leader_length 2)',
    ['0,-1 0,1', '-1,0 1,0', '5,0 7,0', '5.9,0.5 5,0 5.9,-0.5'],
  ],
  ['an arrow', 'leader', '(pts (xy 0 0) (xy 5 0))', ['0.5,0 5,0', '1.4,0.5 0.5,0 1.4,-0.5']],
])('a dimension has %s', (_case, type, places, lines) => {
  const { texts } = board(`(dimension (type ${type}) (layer "F.SilkS") ${places}
    (style (thickness 0.1) (arrow_length 1) (extension_height 0.6) (extension_offset 0.5)))`)
  // Rounded to tenths, since slanting arrows give long fractions. `Number` also drops a trailing
  // zero, so 5.0 reads `5`. In the first case the lines start at the offset of 0.5 and end at 5 +
  // 0.6 = 5.6.
  const ways = texts.map(({ points }) =>
    points.map(([x, y]) => `${Number(x.toFixed(1)) || 0},${Number(y.toFixed(1)) || 0}`).join(' '),
  )
  expect(ways).toEqual(lines)
})

test('the bar of a dimension leaves room for its text', () => {
  const { texts } = board(`(dimension (type aligned) (layer "F.SilkS") (pts (xy 0 0) (xy 20 0)) (height 5)
    (style (thickness 0.1)) (gr_text "20" (at 10 5) (layer "F.SilkS") (effects (font (size 1 1)))))`)
  // Only pieces of the bar lie wholly at a height of 5. Arrows merely touch it, and the lines at
  // the sides cross it.
  const bar = texts.filter(({ points, width }) => width === 0.1 && points.every(([, y]) => y === 5))
  expect(bar.map(({ points }) => points.map(([x]) => Math.round(x)))).toEqual([
    [0, 8],
    [12, 20],
  ])
})

test('a table has a frame, lines between its cells, and their texts', () => {
  const cell = (x: number, y: number, width = 10) =>
    `(table_cell "I" (start ${x} ${y}) (end ${x + width} ${y + 4}) (span ${width / 10} 1) (layer "F.SilkS"))`
  const { texts } = board(`(table (layer "F.SilkS") (border (external yes) (header yes) (stroke (width 0.2)))
    (separators (rows yes) (cols yes) (stroke (width 0.1))) (cells ${cell(0, 0, 20)} ${cell(0, 4)} ${cell(10, 4)}))`)
  const lines = texts.filter(({ width }) => width === 0.2 || width === 0.1)
  // The upper cell spans both columns, so the line between them starts at 4, below it, and not at
  // 0.
  expect(lines.map(({ points }) => points.join(' '))).toEqual(['0,0 20,0 20,8 0,8', '0,4 20,4', '10,4 10,8'])
  expect(texts.length).toBeGreaterThan(lines.length + 2)
})

test('neither values that hold each other many times nor many long texts fill the memory', () => {
  const repeated = (name: string) => `\${${name}}`.repeat(100)
  // Each value names the next one 100 times, and the last an unknown name. Written out in full,
  // `A` would hold 100 to the power of 6, or a million million, names.
  const values = ['A', 'B', 'C', 'D', 'E', 'F'].map((name, index, all) => [name, repeated(all[index + 1] ?? 'none')])
  const properties = values.map(([name, value]) => `(property "${name}" "${value}")`).join(' ')
  const { texts } = board(`${properties} ${'(gr_text "${A}" (at 0 0) (layer "F.SilkS"))'.repeat(3)}`)
  expect(texts.length).toBeLessThan(100_000)
  expect(boardText('I'.repeat(1_000_000)).length).toBeLessThan(100_000)
  // The allowance of 50,000 letters is shared by the whole board. At full length, five of these
  // texts take 45,000, the sixth goes beyond it and comes out empty, and so do all after it.
  const long = board(`(gr_text "${'I'.repeat(9000)}" (at 0 0) (layer "F.SilkS"))`.repeat(50))
  expect(long.texts.length).toBeLessThan(300_000)
})
