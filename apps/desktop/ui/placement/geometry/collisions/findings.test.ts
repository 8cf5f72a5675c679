/*
 * Runs boards made of short KiCad texts through `issues` and compares the findings, mostly by
 * their text and in order. `session` builds most boards: it imports an outline with as many equal
 * footprints as there are parts, then writes places and other properties over them. The last tests
 * import their own footprints or ask `collide` directly, where exact outlines or distances matter.
 */
import { expect, test } from 'vitest'
import { importBoard } from '../board/import-board.ts'
import { copySession, type PlacementPart, type PlacementSession } from '../board/session.ts'
import { boardConflict } from './board-edge.ts'
import { rectangular } from './board-outline.ts'
import { issues } from './findings.ts'
import { collide } from './parts.ts'

const RECTANGLE = '(gr_rect (start 0 0) (end 40 30) (layer "Edge.Cuts"))'
/**
 * A circle of radius 2 that spans x 28 to 32 and y 18 to 22.
 */
const CUTOUT = '(gr_circle (center 30 20) (end 32 20) (layer "Edge.Cuts"))'
/**
 * Only the corner at the origin is rounded, which is enough for the outline not to count as a
 * rectangle.
 */
const ROUNDED = `(gr_line (start 2 0) (end 40 0) (layer "Edge.Cuts")) (gr_line (start 40 0) (end 40 30) (layer "Edge.Cuts"))
  (gr_line (start 40 30) (end 0 30) (layer "Edge.Cuts")) (gr_line (start 0 30) (end 0 2) (layer "Edge.Cuts"))
  (gr_arc (start 0 2) (mid 0.5858 0.5858) (end 2 0) (layer "Edge.Cuts"))`

/** Parts of 2 by 2 mm, called A, B, C … */
function session(outline: string, ...parts: ({ x: number; y: number } & Partial<PlacementPart>)[]): PlacementSession {
  // The courtyard reaches 1 mm to each side of the part's place: at x 5 it spans 4 to 6.
  const footprint = '(footprint "" (layer "F.Cu") (fp_rect (start -1 -1) (end 1 1) (layer "F.CrtYd")))'
  const board = copySession(importBoard(`(kicad_pcb ${outline} ${footprint.repeat(parts.length)})`))
  // The letters suffice for five parts; a sixth would get no `ref`. Properties given for a part
  // win over the imported ones.
  for (const [index, part] of parts.entries()) Object.assign(board.parts[index]!, { ref: 'ABCDE'[index], ...part })
  return board
}
const texts = (board: PlacementSession) => issues(board).map(({ text }) => text)

// Some places are chosen closely. The part turned by 45° reaches x 6.41, past the other's left
// side at 6.3, yet its slanted side passes that corner: only the boxes overlap. The part at 30, 20
// lies wholly within the cutout, so no edges cross and its corners give it away. The right anchor
// is missed by 0.006, more than the 0.005 allowed, the bottom one by just 0.004.
test.each<[string, PlacementSession, string[]]>([
  ['parts with room', session(RECTANGLE, { x: 5, y: 5 }, { x: 9, y: 5 }), []],
  ['parts that only touch', session(RECTANGLE, { x: 5, y: 5 }, { x: 7, y: 5.5 }), []],
  ['parts on both sides', session(RECTANGLE, { x: 5, y: 5 }, { x: 5, y: 5, side: 'B' }), []],
  [
    'three in one place',
    session(RECTANGLE, { x: 5, y: 5 }, { x: 5, y: 5 }, { x: 4.5, y: 5 }),
    ['A courtyard overlaps B', 'A courtyard overlaps C', 'B courtyard overlaps C'],
  ],
  ['a turned part beside another', session(RECTANGLE, { x: 5, y: 5, angle: 45 }, { x: 7.3, y: 7.3 }), []],
  [
    'the edge and a cutout',
    session(RECTANGLE + CUTOUT, { x: 0.5, y: 5 }, { x: 30, y: 17.5 }, { x: 30, y: 20 }, { x: 90, y: 5 }),
    ['A', 'B', 'C', 'D'].map((ref) => `${ref} crosses the board edge or a cutout`),
  ],
  ['a part that touches the edge', session(RECTANGLE, { x: 1, y: 1 }), []],
  [
    'an open outline',
    session('(gr_line (start 0 0) (end 9 0) (layer "Edge.Cuts"))', { x: 5, y: 5 }),
    [
      'Board outline is open or unsupported; close Edge.Cuts before relying on edge checks.',
      'A Board outline is open or unsupported',
    ],
  ],
  [
    'an anchor that is missed',
    session(
      RECTANGLE,
      { x: 38.006, y: 5, anchor: { edge: 'right', offset: -2 } },
      { x: 5, y: 27.996, anchor: { edge: 'bottom', offset: -2 } },
    ),
    ['A cannot satisfy its right anchor'],
  ],
])('%s', (_case, board, expected) => expect(texts(board)).toEqual(expected))

test('a part that is larger than a cutout covers it', () => {
  // With radius 0.5 the hole fits between the part's corners, which all stand on the board, and no
  // sides cross. Only the look for outline points inside the part finds it.
  const hole = '(gr_circle (center 30 20) (end 30.5 20) (layer "Edge.Cuts"))'
  expect(texts(session(RECTANGLE + hole, { x: 30, y: 20 }))).toEqual(['A covers a cutout or board boundary'])
})

