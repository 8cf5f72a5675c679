import { BoardComment, BoardComments, SavedComment } from '@orvenix/model/comments'
import * as z from 'zod'
import { changeComment, listComments } from '../../design/comments.ts'
import { defineTool } from '../tool.ts'

export const commentList = defineTool({
  name: 'comment_list',
  toolset: 'project',
  title: 'List the comments',
  description: 'The questions that people have pinned to the board, with their places and answers.',
  args: z.object({}),
  answer: BoardComments,
  readOnly: true,
  run: async (_args, { board }) => ({ comments: await listComments(board) }),
})

export const commentAnswer = defineTool({
  name: 'comment_answer',
  toolset: 'project',
  title: 'Answer a comment',
  description: 'Saves the answer to a question that is pinned to the board.',
  args: z.object({ commentId: BoardComment.shape.id, answer: BoardComment.shape.answer.unwrap() }),
  answer: SavedComment,
  run: async ({ commentId, answer }, { board }) => ({
    comment: await changeComment(board, commentId, { answer, answeredBy: 'agent' }),
  }),
})
