import * as z from 'zod'
import { someText, text } from './fields.ts'

export const BOARD_COMMENTS_PATH = 'comments.json'
export const BOARD_COMMENTS_CONTRACT = { name: 'tallvine.board-comments', version: '1.0.0' } as const

/** The view in which a comment was pinned. */
export const CommentView = z.enum(['schematic', 'pcb', '3d', 'product'])
export type CommentView = z.infer<typeof CommentView>

export const CommentStatus = z.enum(['open', 'answered', 'resolved'])
export type CommentStatus = z.infer<typeof CommentStatus>

export const CommentArea = z
  .object({
    minX: z.number(),
    minY: z.number(),
    maxX: z.number(),
    maxY: z.number(),
    units: z.enum(['mm', 'svg']).default('mm'),
  })
  .refine((area) => area.maxX >= area.minX && area.maxY >= area.minY, { error: 'area is inverted' })
export type CommentArea = z.infer<typeof CommentArea>

/** Where a comment is pinned. */
export const CommentAnchor = z
  .object({
    view: CommentView,
    /** What `x` and `y` mean: the board's own millimetres or units of the drawing. */
    coordinateSystem: z.enum(['kicad-pcb-mm', 'svg']).optional(),
    x: z.number().optional(),
    y: z.number().optional(),
    xMm: z.number().optional(),
    yMm: z.number().optional(),
    ref: text(1, 80).optional(),
    pin: text(1, 40).optional(),
    pad: text(1, 40).optional(),
    net: text(1, 120).optional(),
    area: CommentArea.optional(),
  })
  .refine(
    ({ x, y, xMm, yMm, ref, net, area }) =>
      (x !== undefined && y !== undefined) || (xMm !== undefined && yMm !== undefined) || ref || net || area,
    { error: 'anchor needs a click (x/y or mm), a ref, a net, or an area' },
  )
export type CommentAnchor = z.infer<typeof CommentAnchor>

const question = text(1, 4000)
const answer = text(1, 20_000)
const person = text(1, 80)

export const BoardComment = z.object({
  id: z.string().refine((id) => id.length <= 80 && /^cmt_[A-Za-z0-9._:-]+$/.test(id), {
    error: 'comment id must start with cmt_ and use a short identifier charset',
  }),
  createdAt: someText,
  updatedAt: someText,
  author: person.default('local'),
  status: CommentStatus.default('open'),
  question,
  anchor: CommentAnchor,
  answer: answer.optional(),
  answeredAt: someText.optional(),
  answeredBy: person.optional(),
  threadId: someText.optional(),
  runId: someText.optional(),
})
export type BoardComment = z.infer<typeof BoardComment>

/** One comment, as it has been saved. */
export const SavedComment = z.object({ comment: BoardComment })
export type SavedComment = z.infer<typeof SavedComment>

export const BoardComments = z.object({ comments: z.array(BoardComment) })
export type BoardComments = z.infer<typeof BoardComments>

/** The comments of one board source. All its copies in an assembly share them. */
export const BoardCommentsFile = z.object({
  contract: z.object({
    name: z.literal(BOARD_COMMENTS_CONTRACT.name),
    version: z.literal(BOARD_COMMENTS_CONTRACT.version),
  }),
  comments: z.array(BoardComment).max(500),
})
export type BoardCommentsFile = z.infer<typeof BoardCommentsFile>

export const BoardCommentInput = z.object({ question, anchor: CommentAnchor, author: person.optional() })
export type BoardCommentInput = z.infer<typeof BoardCommentInput>

export const BoardCommentPatch = z.object({
  question: question.optional(),
  answer: answer.optional(),
  status: CommentStatus.optional(),
  answeredBy: person.optional(),
  threadId: someText.optional(),
  runId: someText.optional(),
  anchor: CommentAnchor.optional(),
})
export type BoardCommentPatch = z.infer<typeof BoardCommentPatch>

/** Replaces the project's notes: only those that read as `base`, where it is given. */
export const NotesInput = z.object({ content: text(0, 200_000), base: z.string().optional() })
export type NotesInput = z.infer<typeof NotesInput>

/** A coordinate as the label of a comment shows it: 7 or 2.5. */
export function fmt(value: number): string {
  return Number.isInteger(value) ? String(value) : value.toFixed(1)
}
