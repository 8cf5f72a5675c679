import { Hono } from 'hono'
import { inspectBoardSources, sha256 } from '../boards.ts'
import type { Core } from '../core.ts'
import { orderReadiness } from '../order.ts'
import { projectStatus } from '../project-status.ts'
import type { Env } from '../request.ts'

/** Outputs of this core service depend on nothing but the files that their receipts name, so this never changes. */
const NO_DEPENDENCIES = sha256('')

export const boardRoutes = ({ projects, boardMeasurements }: Pick<Core, 'projects' | 'boardMeasurements'>) =>
  new Hono<Env>()
    .get('/projects/:id/board-sources', async (c) => {
      const project = projects.get(c.req.param('id'))
      const { name } = await projects.manifest(project)
      await project.follow()
      return c.json(await inspectBoardSources(project, name))
    })
    .get('/projects/:id/status', async (c) => {
      const project = projects.get(c.req.param('id'))
      const { name } = await projects.manifest(project)
      return c.json(await projectStatus(project, name))
    })
    .get('/projects/:id/output-dependencies', (c) => {
      projects.get(c.req.param('id'))
      return c.json({ revision: NO_DEPENDENCIES })
    })
    .get('/projects/:id/order', async (c) => c.json(await orderReadiness(projects.get(c.req.param('id')))))
    .get('/projects/:id/board-checks', async (c) =>
      c.json(await boardMeasurements.summary(projects.get(c.req.param('id')))),
    )
