/*
 * Checks the search for shorter connections on small arranged boards: that it improves a layout
 * without new findings, keeps clear of pins from the other side, and respects both the chosen
 * parts and the time budget. Results are judged by review and score or by distance, not by exact
 * places, except where a part must not move.
 */
import { expect, test } from 'vitest'
import { arranged, part, places } from '../../../../../../tests/arranged-board.ts'
import { reviewPlacement } from './analysis.ts'
import { placementScore } from './connections.ts'
import { suggestPlacement } from './suggest.ts'

test('parts come closer to what they are connected with, without a new finding', () => {
  const session = arranged([
    part('U1', 25, 20, { nets: ['A', 'B'], locked: true }),
    part('R1', 5, 5, { nets: ['A'] }),
    part('R2', 45, 35, { nets: ['B'] }),
    part('J1', 1, 35, { nets: ['B'], anchor: { edge: 'left', offset: 1 } }),
    part('H1', 30, 30),
    part('H2', 30.5, 30),
  ])
  // The search has to work on a copy, so the session is compared with this snapshot afterwards.
  const before = structuredClone(session)
  // An infinite budget puts the end out of reach, so the result doesn't depend on the machine's
  // speed.
  const { candidate, timedOut, accepted } = suggestPlacement(session, [], { budgetMs: Infinity })
  const review = reviewPlacement(session, candidate)
  expect(session).toEqual(before)
  expect(timedOut).toBe(false)
  expect(accepted).toBeGreaterThan(2)
  expect(review).toMatchObject({ added: [], remaining: 1 })
  expect(review.changed.map(({ id }) => id)).toEqual(['R1', 'R2', 'J1'])
  // The anchor at the left edge blocks x and any turn, so J1 can only slide along y.
  expect(candidate.parts[3]).toMatchObject({ x: 1, angle: 0 })
  expect(placementScore(candidate)).toBeLessThan(placementScore(session) / 2)
})

test('nothing is drawn onto the pins that come through from the other side', () => {
  const [socket, resistor] = [
    part('J1', 25, 20, { nets: ['A'], locked: true }),
    part('R1', 5, 20, { nets: ['A'], side: 'B' }),
  ]
  // The pad now counts on both sides, so the resistor on B has to keep clear of it.
  socket.pads[0]!.sides = 'FB'
  const { candidate } = suggestPlacement(arranged([socket, resistor]), [], { budgetMs: Infinity })
  const { x, y } = candidate.parts[1]!
  expect(Math.hypot(x - 25, y - 20)).toBeGreaterThan(1.2)
  expect(Math.hypot(x - 25, y - 20)).toBeLessThan(2)
})

test('only what was chosen moves, and nothing once the time is over', () => {
  const session = arranged([
    part('U1', 25, 20, { nets: ['A'] }),
    part('R1', 5, 5, { nets: ['A'] }),
    part('R2', 5, 35, { nets: ['A'] }),
  ])
  // U1 and R2 aren't locked either: it is the choice alone that holds them.
  const chosen = suggestPlacement(session, ['R1'], { budgetMs: Infinity }).candidate
  expect(reviewPlacement(session, chosen).changed.map(({ id }) => id)).toEqual(['R1'])
  // With 0 ms the end is already reached at the first trial, before anything is evaluated.
  const late = suggestPlacement(session, [], { budgetMs: 0 })
  expect(late).toMatchObject({ timedOut: true, accepted: 0 })
  expect(places(late.candidate)).toEqual(places(session))
})
