/*
 * Checks the edits that change a session in place: moving, turning, aligning, spacing, swapping,
 * grouping, anchoring and giving a new value. A table runs the successful edits and compares where
 * the parts end up. A second list holds the refusals, which must leave the session untouched. The
 * remaining tests cover group membership, anchor distances and the footprint node that copies
 * share.
 */
import { describe, expect, test } from 'vitest'
import { arranged, part, places } from '../../../../../../tests/arranged-board.ts'
import type { PlacementPart, PlacementSession } from '../board/session.ts'
import { alignParts, moveParts, rotateParts, spaceParts } from './arrange.ts'
import { setAnchor, setAnchorOffset, setPartValue, swapPlacement } from './edit-part.ts'
import { groupParts, ungroupParts } from './groups.ts'

const left = { edge: 'left', offset: 0 } as const

describe('moves act on whole groups, as far as locks and anchors let them', () => {
  const board = (...parts: PlacementPart[]) => arranged(parts)
  // B takes the extra properties while most cases name only A, which shows that the state of one
  // member counts for the whole group. A different `group` for B splits the pair into two units.
  const pair = (more: Partial<PlacementPart>) => [
    part('A', 0, 0, { group: 'g' }),
    part('B', 10, 0, { group: 'g', ...more }),
  ]
  // Each row brings its own session, as the edit changes it. Expected places leave out an angle of
  // 0, which is why a part turned from 270 by 90 shows only its position. In the row with equal
  // gaps, B spans 3 to 7 and stays, being first although locked. C, from 5 to 7, moves by 2.5 to
  // 8.5 and ends at 9.5, so A begins at 10 and has its centre at 11.
  test.each<[string, PlacementSession, (session: PlacementSession) => void, object]>([
    ['a group moves', board(...pair({})), (s) => moveParts(s, ['A'], 1, 2), { A: [1, 2], B: [11, 2] }],
    [
      'a lock holds all of it',
      board(...pair({ locked: true })),
      (s) => moveParts(s, ['A'], 1, 2),
      { A: [0, 0], B: [10, 0] },
    ],
    [
      'an anchor holds it on one axis',
      board(...pair({ anchor: left })),
      (s) => moveParts(s, ['A'], 1, 2),
      { A: [0, 2], B: [10, 2] },
    ],
    [
      'coordinates come onto the grid',
      board(part('A', 0.12344, 0)),
      (s) => moveParts(s, ['A'], 0, 1),
      { A: [0.1234, 1] },
    ],
    [
      'one part turns where it stands',
      board(part('A', 3, 4, { angle: 270 })),
      (s) => rotateParts(s, ['A']),
      { A: [3, 4] },
    ],
    ['back from 0 an angle is negative', board(part('A', 3, 4)), (s) => rotateParts(s, ['A'], -90), { A: [3, 4, -90] }],
    [
      'several turn about their middle',
      board(...pair({ group: 'h' })),
      (s) => rotateParts(s, ['A', 'B']),
      { A: [5, 5, 90], B: [5, -5, 90] },
    ],
    [
      'centres are spread evenly between the outer two',
      board(part('A', 0, 0), part('B', 10, 1), part('C', 1, 2)),
      (s) => alignParts(s, ['A', 'B', 'C'], 'distribute-x'),
      { A: [0, 0], B: [10, 1], C: [5, 2] },
    ],
    [
      'centres come onto one line',
      board(part('A', 0, 0), part('B', 10, 6)),
      (s) => alignParts(s, ['A', 'B'], 'align-y'),
      { A: [0, 3], B: [10, 3] },
    ],
    [
      'a row gets equal gaps, behind the one that stands first',
      board(part('A', 20, 0), part('B', 5, 0, { w: 4, locked: true }), part('C', 6, 9)),
      (s) => spaceParts(s, ['A', 'B', 'C'], 'x', 0.5),
      { A: [11, 0], B: [5, 0], C: [8.5, 9] },
    ],
    [
      'two parts change places',
      board(part('A', 0, 0, { angle: 90 }), part('B', 9, 1, { side: 'B' })),
      (s) => swapPlacement(s, 'A', 'B'),
      { A: [9, 1], B: [0, 0, 90] },
    ],
  ])('%s', (_case, session, edit, expected) => {
    edit(session)
    expect(places(session)).toEqual(expected)
  })
})

