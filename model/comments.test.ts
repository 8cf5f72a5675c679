/*
 * Runs places, whole comments and numbers through the comment schemas and the label formatter.
 * Rejected input is compared by its exact issues, and an empty list means that it was accepted.
 */
import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { BoardComment, CommentAnchor, fmt } from './comments.ts'

/**
 * Has no width, yet isn't inverted: equal edges are allowed.
 */
const area = { minX: 1, minY: 1, maxX: 1, maxY: 4 }
const NO_PLACE = ': anchor needs a click (x/y or mm), a ref, a net, or an area'

// Zero is a real coordinate, but half of each pair makes no click, and a pin or pad without its
// part is no place.
test.each<[object, string[]]>([
  [{ x: 0, y: 0 }, []],
  [{ xMm: 0, yMm: 0 }, []],
  [{ ref: 'U1' }, []],
  [{ net: '/power/+3V3' }, []],
  [{ area }, []],
  [{ x: 1, yMm: 1 }, [NO_PLACE]],
  [{ pin: '1', pad: '1' }, [NO_PLACE]],
  [{ area: { ...area, maxY: 0 } }, ['area: area is inverted']],
])('a comment pinned to %j', (place, expected) => {
  expect(issues(CommentAnchor, { view: 'pcb', ...place })).toEqual(expected)
})

const comment = {
  id: 'cmt_1',
  createdAt: '2026-05-04T12:30:00Z',
  updatedAt: '2026-05-04T12:30:00Z',
  question: 'Why two capacitors?',
  anchor: { view: 'pcb', area },
}

test('a new comment is open and written locally, its area in millimetres', () => {
  expect(BoardComment.parse(comment)).toEqual({
    ...comment,
    author: 'local',
    status: 'open',
    anchor: { view: 'pcb', area: { ...area, units: 'mm' } },
  })
})

// The last id has 81 characters, one too many.
test.each(['cmt_', 'cmt_a b', '1', `cmt_${'a'.repeat(77)}`])('"%s" is no id of a comment', (id) => {
  expect(issues(BoardComment, { ...comment, id })).toEqual([
    'id: comment id must start with cmt_ and use a short identifier charset',
  ])
})

test('labels show whole numbers as they are and others with one decimal', () => {
  // A tie such as -1.25 is rounded away from zero.
  expect([7, 2.46, 3.04, -1.25].map(fmt)).toEqual(['7', '2.5', '3.0', '-1.3'])
})
