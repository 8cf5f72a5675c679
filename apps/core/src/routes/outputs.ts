/*
 * Gives receipts for a project's output files and manages their trash. Posted bodies are read
 * first, then the project is looked up and the work handed on. Only the move to the trash also
 * looks at the project's jobs.
 */
import { jobIsActive } from '@orvenix/model/jobs'
import {
  OutputReceiptsInput,
  OutputTrashMoveInput,
  OutputTrashRestoreInput,
  OutputTrashReviewInput,
} from '@orvenix/model/outputs'
import { Hono } from 'hono'
import type { Core } from '../core.ts'
import { outputReceipts } from '../projects/output-receipts.ts'
import { listTrash, restoreOutputs, reviewOutputs, trashOutputs } from '../projects/output-trash.ts'
import { type Env, jsonBody } from '../base/request.ts'

export const outputRoutes = ({ projects, jobs }: Pick<Core, 'projects' | 'jobs'>) =>
  new Hono<Env>()
    .post('/projects/:id/output-receipts', async (c) => {
      const { paths } = await jsonBody(c, OutputReceiptsInput)
      const project = projects.get(c.req.param('id'))
      // Awaited, so the receipts are made after it and not beside it.
      await project.follow() // the page asks again when it hears of a change
      return c.json(await outputReceipts(project, paths))
    })
    .get('/projects/:id/output-trash', async (c) => c.json({ files: await listTrash(projects.get(c.req.param('id'))) }))
    .post('/projects/:id/output-trash/review', async (c) => {
      const { paths } = await jsonBody(c, OutputTrashReviewInput)
      return c.json({ files: await reviewOutputs(projects.get(c.req.param('id')), paths) })
    })
    .post('/projects/:id/output-trash', async (c) => {
      const { files } = await jsonBody(c, OutputTrashMoveInput)
      const project = projects.get(c.req.param('id'))
      // A function and not a value: the jobs are listed anew whenever it is called, so one that
      // starts during the move counts, too. A single active job of this project is enough.
      const isInUse = () => jobs.list(project.id).some(jobIsActive)
      return c.json({ results: await trashOutputs(project, files, isInUse) })
    })
    .post('/projects/:id/output-trash/restore', async (c) => {
      const { ids } = await jsonBody(c, OutputTrashRestoreInput)
      return c.json({ results: await restoreOutputs(projects.get(c.req.param('id')), ids) })
    })