test('what is refused changes nothing', () => {
  // B and C form one unit, which C's anchor holds on x but not on y. E and F form another with two
  // anchors on x, so neither offset can change without breaking the other.
  const session = arranged([
    part('A', 10, 10),
    part('B', 20, 10, { group: 'g' }),
    part('C', 30, 10, { group: 'g', anchor: { edge: 'right', offset: -20 } }),
    part('D', 40, 10, { locked: true }),
    part('E', 10, 20, { group: 'h', anchor: left }),
    part('F', 10, 30, { group: 'h', anchor: { edge: 'right', offset: 0 } }),
  ])
  // A deep copy, since the edits write to the parts themselves and a shallow one would change
  // along with them.
  const before = structuredClone(session)
  // The order of the checks matters for some messages. A and C pass the lock check for
  // `distribute-y`, as y is free, and fail on their number. The gap of 100.5 is refused before D's
  // lock is looked at, while a gap of 1 gets as far as the lock.
  const refusals: [() => void, string][] = [
    [() => rotateParts(session, ['A', 'B']), 'Unlock and unanchor selected groups before rotating.'],
    [() => alignParts(session, ['B', 'C'], 'align-x'), 'Select at least two independent parts or groups.'],
    [() => alignParts(session, ['A', 'C'], 'distribute-x'), 'A lock or edge anchor prevents this alignment.'],
    [() => alignParts(session, ['A', 'C'], 'distribute-y'), 'Select at least three independent parts or groups.'],
    [() => spaceParts(session, ['A', 'D'], 'x', 100.5), 'Gap must be between 0 and 100 mm.'],
    [() => spaceParts(session, ['B', 'C'], 'x', 1), 'Select at least two independent parts or groups.'],
    [() => spaceParts(session, ['A', 'D'], 'x', 1), 'A lock or edge anchor prevents this spacing.'],
    [() => groupParts(session, ['A']), 'Select at least two parts.'],
    [() => swapPlacement(session, 'A', 'A'), 'Choose two unlocked, unanchored individual components.'],
    [() => swapPlacement(session, 'A', 'B'), 'Choose two unlocked, unanchored individual components.'],
    [() => setAnchorOffset(session, 'A', 1), 'Invalid anchor offset.'],
    [() => setAnchorOffset(session, 'C', 2000.1), 'Invalid anchor offset.'],
    [() => setAnchorOffset(session, 'E', 1), "Another edge anchor fixes this group's position."],
    [() => setAnchor(session, session.parts[0]!, 'middle' as 'left'), 'Invalid anchor edge.'],
  ]
  // A string given to `toThrow` need only be part of the message, so the anchor refusal is
  // shortened.
  for (const [edit, message] of refusals) expect(edit).toThrow(message)
  expect(session).toEqual(before)
})

test('naming one member takes in its whole group', () => {
  const session = arranged([part('A', 0, 0), part('B', 5, 0, { group: 'g' }), part('C', 9, 0, { group: 'g' })])
  // A function, because the groups are read again after each edit.
  const groups = () => session.parts.map(({ group }) => group)
  const group = groupParts(session, ['A', 'C'])
  // B was not named but shares a group with C, so it joins A's new group as well.
  expect(groups()).toEqual([group, group, group])
  ungroupParts(session, ['B'])
  expect(groups()).toEqual([undefined, undefined, undefined])
})

test('an anchor keeps the distance to its edge, and another distance moves the group', () => {
  const session = arranged([part('A', 47, 10, { group: 'g' }), part('B', 30, 10, { group: 'g' })])
  const [a] = session.parts
  setAnchor(session, a!, 'right')
  // The right edge lies at 50, so a part at 47 has the offset 47 - 50 = -3. Setting the anchor
  // moves nothing.
  expect(a!.anchor).toEqual({ edge: 'right', offset: -3 })
  setAnchorOffset(session, 'A', -5)
  // From -3 to -5 is a step of -2, which B takes along with A though it has no anchor.
  expect(places(session)).toEqual({ A: [45, 10], B: [28, 10] })
  // Set beforehand so that the check below shows that freeing the part resets it.
  a!.overhang = true
  setAnchor(session, a!, '')
  expect(a).toMatchObject({ overhang: false })
  expect(a).not.toHaveProperty('anchor')
})

test('a new value leaves the footprint that other copies of the session share as it was', () => {
  const node = ['footprint', ['property', '"Value"', '"10k"', ['at', '0', '1']], ['pad', '"1"']]
  // The first two parts share one node, as copies of a session do.
  const [old, valued, unnamed] = [part('A', 0, 0, { node }), part('A', 0, 0, { node }), part('B', 0, 0)]
  setPartValue(valued, '4k7 "1%"')
  setPartValue(unnamed, '1u')
  expect(old.node).toEqual(['footprint', ['property', '"Value"', '"10k"', ['at', '0', '1']], ['pad', '"1"']])
  // Texts in a node keep their quotes, so those within the value are escaped. The position behind
  // the value stays.
  expect(valued.node[1]).toEqual(['property', '"Value"', '"4k7 \\"1%\\""', ['at', '0', '1']])
  // This footprint had no value property, so one is added at its end.
  expect(unnamed.node.at(-1)).toEqual(['property', '"Value"', '"1u"'])
})
