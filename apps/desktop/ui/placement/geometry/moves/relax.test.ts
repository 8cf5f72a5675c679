/*
 * Runs relaxing, shoving and the clearance measurement on small boards whose parts overlap, reach
 * over an edge or stand in a reserved area. Relaxing and shoving change the session they are
 * given, so the tests read positions and remaining issues from it afterwards. The clock stands
 * still unless a test replaces it, which keeps results independent of speed.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { arranged, part, places } from '../../../../../../tests/arranged-board.ts'
import type { PlacementPart, PlacementSession } from '../board/session.ts'
import { issues } from '../collisions/findings.ts'
import { nearestClearance } from './nearest-clearance.ts'
import { relax, shove } from './relax.ts'

// However busy the computer is: no search ends with its time.
beforeEach(() => void vi.spyOn(performance, 'now').mockReturnValue(0))

// Each row holds a name, the parts, session settings and the ids that have to move. In the group
// row only B touches A, yet C has to come along.
test.each<[string, PlacementPart[], Partial<PlacementSession>, string[]]>([
  ['of two equal parts the later one', [part('A', 20, 20), part('B', 20, 20)], {}, ['B']],
  ['never a locked one', [part('A', 20, 20), part('B', 20, 20, { locked: true })], {}, ['A']],
  [
    'a group as a whole',
    [part('A', 20, 20, { locked: true }), part('B', 20, 21, { group: 'g' }), part('C', 24, 21, { group: 'g' })],
    {},
    ['B', 'C'],
  ],
  ['what reaches over the edge', [part('A', 0, 20), part('B', 20, 20)], {}, ['A']],
  [
    'what stands in a reserved area',
    [part('A', 20, 20), part('B', 30, 20)],
    { reservedAreas: [{ id: 'r', name: '', side: 'both', x: 18, y: 10, w: 3, h: 20, margin: 0.25 }] },
    ['A'],
  ],
  ['nothing between the sides of the board', [part('A', 20, 20), part('B', 20, 20, { side: 'B' })], {}, []],
])('what is in the way moves off: %s', (_case, parts, more, moved) => {
  const session = arranged(parts, more)
  expect(relax(session)).toMatchObject({ timedOut: false, moved, issues: [] })
})

test('what reaches over the edge comes back beside the pins of the other side, not onto them', () => {
  const [socket, resistor] = [
    part('J1', 1.5, 20, { nets: ['A'], locked: true }),
    part('R1', 0, 20, { nets: ['B'], side: 'B' }),
  ]
  // The pin now reaches both sides of the board, so it is in the way of the resistor on side B.
  Object.assign(socket.pads[0]!, { sides: 'FB', clearance: 0.5 })
  const session = arranged([socket, resistor])
  expect(relax(session).issues).toEqual([])
  const { x, y } = session.parts[1]!
  // One axis alone has to give the distance: (3, 20) would pass, (2, 21) would not.
  expect(Math.max(Math.abs(x - 1.5), Math.abs(y - 20))).toBeGreaterThanOrEqual(1.5)
})

test('an anchored part gives way along its edge only', () => {
  const session = arranged([
    part('A', 5, 20, { locked: true }),
    part('B', 5, 20.5, { anchor: { edge: 'left', offset: 5 } }),
  ])
  relax(session)
  // B keeps its x of 5 and slides by 1.505 along y, away from the locked part.
  expect(places(session)).toEqual({ A: [5, 20], B: [5, 22.005] })
})

test('when the time is over before all pairs were seen, everything is where it was', () => {
  const session = arranged([
    part('A', 0, 20),
    part('B', 20, 20),
    part('C', 20, 20),
    part('D', 20, 30),
    part('E', 20, 30),
  ])
  const before = places(session)
  let clock = 0
  // Each reading of the clock is 60 ms later than the last, so the time runs out midway and even
  // moves already found must not remain.
  vi.spyOn(performance, 'now').mockImplementation(() => (clock += 60))
  expect(relax(session)).toMatchObject({ timedOut: true, moved: [] })
  expect(places(session)).toEqual(before)
})

test('without a closed outline nothing moves', () => {
  const session = arranged([part('A', 20, 20), part('B', 20, 20)], { outlineInferred: false })
  expect(relax(session).moved).toEqual([])
})

test('a dragged part pushes others, these push the next, and the rest stays', () => {
  const session = arranged([
    part('A', 10, 20),
    part('B', 11.5, 20),
    part('C', 13.2, 20),
    part('D', 30, 20),
    part('E', 30, 20),
  ])
  expect(shove(session, ['A']).moved).toEqual(['B', 'C'])
  // D and E overlap from the start, but no push that begins at A reaches them.
  expect(issues(session).map(({ ids }) => ids)).toEqual([['D', 'E']])
})

test('the gap to the nearest part on the same side is measured between the outlines', () => {
  const session = arranged([
    part('A', 10, 20),
    part('B', 14, 21),
    part('C', 10.5, 20, { side: 'B' }),
    part('D', 11.5, 30),
  ])
  expect(nearestClearance(session, ['A'])).toMatchObject({ a: 'A', b: 'B', overlap: false, distance: 2 })
  expect(nearestClearance(session, ['C'])).toBeNull()
  session.parts[3]!.y = 20
  // B is compared first and gives a gap of 2, but the overlap with D ends the search at once, so
  // the result has no end points.
  expect(nearestClearance(session, ['A'])).toEqual({ a: 'A', b: 'D', ref: 'D', distance: 0, overlap: true })
})

test('drawings stay on each other, and so does a part that brings a piece of the board’s edge', () => {
  const drawing = { contourSides: undefined, geometrySource: 'fabrication/pad fallback' } as const
  const session = arranged([
    part('G1', 10, 20, drawing),
    part('G2', 10.5, 20, drawing),
    part('J1', 30, 20, { completesEdge: true, nets: ['A'] }),
    part('J2', 30, 20, { completesEdge: true, nets: ['A'] }),
  ])
  expect(relax(session).moved).toEqual([])
})

test('what reaches over the edge stays where it would only come onto another part', () => {
  // B covers x from 0 to 48.4 and A begins at 48.5, so A can go only 0.1 to the left before it
  // meets B.
  const session = arranged([part('A', 49.5, 20), part('B', 24.2, 20, { w: 48.4, h: 40, locked: true })])
  expect(relax(session).moved).toEqual([])
})
