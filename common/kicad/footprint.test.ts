/*
 * Checks how footprint text is turned into parts, outlines and poses. The text is parsed to lists,
 * which `partFromNode` reads into the part's own coordinates; `transform` takes such points back
 * to the board. The pose tests change the parsed lists in place and then look at the lists or
 * their serialized text.
 */
import { describe, expect, test } from 'vitest'
import { outlineContours, partFromNode } from './footprint.ts'
import { boardVersion, setPose, transform, turnItems } from './pose.ts'
import { children, parse, serialize } from './tree.ts'

const TURNED = `(footprint "R_0603" locked (layer "B.Cu") (at 10 20 90)
  (property "Reference" "R1") (property "Value" "10k")
  (fp_rect (start -2 -1) (end 2 1) (layer "B.CrtYd"))
  (pad "1" smd rect (at 1 0 90) (size 2 1) (net 3 "GND")))`

test('reads a turned part in its own coordinates', () => {
  // The pad's angle comes out as 0, since the 90 written with it includes the footprint's own 90.
  const part = partFromNode(parse(TURNED), 4)
  expect(part).toMatchObject({
    id: '4',
    ref: 'R1',
    value: '10k',
    x: 10,
    y: 20,
    angle: 90,
    originalAngle: 90,
    side: 'B',
    locked: true,
    geometrySource: 'courtyard',
    bounds: { minX: -2, minY: -1, maxX: 2, maxY: 1 },
    pads: [{ number: '1', x: 1, y: 0, angle: 0, w: 2, h: 1, net: 'GND', drill: 0 }],
  })
  // At 90 degrees a point (x, y) lands on (10 + y, 20 - x), so the corner (-2, -1) goes to (9,
  // 22).
  expect(transform(part.contours[0] ?? [], part).map((point) => point.map(Math.round))).toEqual([
    [9, 22],
    [9, 18],
    [11, 18],
    [11, 22],
  ])
})

test('reads what older and newer files write in other ways', () => {
  const old = partFromNode(parse('(module M (at 1 2) (fp_text reference U7 (at 0 0)) (locked no))'), 0)
  expect(old).toMatchObject({ ref: 'U7', side: 'F', locked: false, angle: 0 })
  // The `transform` wins over the `at`. Without a reference the name is made from the index plus
  // one, so 4 gives FP5.
  const moved = '(footprint "M" (at 9 9 9) (transform (translate 3 4) (rotate 45) (scale 1 1)) (locked yes))'
  expect(partFromNode(parse(moved), 4)).toMatchObject({ ref: 'FP5', x: 3, y: 4, angle: 45, locked: true })
})

/**
 * Four sides of a 2 by 1 box, drawn in mixed directions; `gap` shifts one line's end away from the
 * corner (2, 0).
 */
const lines = (layer: string, gap: number) =>
  `(fp_line (start 0 0) (end 2 0) (layer ${layer})) (fp_line (start 2 1) (end ${2 + gap} 0) (layer ${layer}))
   (fp_line (start 2 1) (end 0 1) (layer ${layer})) (fp_line (start 0 1) (end 0 0) (layer ${layer}))`

describe('the room of a part', () => {
  // The pad names no size and counts as 1 by 1, which adds the second contour. With nothing drawn,
  // a box from -1 to 1 stands in.
  test.each([
    ['lines that meet', lines('F.CrtYd', 0.004), 'courtyard', 1],
    ['a gap', lines('F.CrtYd', 0.01), 'incomplete courtyard; fallback', 1],
    ['a fabrication drawing and a pad', `${lines('F.Fab', 0)} (pad 1 smd circle)`, 'fabrication/pad fallback', 2],
    ['nothing drawn', '', 'fabrication/pad fallback', 1],
  ])('%s', (_case, items, source, contours) => {
    const part = partFromNode(parse(`(footprint F ${items})`), 0)
    expect([part.geometrySource, part.contours.length]).toEqual([source, contours])
  })
})

test('follows the arcs in the outline of a courtyard', () => {
  const arc = '(arc (start 2 0) (mid 3 1) (end 2 2))'
  const part = partFromNode(parse(`(footprint F (fp_poly (pts (xy 0 0) ${arc} (xy 0 2)) (layer "F.CrtYd")))`), 0)
  // The arc runs round (2, 1) with radius 1, so the outline reaches x = 3 although the arc's ends
  // lie at 2.
  expect(part.bounds).toMatchObject({ minX: 0, maxX: expect.closeTo(3, 1), maxY: 2 })
})

test('joins lines and arcs to loops, and counts what stays open', () => {
  const board = parse(`(kicad_pcb
    (gr_line (start 0 0) (end 10 0)) (gr_arc (start 10 0) (mid 12 2) (end 10 4)) (gr_line (start 0 4) (end 10 4))
    (gr_line (start 0 0) (end 0 4)) (gr_circle (center 5 2) (end 6 2)) (gr_line (start 20 0) (end 30 0)))`)
  // The head is cut off because the function takes lists only. The line from 20 to 30 meets
  // nothing and is the one left open.
  const { loops, open } = outlineContours(board.slice(1) as never)
  expect([loops.length, loops[1]?.length, open]).toEqual([2, 24, 1])
})

describe('a new pose', () => {
  test.each([
    ['old boards', 20241229, '(footprint F (at 1 2))', '(at 3 4.5 90)'],
    ['new boards', 20260901, '(footprint F (at 1 2))', '(transform (translate 3 4.5) (rotate 90) (scale 1 1))'],
    [
      'the form that is there',
      0,
      '(footprint F (transform (scale 2 2)))',
      '(transform (scale 2 2) (translate 3 4.5) (rotate 90))',
    ],
  ])('%s', (_case, version, text, expected) => {
    const footprint = parse(text)
    // At four decimals 3.00001 is written as 3. In the last case the `transform` already there
    // decides, not the version 0.
    setPose(footprint, { x: 3.00001, y: 4.5, angle: 90 }, version)
    expect(serialize(footprint).replaceAll(/\n +/g, ' ').replaceAll(' (', '(').replaceAll('(', ' (').trim()).toBe(
      `(footprint F ${expected})`,
    )
  })

  test('pads turn along when asked', () => {
    const footprint = parse(
      '(footprint F (pad 1 smd rect (at 1 .50 270)) (pad 2 smd rect) (property A B (at 1 1 0)) (fp_text user X (at 1 1 unlocked)))',
    )
    turnItems(footprint, ['pad', 'fp_text'], 90)
    // The sum 270 + 90 stays 360, and `.50` is passed on as text. A pad without a place gets one
    // at 0 0.
    expect(children(footprint, 'pad').map((pad) => pad.at(-1))).toEqual([
      ['at', '1', '.50', '360'],
      ['at', '0', '0', '90'],
    ])
    expect(serialize(footprint)).toContain('(at 1 1 0)')
    expect(serialize(footprint)).toContain('(at 1 1 90 unlocked)')
  })

  test('a board without a version is an old one', () => expect(boardVersion(parse('(kicad_pcb)'))).toBe(0))
})
