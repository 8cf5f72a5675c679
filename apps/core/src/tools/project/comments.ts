/*
 * Lists the questions pinned to a board and saves answers to them. Both tools word a comment
 * through the same function, so an answered one reads just as it does in the list. Both also turn
 * to refuseNoBoard, the list before it reads and the answer only after saving has failed.
 */
import { BoardComment, BoardComments, SavedComment } from '@orvenix/model/comments'
import * as z from 'zod'
import { changeComment, listComments } from '../../design/comments.ts'
import { refuseNoBoard } from '../../projects/boards.ts'
import { defineTool } from '../tool.ts'

/** In the words of the question, with the place where it is pinned. */
function commentLine({ id, status, anchor, question, answer }: BoardComment): string {
  // A part goes before a position: ref "U1" with pin "3" and net "SDA" gives "U1 pin 3, net SDA"
  // after the view. A pad stands in where there is no pin. Without a ref the position is told,
  // from x and y or else from xMm and yMm, and 0 counts as a position.
  const { ref, pin, pad, net, x = anchor.xMm, y = anchor.yMm } = anchor
  const place = ref ? [ref, pin ?? pad].filter(Boolean).join(' pin ') : x !== undefined && `${x}, ${y}`
  const at = [anchor.view, place, net && `net ${net}`].filter(Boolean).join(', ')
  return `${id} (${status}, ${at}): ${question}${answer ? ` → ${answer}` : ''}`
}

export const commentList = defineTool({
  name: 'comment_list',
  toolset: 'project',
  title: 'List the comments',
  description: 'The questions that people have pinned to the board, with their places and answers.',
  args: z.object({}),
  answer: BoardComments,
  forAgents: ({ comments }) => comments.map(commentLine).join('\n') || 'There are no comments.',
  readOnly: true,
  async run(_args, { board }) {
    await refuseNoBoard(board)
    return { comments: await listComments(board) }
  },
})

export const commentAnswer = defineTool({
  name: 'comment_answer',
  toolset: 'project',
  title: 'Answer a comment',
  description: 'Saves the answer to a question that is pinned to the board.',
  args: z.object({ commentId: BoardComment.shape.id, answer: BoardComment.shape.answer.unwrap() }),
  answer: SavedComment,
  summary: ({ answer }) => `Answer a comment: ${answer}`,
  forAgents: ({ comment }) => `Answered: ${commentLine(comment)}`,
  run: async ({ commentId, answer }, { board }) => ({
    comment: await changeComment(board, commentId, { answer, answeredBy: 'agent' }).catch(async (error: unknown) => {
      // If this throws, its error takes the place of the first one; otherwise the first one goes
      // on unchanged.
      await refuseNoBoard(board) // it may be pinned to one of them
      throw error
    }),
  }),
})
