/*
 * Checks how drawings of comparisons are changed as text: marking a part or net and moving the box
 * to it, fading one revision into the other, and removing the caption. Small SVG strings are built
 * by helpers, and the results are read back with patterns, mostly as the boxes and marks they
 * contain.
 */
import { expect, test } from 'vitest'
import { blendDiffOverlay, diffPreviewSvg, type DiffTarget, selectDiffGeometry } from './diff-drawing.ts'

const drawing = (content: string, box = '0 0 100 80') => `<svg viewBox="${box}" data-board-diff="pcb">${content}</svg>`
const part = (ref: string, shapes: string) => `<g data-ref="${ref}">${shapes}</g>`
const R1: DiffTarget = { kind: 'part', id: 'R1' }
const boxesOf = (svg: string) => [...svg.matchAll(/viewBox="([^"]*)"/g)].map(([, box]) => box)
/**
 * Catches the last piece of text before each mark, which is enough to tell which element got it.
 */
const marksIn = (svg: string) => [...svg.matchAll(/(\S+) data-diff-selected="true"\/?>/g)].map(([, last]) => last)

// The box is what the shapes span plus 3 on each side, but at least 16 by 12, or the drawing's own
// size if that is smaller. The first circle spans 9.5 to 10.5, so 1 + 6 gives way to 16, and x is
// 10 − 8 = 2. The corner with "30mm" is dropped, which leaves the point 50, 40. In the path the
// numbers are taken in pairs, and the odd 40 at the end is ignored.
test.each<[string, string, DiffTarget, string]>([
  ['a small part', drawing(part('R1', '<circle cx="10" cy="10" r="0.5"/>')), R1, '2 4 16 12'],
  [
    'one in a drawing that is smaller still',
    drawing(part('R1', '<rect x="4" width="2" y="3" height="2"/>'), '0 0 10 8'),
    R1,
    '0 0 10 8',
  ],
  ['a length with a unit', drawing(part('R1', '<rect x="50" y="40" width="30mm" height="4"/>')), R1, '42 34 16 12'],
  ['a path, whatever it draws', drawing('<path data-ref="R1" d="M10 10L-20.5 1e1 40Z"/>'), R1, '-23.5 4 36.5 12'],
  [
    'shapes in a group of the part',
    drawing(part('R1', '<g><line x1="0" y1="0" x2="30" y2="20"/></g>')),
    R1,
    '-3 -3 36 26',
  ],
])('%s is shown from near', (_case, svg, target, box) => {
  const selected = selectDiffGeometry(svg, target)
  expect(selected.found).toBe(true)
  expect(boxesOf(selected.svg)).toEqual([box])
  expect(selected.svg).toMatch(/^<svg [^>]*><style>/)
})

test('a net is shown with the parts that it joins', () => {
  const svg = drawing(
    `<path data-net="A&amp;B" d="M0 0L20 0"/>${part('R1', '<rect x="30" y="30" width="4" height="4"/>')}${part('R2', '<rect x="90" y="70" width="4" height="4"/>')}`,
  )
  // The name is given plain and found in its escaped form. R2 isn't among the references, so it
  // doesn't widen the box: the shapes reach from 0 to 34, which gives −3 and a size of 40. R1 is
  // marked on its group, not on the rectangle within.
  const selected = selectDiffGeometry(svg, { kind: 'net', id: 'A&B', refs: ['R1'] })
  expect(boxesOf(selected.svg)).toEqual(['-3 -3 40 40'])
  expect(marksIn(selected.svg)).toEqual(['0"', 'data-ref="R1"'])
})

test('of two panels only those are moved that have the part', () => {
  const panel = (x: number, content: string) =>
    `<svg x="${x}" y="0" width="100" height="80" viewBox="0 0 100 80">${content}</svg>`
  const older = panel(0, part('R2', '<circle cx="5" cy="5" r="1"/>'))
  const svg = drawing(
    `${older}<text>to</text>${panel(100, part('R1', '<circle cx="10" cy="10" r="0.5"/>'))}`,
    '0 0 200 80',
  )
  const selected = selectDiffGeometry(svg, R1)
  // The outer box stays, and so does the panel without the part. The other panel is framed in its
  // own coordinates, so its place at x = 100 plays no role.
  expect(boxesOf(selected.svg)).toEqual(['0 0 200 80', '0 0 100 80', '2 4 16 12'])
  expect(selected.svg).toContain(`${older}<text>to</text>`)
  expect(selectDiffGeometry(svg, { kind: 'part', id: 'R3' })).toEqual({ svg, found: false })
})

test('a drawing that was cut off still shows where a part lies in a panel', () => {
  // With no closing tag there are no panels to frame one by one, so the outer box moves instead.
  // The inner drawing is scaled by the smaller of 100/50 and 100/25, so by 2, and centred with 25
  // above it. The rectangle then spans 100 to 200 and 25 to 75; with the margins that is 106 by
  // 56, starting at 97, 22.
  const svg = `<svg viewBox="0 0 200 100"><svg x="100" y="0" width="100" height="100" viewBox="0 0 50 25">${part('R1', '<rect x="0" y="0" width="50" height="25"/>')}`
  expect(boxesOf(selectDiffGeometry(svg, R1).svg)[0]).toBe('97 22 106 56')
})

test.each<[string, string, DiffTarget | null]>([
  ['nothing is selected', drawing(part('R1', '<circle cx="1" cy="1" r="1"/>')), null],
  ['the part has texts only', drawing(part('R1', '<text x="1" y="1">R1</text>')), R1],
  ['the drawing has no box', `<svg>${part('R1', '<circle cx="1" cy="1" r="1"/>')}</svg>`, R1],
])('a drawing stays as it is when %s', (_case, svg, target) => {
  // Texts give no corners. Without corners there is nothing to frame, so even an element that
  // matches comes back unmarked.
  expect(selectDiffGeometry(svg, target)).toEqual({ svg, found: false })
})

// 150 is held at 100, and NaN counts as 50.
test.each([
  [30, '0.7', '0.3'],
  [90, '0.1', '0.9'],
  [150, '0', '1'],
  [NaN, '0.5', '0.5'],
])('at %d percent the older revision fades', (percent, removed, added) => {
  // Only the first two outer groups may change, with the opacity before or after the class. A
  // group with no class, one with its class in single quotes and one without an opacity stay as
  // they are.
  const overlay = (from: string, to: string) =>
    `<svg><g class="board-diff-removed" opacity="${from}"><g opacity="1"/></g><g opacity="${to}" class="board-diff-added"/><g class='board-diff-added' opacity="1"/><g class="board-diff-added"/></svg>`
  expect(blendDiffOverlay(overlay('0.5', '0.5'), percent)).toBe(overlay(removed, added))
})

test('only drawings of comparisons lose their caption', () => {
  const caption = '<text x="1" class="a">PCB · green added · red removed · amber moved/changed</text>'
  // Only the full wording of the caption is removed; a plain "PCB" text stays. The second drawing
  // lacks the data-board-diff attribute, so it keeps even the caption.
  expect(diffPreviewSvg(drawing(`${caption}<text>PCB</text>`))).toBe(drawing('<text>PCB</text>'))
  expect(diffPreviewSvg(`<svg>${caption}</svg>`)).toBe(`<svg>${caption}</svg>`)
})
