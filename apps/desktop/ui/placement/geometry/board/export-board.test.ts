/*
 * Imports small boards from text, changes the session and parses what exportBoard writes. Together
 * the tests cover the two ways an outline is written: kept as imported, or drawn anew from the
 * contours once the board is resized. They also hold the export to being repeatable.
 */
import { child, children, parse, val, type KicadList } from '@orvenix/common/kicad/tree'
import { expect, test } from 'vitest'
import { boardOutline } from '../collisions/board-outline.ts'
import { resizeBoard } from '../moves/resize.ts'
import { exportBoard, outlineUuid } from './export-board.ts'
import { importBoard } from './import-board.ts'
import { copySession } from './session.ts'

const board = (version: string, footprint: string) =>
  copySession(
    importBoard(`(kicad_pcb ${version} (net 1 "GND") (gr_rect (start 0 0) (end 40 30) (layer "Edge.Cuts"))
      (footprint "R" ${footprint}) (segment (start 0 0)) (via (at 1 1)) (zone (net 1)) (group "" (members)))`),
  )
const lists = (list: KicadList) => list.filter((item) => typeof item !== 'string')

test('writes parts where they stand now, and leaves tracks and zones out', () => {
  const session = board(
    '(version 20241229)',
    `locked (at 1 2) (property "Reference" "R1" (at 0 -1 0)) (zone (net 1))
      (pad "1" smd rect (at 1.50 0 270) (net 1 "GND")) (pad "2" smd rect)`,
  )
  // The part turns from 0 to 90 degrees, and angles inside the footprint turn along: the first pad
  // goes from 270 to 360, which is not reduced to 0, and the pad without a place gets one with 90.
  // The x of 3.00004 is written as 3.
  Object.assign(session.parts[0]!, { x: 3.00004, y: 4.5, angle: 90 })
  const text = exportBoard(session)
  expect(text).toMatch(/^\(kicad_pcb\n[^]*\)\n$/)
  const root = parse(text)
  expect(lists(root).map(([head]) => head)).toEqual(['version', 'net', 'gr_rect', 'footprint'])
  expect(lists(child(root, 'footprint')!)).toEqual([
    ['at', '3', '4.5', '90'],
    ['property', '"Reference"', '"R1"', ['at', '0', '-1', '90']],
    ['pad', '"1"', 'smd', 'rect', ['at', '1.50', '0', '360'], ['net', '1', '"GND"']],
    ['pad', '"2"', 'smd', 'rect', ['at', '0', '0', '90']],
    ['locked', 'yes'],
  ])
  // Fails if an export turned the session's own nodes instead of a clone, since the angles would
  // then grow each time.
  expect(exportBoard(session)).toBe(text)
})

// Versions from 20231212 on get the list, as does a board without a version; an older one gets the
// bare word right after the footprint's name.
test.each([
  ['one that can’t read a list', '(version 20221018)', ['footprint', '"R"', 'locked', ['at', '1', '2', '0']]],
  [
    'one that has transforms',
    '(version 20260901)',
    [
      'footprint',
      '"R"',
      ['transform', ['translate', '1', '2'], ['rotate', '0'], ['scale', '1', '1']],
      ['locked', 'yes'],
    ],
  ],
  ['one without a version', '', ['footprint', '"R"', ['at', '1', '2', '0'], ['locked', 'yes']]],
])('writes a locked part as its board does: %s', (_case, version, footprint) => {
  const text = exportBoard(board(version, '(locked yes) (at 1 2)'))
  expect(child(parse(text), 'footprint')).toEqual(footprint)
})

// The board's three lines leave the side from 9, 8 to 0, 8 open. The connector stands at 4, 8
// turned by 180 degrees, so its line from -5, 0 to 4, 0 lands exactly there.
test('the edge that a connector brings completes the outline, until the board gets a new one', () => {
  const edge = (kind: string, ends: string) => `(${kind}_line ${ends} (layer "Edge.Cuts"))`
  const session = copySession(
    importBoard(`(kicad_pcb ${edge('gr', '(start 0 8) (end 0 0)')} ${edge('gr', '(start 0 0) (end 9 0)')}
      ${edge('gr', '(start 9 0) (end 9 8)')}
      (footprint "J" (at 4 8 180) ${edge('fp', '(start -5 0) (end 4 0)')}) (footprint "R" (at 4 4)))`),
  )
  expect(session.board).toEqual({ x: 0, y: 0, w: 9, h: 8 })
  expect(boardOutline(session)).toMatchObject({ open: 0, loops: [{ length: 4 }] })
  const edges = (text: string) => text.match(/Edge\.Cuts/g)?.length
  // Three lines of the board and the one inside the connector's footprint.
  expect(edges(exportBoard(session))).toBe(4)
  resizeBoard(session, 12, 8)
  // Now four new lines. The connector's own line has to go with the old outline, or there would be
  // five.
  expect(edges(exportBoard(session))).toBe(4)
})

test('a resized board gets a new outline, the same each time', () => {
  const session = board('(version 20241229)', '(at 1 2)')
  session.resized = true
  // Contours don't repeat their first point: four and three corners give seven segments, the last
  // of each leading back to its start.
  session.contours = [
    [
      [0, 0],
      [50, 0],
      [50, 30.00001],
      [0, 30],
    ],
    [
      [1, 1],
      [2, 1],
      [2, 2],
    ],
  ]
  const root = parse(exportBoard(session))
  const segments = children(root, 'gr_line')
  expect(child(root, 'gr_rect')).toBeUndefined()
  expect(
    segments.map((line) => [child(line, 'start'), child(line, 'end')].map((end) => end?.slice(1).join(' '))),
  ).toEqual([
    ['0 0', '50 0'],
    ['50 0', '50 30'],
    ['50 30', '0 30'],
    ['0 30', '0 0'],
    ['1 1', '2 1'],
    ['2 1', '2 2'],
    ['2 2', '1 1'],
  ])
  // The seed is the id of the first part, and the index runs on across both contours, so no two
  // segments share an id.
  expect(segments.map((line) => val(child(line, 'uuid')?.[1]))).toEqual(
    segments.map((_, index) => outlineUuid('0', index)),
  )
  // Pins the result itself, as a change to the hashing would otherwise go unnoticed: the line
  // above compares the function only with itself.
  expect(outlineUuid('0', 0)).toBe('c8ac707b-1aba-876f-a25b-a6cd466e00cb')
})
