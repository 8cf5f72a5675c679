/*
 * Answers requests about a project's boards: their sources, status, output revision, order and
 * checks. Each handler looks the project up by the id in the address, hands it to a function of
 * the design or projects folder, and sends the result as JSON. Nothing is kept between requests.
 */
import { OrderStartInput } from '@orvenix/model/orders'
import { Hono } from 'hono'
import { inspectBoardSources } from '../projects/boards.ts'
import type { Core } from '../core.ts'
import { orderReadiness } from '../design/order.ts'
import { orderPlan } from '../design/order-plan.ts'
import { dependencyRevision } from '../design/output-dependencies.ts'
import { projectStatus } from '../design/project-status.ts'
import { withSavedLinks } from '../part-links/mapped-links.ts'
import { type Env, jsonBody } from '../base/request.ts'

export const boardRoutes = ({ projects, boardMeasurements }: Pick<Core, 'projects' | 'boardMeasurements'>) =>
  new Hono<Env>()
    .get('/projects/:id/board-sources', async (c) => {
      const project = projects.get(c.req.param('id'))
      const { name } = await projects.manifest(project)
      await project.follow()
      return c.json(await withSavedLinks(await inspectBoardSources(project, name), project))
    })
    .get('/projects/:id/status', async (c) => {
      const project = projects.get(c.req.param('id'))
      const { name } = await projects.manifest(project)
      return c.json(await projectStatus(project, name))
    })
    .get('/projects/:id/output-dependencies', async (c) => {
      const project = projects.get(c.req.param('id'))
      // Without a directory in the query, the revision is asked for ".".
      return c.json({ revision: await dependencyRevision(project, c.req.query('directory') ?? '.') })
    })
    .get('/projects/:id/order', async (c) => {
      // The request's own signal goes along, so that the work can be broken off when the client
      // goes away.
      const { order } = await orderReadiness(projects.get(c.req.param('id')), c.req.raw.signal)
      return c.json(order)
    })
    .post('/projects/:id/order', async (c) => {
      // The body is read first: one that is refused ends the request before the project is looked
      // up.
      const { vendor } = await jsonBody(c, OrderStartInput)
      return c.json(await orderPlan(projects.get(c.req.param('id')), vendor, c.req.raw.signal))
    })
    .get('/projects/:id/board-checks', async (c) =>
      c.json(await boardMeasurements.summary(projects.get(c.req.param('id')))),
    )
