/*
 * Pins down how an anchor becomes a label, a point on a drawing and lines of a prompt. The table
 * runs each anchor through the label and through both kinds of drawing; the later tests build
 * whole comments and check the text for the agent and for the user. What matters throughout is
 * that coordinates of unknown origin never pass for millimetres.
 */
import { BoardComment, type CommentAnchor } from '@orvenix/model/comments'
import { expect, test } from 'vitest'
import {
  buildCommentAskPrompt,
  buildCommentsAskPrompt,
  buildCommentsUserPrompt,
  commentAnchorLabel,
  commentPointForDrawing,
} from './comment-anchors.ts'

const pcb = (place: Partial<CommentAnchor>): CommentAnchor => ({ view: 'pcb', ...place })
/**
 * 20.25 tells rounded from exact output: labels show 20.3, points and "Near" lines keep 20.25.
 */
const native = pcb({ coordinateSystem: 'kicad-pcb-mm', x: 10, y: 20.25, xMm: 10, yMm: 20.25 })

// Each anchor with its label and its places on a drawing in the board's millimetres and on another one.
test.each<[CommentAnchor, string, object | null, object | null]>([
  [native, '(10, 20.3) mm', { x: 10, y: 20.25 }, null],
  [pcb({ xMm: 1, yMm: -20.25 }), '(1, -20.3) mm', { x: 1, y: -20.25 }, null],
  [pcb({ x: 12.345, y: 7 }), '(12.3, 7) drawing units', null, { x: 12.345, y: 7 }],
  [pcb({ coordinateSystem: 'svg', x: 12.345, y: 7 }), '(12.3, 7) drawing units', null, { x: 12.345, y: 7 }],
  [{ view: 'schematic', x: 5, y: 6 }, '(5, 6)', { x: 5, y: 6 }, { x: 5, y: 6 }],
  [pcb({ ref: 'U1', pad: '3', pin: '4', net: 'GND' }), 'U1 · pad 3 · GND', null, null],
  [pcb({ ref: 'U1', pin: '4' }), 'U1 · pin 4', null, null],
  [pcb({ area: { minX: 0, minY: 0, maxX: 10.5, maxY: 4, units: 'mm' } }), 'area 0,0–10.5,4 mm', null, null],
  [{ view: '3d' }, '3d', null, null],
])('%j', (anchor, label, onNative, onOther) => {
  expect(commentAnchorLabel(anchor)).toBe(label)
  // The first call is for a drawing in the board's own units, the second for any other.
  expect([commentPointForDrawing(anchor, true), commentPointForDrawing(anchor, false)]).toEqual([onNative, onOther])
})

/**
 * Parsing fills in or rejects fields by the model's schema, so an anchor that is not valid fails
 * here.
 */
const comment = (id: string, anchor: CommentAnchor) =>
  BoardComment.parse({ id: `cmt_${id}`, createdAt: 'today', updatedAt: 'today', question: `Why ${id}?`, anchor })

test('the agent gets everything that names the place, and no coordinates that may mislead it', () => {
  const [known, unknown] = [comment('a', { ...native, ref: 'R1', net: 'GND' }), comment('b', pcb({ x: 1, y: 2 }))]
  const lines = buildCommentAskPrompt(known).split('\n')
  expect(lines[1]).toContain('pcb_inspect')
  expect(lines[2]).toContain('comment_answer')
  // Compared as a whole, so a stray warning about the origin would fail the test too.
  expect(lines.slice(3)).toEqual([
    '',
    'Comment id: cmt_a',
    'View: pcb',
    'Anchor: R1 · GND',
    'Question: Why a?',
    'Reference: R1',
    'Net: GND',
    'Near (mm): 10, 20.25',
  ])
  // The dot doesn't match a line break, so the warning has to follow the question directly, with
  // no "Near" line between.
  expect(buildCommentAskPrompt(unknown)).toMatch(/Question: Why b\?\nThe origin .* not verified/)
  expect(buildCommentAskPrompt(comment('c', { view: '3d', ref: 'J1' }))).toContain('design_inspect')
})

test('several comments are asked about in one request, each under its number', () => {
  const comments = ['a', 'b', 'c'].map((id) => comment(id, native))
  const [, second] = comments
  expect(buildCommentsAskPrompt([])).toBe('')
  // One comment gives exactly the prompt for a single one, without a pin number.
  expect(buildCommentsAskPrompt([second!])).toBe(buildCommentAskPrompt(second!))
  expect(buildCommentsAskPrompt(comments)).toContain(
    '\n\n--- Pin 2 ---\nComment id: cmt_b\nAnchor: (10, 20.3) mm\nNear (mm): 10, 20.25\nQuestion: Why b?\n\n--- Pin 3',
  )
  expect(buildCommentsUserPrompt([])).toBe('')
  expect(buildCommentsUserPrompt([second!])).toMatch(/: Why b\?\n\n/)
  // The slice drops the opening sentence.
  expect(buildCommentsUserPrompt(comments).split('\n\n').slice(1)).toEqual(['1. Why a?', '2. Why b?', '3. Why c?'])
})
