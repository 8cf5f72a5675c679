/*
 * Checks by plain numbers which part or pad a point picks, and what is written into a drawing's
 * text to emphasise parts or bring them near. The boxes and the SVG are small literals, so nothing
 * is rendered.
 */
import { expect, test } from 'vitest'
import { highlightBoardDrawing, hitTestBoardPad, hitTestBoardPart } from './board-drawing.ts'

const box = (minX: number, minY: number, maxX: number, maxY: number) => ({ minX, minY, maxX, maxY })
const part = (ref: string, bounds: ReturnType<typeof box>) => ({ ref, bounds })

// The point is (2, 2) in each case, and the second column is the reach. At 2.5 and 1.5 both boxes
// are 0.5 away.
test.each([
  ['the smaller of two that hold it', 1, [part('U1', box(0, 0, 10, 10)), part('R1', box(1, 1, 3, 3))], 'R1'],
  ['the first of two equal ones', 1, [part('A', box(0, 0, 4, 4)), part('B', box(0, 0, 4, 4))], 'A'],
  ['one that holds it before one that is near', 1, [part('A', box(2.3, 0, 3, 4)), part('B', box(0, 0, 9, 9))], 'B'],
  ['the later of two equally near ones', 1, [part('A', box(2.5, 0, 4, 4)), part('B', box(0, 0, 1.5, 4))], 'B'],
  ['none that only lies near, without reach', 0, [part('A', box(2.1, 0, 4, 4))], undefined],
])('a point means %s', (_case, reach, parts, expected) =>
  expect(hitTestBoardPart(parts, { x: 2, y: 2 }, reach)?.ref).toBe(expected),
)

test('a point means the first pad that it lies on, else the nearest', () => {
  const pads = [
    { pin: '1', bounds: box(0, 0, 1, 1) },
    { pin: '2', bounds: box(0.5, 0, 1.5, 1) },
    { pin: '3', bounds: box(3, 0, 4, 1) },
  ]
  // With the default reach of 0.4: 0.8 lies on pads 1 and 2, 1.6 is 0.1 past pad 2, 2.8 is 0.2
  // before pad 3, and 2.2 is 0.7 or more from all.
  const pins = [0.8, 1.6, 2.8, 2.2].map((x) => hitTestBoardPad({ pads }, { x, y: 0.5 }))
  expect(pins).toEqual(['1', '2', '3', null])
})

test('a drawing is brought near and its other parts dimmed, whatever they are called', () => {
  const svg = '<svg viewBox="0 0 100 80"><g class="bp-part" data-ref="R1"/></svg>'
  const boxOf = (text: string) => /viewBox="([^"]+)"/.exec(text)?.[1]
  expect(highlightBoardDrawing(svg, {})).toBe(svg)
  // With its room of 8 the box would be 10 by 9, so the least size of 16 by 12 applies, centred on
  // (10, 20).
  expect(boxOf(highlightBoardDrawing(svg, { focus: box(9, 19.5, 11, 20.5) }))).toBe('2 14 16 12')
  expect(boxOf(highlightBoardDrawing(svg, { focus: box(0, 0, 30, 10) }))).toBe('-4 -4 38 18')
  // This reference holds a replacement pattern, a quote, the end of a CDATA section, a closing tag
  // and a line break.
  const odd = highlightBoardDrawing(svg, { refs: ['$&"]]></style>\n'], roles: ['moved'] })
  expect(odd).toContain('.bp-part[data-role="moved"]{opacity:1}')
  expect(odd).toContain(String.raw`[data-ref="$&\"]]\3e \3c /style\3e  "]{opacity:1}`)
  expect(odd.match(/<\/style>/g)).toHaveLength(1)
})
