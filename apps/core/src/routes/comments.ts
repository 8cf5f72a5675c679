/*
 * Reads and writes what people say about a project: comments, which belong to one board, and
 * notes, which are a single file of the project. Comment requests find their board through the
 * query, while notes are compared and written within one project change.
 */
import { BoardSourceSelection } from '@orvenix/model/assembly'
import { BoardCommentInput, BoardCommentPatch, NotesInput } from '@orvenix/model/comments'
import { NOTES_PATH } from '@orvenix/model/project-files'
import { type Context, Hono } from 'hono'
import { type Board, boardOf } from '../projects/boards.ts'
import { addComment, changeComment, listComments } from '../design/comments.ts'
import type { Core } from '../core.ts'
import { Refusal } from '../base/refusal.ts'
import { checked, type Env, jsonBody } from '../base/request.ts'
import type { ReadableProject } from '../projects/project.ts'

/** What people write about a project: comments on its boards, and its notes. */
export const commentRoutes = ({ projects }: Pick<Core, 'projects'>) => {
  // The board for a comment request. Without "sourceId" no selection is passed and boardOf
  // decides; with it, the whole query is checked as a selection.
  const boardIn = (c: Context<Env>): Promise<Board> => {
    const scope = c.req.query()
    const selection = scope['sourceId'] === undefined ? undefined : checked(scope, BoardSourceSelection)
    return boardOf(projects.get(c.req.param('id') ?? ''), selection)
  }
  return new Hono<Env>()
    .get('/projects/:id/comments', async (c) => c.json({ comments: await listComments(await boardIn(c)) }))
    .post('/projects/:id/comments', async (c) => {
      const input = await jsonBody(c, BoardCommentInput)
      return c.json({ comment: await addComment(await boardIn(c), input) })
    })
    .patch('/projects/:id/comments/:comment', async (c) => {
      const change = await jsonBody(c, BoardCommentPatch)
      return c.json({ comment: await changeComment(await boardIn(c), c.req.param('comment'), change) })
    })
    .get('/projects/:id/notes', async (c) => {
      return c.json({ content: await notesOf(projects.get(c.req.param('id'))) })
    })
    .put('/projects/:id/notes', async (c) => {
      const project = projects.get(c.req.param('id'))
      const { content, base } = await jsonBody(c, NotesInput)
      await project.change(async (writer) => {
        // Compared inside the change, so that the check still holds when the file is written. With
        // a base of "a" and notes that now read "b", the sender gets 412 and nothing is written.
        // Without a base the notes are replaced unseen.
        if (base !== undefined && base !== (await notesOf(project))) {
          throw new Refusal(412, 'file_changed', 'The notes have changed in the meantime. Look at them again.')
        }
        await writer.write(NOTES_PATH, content)
      })
      return c.body(null, 204)
    })
}

/**
 * Missing notes read as empty text, so a sender who saw none can give an empty base and still pass
 * the comparison.
 */
const notesOf = async (project: ReadableProject): Promise<string> =>
  (await project.find(NOTES_PATH)) ? (await project.read(NOTES_PATH)).toString() : ''