test('overhang lets a part reach beyond its edge, but not leave the board', () => {
  const overhanging = { overhang: true, anchor: { edge: 'left' as const, offset: 0 } }
  // What lies beyond x 0 is clipped away before testing, so half the part remains and fits. At y 0
  // it also crosses the top edge, which overhang doesn't excuse, and at x -3 it ends at -2, so
  // nothing remains.
  expect(texts(session(RECTANGLE + CUTOUT, { x: 0, y: 5, ...overhanging }))).toEqual([])
  expect(texts(session(RECTANGLE, { x: 0, y: 0, ...overhanging }))).toEqual(['A crosses the board edge or a cutout'])
  const left = { ...overhanging, anchor: { edge: 'left' as const, offset: -3 } }
  expect(texts(session(RECTANGLE, { x: -3, y: 5, ...left }))).toEqual(['A lies entirely outside the board'])
  // Without a rectangle nothing is clipped, so the part is reported for crossing the edge as well
  // as for its overhang.
  const rounded = session(ROUNDED, { x: 0, y: 5, ...overhanging })
  expect(rectangular(rounded)).toBe(false)
  expect(issues(rounded).map(({ kind }) => kind)).toEqual(['edge', 'overhang'])
})

test('a distance to edges counts everywhere but along the edge beyond which a part reaches', () => {
  // The first part begins at y 1, exactly 1 mm from the top edge: a margin of 1 is kept, 1.1 is
  // not. The second lies across the left edge, which is not measured for it, and is far from the
  // others.
  const board = session(RECTANGLE, { x: 5, y: 2 }, { x: 0, y: 9, overhang: true, anchor: { edge: 'left', offset: 0 } })
  const conflicts = (margin: number) => board.parts.map((part) => boardConflict(board, part, margin))
  expect([conflicts(1), conflicts(1.1)]).toEqual([
    [null, null],
    ['is too close to an edge or cutout', null],
  ])
})

test('reserved areas keep parts of their side away', () => {
  const board = session(RECTANGLE, { x: 5, y: 5 }, { x: 5, y: 5, side: 'B' })
  // The parts end at x 6. With a margin of 0.25 the area begins at 5.95 and is entered; with 0.2
  // it begins at 6 and is only touched. A width of 33.9 takes area c to 40.1, past the board's 40.
  const area = { name: 'Battery', x: 6.2, y: 0, w: 10, h: 10, margin: 0.25 }
  board.reservedAreas = [
    { ...area, id: 'a', side: 'F' },
    { ...area, id: 'b', side: 'both', margin: 0.2 },
    { ...area, id: 'c', side: 'B', w: 33.9 },
  ]
  expect(issues(board)).toEqual([
    { ids: [], kind: 'reserved-boundary', areaId: 'c', text: 'Reserved area Battery extends beyond the board bounds' },
    { ids: ['0'], kind: 'reserved', areaId: 'a', text: 'A enters reserved area Battery or its margin' },
    { ids: ['1'], kind: 'reserved', areaId: 'c', text: 'B enters reserved area Battery or its margin' },
  ])
})

test('a cutout that a resized board has left comes first', () => {
  const board = session(RECTANGLE, { x: 5, y: 5 }, { x: 5, y: 5 })
  // These contours replace the drawn outline. The hole spans x 19 to 21 and so crosses the new
  // right side at 20.
  board.contours = [
    [
      [0, 0],
      [20, 0],
      [20, 30],
      [0, 30],
    ],
    [
      [19, 9],
      [21, 9],
      [21, 11],
    ],
  ]
  board.contourRoles = ['outer', 'hole']
  expect(texts(board)).toEqual(['A cutout no longer fits inside the outer board contour.', 'A courtyard overlaps B'])
})

test('a switch with its pads on the back leaves room there for others', () => {
  const footprint = (layer: string) =>
    `(footprint "" (layer "B.Cu") (fp_rect (start 1 1) (end 3 3) (layer "${layer}")))`
  // All four outlines cover the same square. Front and back courtyards don't meet, so 0,1 and 1,2
  // are absent, while the part with only a `F.Fab` outline overlaps each of the others.
  const board = importBoard(
    `(kicad_pcb ${RECTANGLE} ${['F.CrtYd', 'B.CrtYd', 'F.CrtYd', 'F.Fab'].map(footprint).join('')})`,
  )
  const pairs = issues(board).map(({ ids }) => ids.join())
  expect(pairs).toEqual(['0,2', '0,3', '1,3', '2,3'])
})

test('outlines with corners bent inwards may touch, too, where sums aren’t exact', () => {
  const part = (x: number, y: number, w: number, h: number) =>
    `(footprint "" (layer "F.Cu") (at ${x} ${y}) (fp_poly (layer "F.CrtYd")
      (pts (xy ${-w} ${-h}) (xy ${w} ${-h}) (xy ${w} ${h}) (xy 0 ${h}) (xy 0 0) (xy ${-w} 0))))`
  // The first outline ends at x 133.5892 + 8.0859 = 141.6751. At 151.5699 the second begins right
  // there and touches; 0.0001 further left it overlaps.
  const first = part(133.5892, 133.8118, 8.0859, 3.6739)
  const board = (x: number) => importBoard(`(kicad_pcb ${first} ${part(x, 133.8536, 9.8948, 6.3088)})`)
  expect([151.5699, 151.5698].map((x) => issues(board(x)).length)).toEqual([0, 1])
})

test('parts keep a distance when asked', () => {
  // The courtyards are 0.1 apart, from 6 to 6.1. A clearance of just that much is still kept.
  const [a, b] = session(RECTANGLE, { x: 5, y: 5 }, { x: 7.1, y: 5 }).parts as [PlacementPart, PlacementPart]
  expect([0, 0.1, 0.2].map((clearance) => collide(a, b, clearance))).toEqual([false, false, true])
})
