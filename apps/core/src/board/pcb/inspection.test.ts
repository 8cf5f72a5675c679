/*
 * Asks `inspectBoard` about a sample board, partly with footprints, groups or edges put into its
 * text first, and checks the rows that come back. The last test moves a part with `placeParts` and
 * compares the file line by line.
 */
import { readFileSync } from 'node:fs'
import type { PcbInspectionQuery } from '@orvenix/model/pcb-inspection'
import { expect, test } from 'vitest'
import { inspectBoard } from './inspection.ts'
import { placeParts } from './file/place.ts'
import { readBoard } from './scene.ts'

const lamp = readFileSync(new URL('../fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')
/**
 * Asks for components with a roomy limit unless a test says otherwise. Only the results are handed
 * on, so the revision plays no part here.
 */
const inspect = (query: Partial<PcbInspectionQuery>, text = lamp) =>
  inspectBoard(readBoard(text), 'a'.repeat(64), { kinds: ['components'], limitPerKind: 200, ...query }).results

test('lists parts as they are placed, the nearest first when a point is given', () => {
  const { components } = inspect({ near: { x: 119, y: 60, radius: 20 } })
  expect(components).toMatchObject({ total: 2, returned: 2, truncated: false })
  expect(components?.rows[1]).toEqual({
    ref: 'R1',
    value: '330',
    footprint: 'Resistor_SMD:R_0603',
    x: 110,
    y: 60,
    rotation: 90,
    locked: false,
    flipped: false,
  })
  expect(inspect({ near: { x: 119, y: 60, radius: 1 } }).components?.rows.map(({ ref }) => ref)).toEqual(['D<1>'])
  // One part was found and none may be returned, so the answer counts as cut short.
  expect(inspect({ references: ['R1'], limitPerKind: 0 }).components).toMatchObject({ rows: [], truncated: true })
})

test('leaves out marks that share a reference, and keeps parts that were numbered alike by mistake', () => {
  const mark = (ref: string, attributes = '') =>
    `(footprint "Mark" (layer "F.Cu") (at 101 51) (property "Reference" "${ref}" (at 0 0)) ${attributes})`
  const marks = ['G***', 'G***', 'STITCH1', 'STITCH1', 'FID', 'R9', 'R9']
  // STITCH1 and R9 both end in a digit and both occur twice; the `board_only` attribute is what
  // tells them apart.
  const footprints = marks.map((ref) => mark(ref, ref === 'STITCH1' ? '(attr board_only)' : ''))
  const { components } = inspect({}, lamp.replace('(embedded_fonts no)', footprints.join('\n')))
  expect(components?.rows.map(({ ref }) => ref).slice(-3)).toEqual(['FID', 'R9', 'R9'])
})

test('lists the outline with its own ids, and what a locked group holds as locked', () => {
  const locked = lamp.replace(
    '(embedded_fonts no)',
    '(group "" (locked yes) (members "33333333-0000-4000-8000-000000000002"))',
  )
  const rows = inspect({ kinds: ['board_geometry'], layers: [47] }, locked).board_geometry?.rows ?? []
  // The group itself is locked, not the edge that it lists, so the second segment is locked only
  // through its membership.
  expect(rows.map((row) => [row.kind, row.locked])).toEqual([
    ['segment', false],
    ['segment', true],
    ['segment', false],
    ['arc', false],
    ['circle', false],
  ])
  expect(rows[0]).toMatchObject({ owner: 'board', layer: 47, start: { x: 100, y: 50 }, end: { x: 130, y: 50 } })
  // Another layer than the outline's gives an empty answer with a total of 0, not a missing one.
  expect(inspect({ kinds: ['board_geometry'], layers: [1] }).board_geometry?.total).toBe(0)
})

test('lists edges that belong to a part where they lie on the board', () => {
  const socket = `(footprint "Socket" (layer "F.Cu") (at 120 60 90) (property "Reference" "J1" (at 0 0))
    (fp_line (start 2 1) (end 5 1) (layer "Edge.Cuts")))`
  const { board_geometry } = inspect({ kinds: ['board_geometry'] }, lamp.replace('(embedded_fonts no)', socket))
  // The part stands at 120, 60 and is turned by 90 degrees, so the start at 2, 1 within it lies 1
  // to the right and 2 above: 121, 58. The end at 5, 1 comes to 121, 55.
  expect(board_geometry?.rows.at(-1)).toMatchObject({
    owner: 'footprint',
    start: { x: 121, y: 58 },
    end: { x: 121, y: 55 },
  })
})

test('moves a part with its pads and texts and leaves the rest of the file alone', () => {
  const place = (reference: string) =>
    placeParts(Buffer.from(lamp), [{ reference, position: { x: 12.3456789, y: 60 }, rotation: 0 }]).data.toString()
  const text = place('R1')
  // Lines are compared by their index, which works because moving a part adds and removes none.
  // From each line that differs, its first place is kept.
  const changed = lamp.split('\n').flatMap((line, index) => {
    const now = text.split('\n')[index]
    return now === line ? [] : [now?.match(/\(at [^)]*\)/)?.[0]]
  })
  // First comes the part itself, with x rounded to six decimals, then two texts and two pads.
  // Their offsets stay, while their angles follow the part's turn from 90 to 0.
  expect(changed).toEqual(['(at 12.345679 60 0)', '(at 0 -1.5 0)', '(at 0 1.5 0)', '(at -0.8 0 0)', '(at 0.8 0 0)'])
  expect(() => place('R9')).toThrow('This board has no part R9.')
})
