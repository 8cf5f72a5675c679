/*
 * Lets a client list a project's trashed output files, review paths, move files to the trash and
 * bring them back by id. Posted bodies are read against their schema first; then the project is
 * looked up and a function of the projects folder does the work.
 */
import { OutputTrashMoveInput, OutputTrashRestoreInput, OutputTrashReviewInput } from '@orvenix/model/outputs'
import { Hono } from 'hono'
import type { Core } from '../core.ts'
import { listTrash, restoreOutputs, reviewOutputs, trashOutputs } from '../projects/output-trash.ts'
import { type Env, jsonBody } from '../request.ts'

export const outputTrashRoutes = ({ projects }: Pick<Core, 'projects'>) =>
  new Hono<Env>()
    .get('/projects/:id/output-trash', async (c) => c.json({ files: await listTrash(projects.get(c.req.param('id'))) }))
    .post('/projects/:id/output-trash/review', async (c) => {
      const { paths } = await jsonBody(c, OutputTrashReviewInput)
      return c.json({ files: await reviewOutputs(projects.get(c.req.param('id')), paths) })
    })
    .post('/projects/:id/output-trash', async (c) => {
      // Takes files, where the review takes paths, and answers with results.
      const { files } = await jsonBody(c, OutputTrashMoveInput)
      return c.json({ results: await trashOutputs(projects.get(c.req.param('id')), files) })
    })
    .post('/projects/:id/output-trash/restore', async (c) => {
      const { ids } = await jsonBody(c, OutputTrashRestoreInput)
      return c.json({ results: await restoreOutputs(projects.get(c.req.param('id')), ids) })
    })
