import { randomUUID } from 'node:crypto'
import {
  BOARD_COMMENTS_CONTRACT,
  BOARD_COMMENTS_PATH,
  type BoardComment,
  type BoardCommentInput,
  type BoardCommentPatch,
  BoardCommentsFile,
} from '@orvenix/model/comments'
import type { Board } from '../projects/boards.ts'
import { timestamp } from '../base/clock.ts'
import { recordAt } from '../projects/record-file.ts'
import { Refusal } from '../base/refusal.ts'

/** The comments that people have pinned to the board. They lie beside it, in a file of their own. */
export async function listComments({ project, prefix }: Board): Promise<BoardComment[]> {
  const found = await recordAt(project, prefix + BOARD_COMMENTS_PATH, BoardCommentsFile)
  return found?.record.comments ?? []
}

export async function addComment(board: Board, input: BoardCommentInput): Promise<BoardComment> {
  const time = timestamp()
  const id = `cmt_${randomUUID().slice(0, 13)}`
  const comment: BoardComment = { id, createdAt: time, updatedAt: time, author: 'local', status: 'open', ...input }
  await changeComments(board, (comments) => {
    if (comments.length === 500) throw new Refusal(409, 'too_many_comments', 'A board holds at most 500 comments.')
    return [...comments, comment]
  })
  return comment
}

/** Changes a comment. An answer settles an open one, unless the change says otherwise. */
export async function changeComment(board: Board, id: string, change: BoardCommentPatch): Promise<BoardComment> {
  const time = timestamp()
  const answered = change.answer ? { status: 'answered' as const, answeredAt: time, answeredBy: 'local' } : {}
  let changed: BoardComment | undefined
  await changeComments(board, (comments) =>
    comments.map((comment) =>
      comment.id === id ? (changed = { ...comment, ...answered, ...change, updatedAt: time }) : comment,
    ),
  )
  if (!changed) throw new Refusal(404, 'comment_not_found', 'This comment no longer exists.')
  return changed
}

async function changeComments(board: Board, change: (comments: BoardComment[]) => BoardComment[]): Promise<void> {
  await board.project.change(async (writer) => {
    const file: BoardCommentsFile = { contract: BOARD_COMMENTS_CONTRACT, comments: change(await listComments(board)) }
    await writer.write(board.prefix + BOARD_COMMENTS_PATH, `${JSON.stringify(file, null, 2)}\n`)
  })
}
