import { randomUUID } from 'node:crypto'
import {
  BOARD_COMMENTS_CONTRACT,
  BOARD_COMMENTS_PATH,
  BoardComment,
  type BoardCommentInput,
  type BoardCommentPatch,
  BoardCommentsFile,
} from '@orvenix/model/comments'
import * as z from 'zod'
import type { Board } from '../projects/boards.ts'
import { timestamp } from '../base/clock.ts'
import { changeRecord, recordAt } from '../projects/record-file.ts'
import { Refusal } from '../base/refusal.ts'
import { partFollower, PinnedPart, pinnedPart } from './pinned-parts.ts'

const KeptComment = BoardComment.extend({ part: PinnedPart.optional() })
type KeptComment = z.infer<typeof KeptComment>
const KeptComments = BoardCommentsFile.extend({ comments: z.array(KeptComment).max(500) })

/**
 * The comments that people have pinned to the board. They lie beside it, in a file of their own, and those that are pinned to
 * a part are where it stands now, whoever has moved it.
 */
export async function listComments(board: Board): Promise<BoardComment[]> {
  const kept = await keptComments(board)
  const follow = kept.some(({ part }) => part) ? await partFollower(board) : undefined
  return kept.map(({ part, ...comment }) => ({ ...comment, anchor: follow?.(comment.anchor, part) ?? comment.anchor }))
}

const keptComments = async ({ project, prefix }: Board): Promise<KeptComment[]> =>
  (await recordAt(project, prefix + BOARD_COMMENTS_PATH, KeptComments))?.record.comments ?? []

export async function addComment(board: Board, input: BoardCommentInput): Promise<BoardComment> {
  const time = timestamp()
  const id = `cmt_${randomUUID().slice(0, 13)}`
  const comment: BoardComment = { id, createdAt: time, updatedAt: time, author: 'local', status: 'open', ...input }
  const part = await pinnedPart(board, comment.anchor)
  await changeComments(board, (comments) => {
    if (comments.length === 500) throw new Refusal(409, 'too_many_comments', 'A board holds at most 500 comments.')
    return [...comments, { ...comment, part }]
  })
  return comment
}

/** Changes a comment. An answer settles an open one, unless the change says otherwise; what people have resolved stays so. */
export async function changeComment(board: Board, id: string, change: BoardCommentPatch): Promise<BoardComment> {
  const time = timestamp()
  const answeredFrom = ({ status }: BoardComment) =>
    change.answer && {
      status: status === 'resolved' ? status : ('answered' as const),
      answeredAt: time,
      answeredBy: 'local',
    }
  const moved = change.anchor && { part: await pinnedPart(board, change.anchor) }
  await changeComments(board, (comments) => {
    if (!comments.some((comment) => comment.id === id)) throw noComment()
    return comments.map((comment) =>
      comment.id === id ? { ...comment, ...answeredFrom(comment), ...change, ...moved, updatedAt: time } : comment,
    )
  })
  const changed = (await listComments(board)).find((comment) => comment.id === id)
  if (!changed) throw noComment()
  return changed
}

const noComment = () => new Refusal(404, 'comment_not_found', 'This comment no longer exists.')

async function changeComments(board: Board, change: (comments: KeptComment[]) => KeptComment[]): Promise<void> {
  await changeRecord(board.project, board.prefix + BOARD_COMMENTS_PATH, KeptComments, (kept) => ({
    contract: BOARD_COMMENTS_CONTRACT,
    comments: change(kept?.comments ?? []),
  }))
}
