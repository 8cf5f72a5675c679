/*
 * Lets a client read a project's finish-it state, start it with a chosen thread agent, and stop
 * it.
 */
import { ThreadAgentChoice } from '@orvenix/model/settings'
import { Hono } from 'hono'
import type { Core } from '../core.ts'
import { type Env, jsonBody } from '../base/request.ts'

export const finishItRoutes = ({
  finishIt,
  projects,
  threads,
  runs,
}: Pick<Core, 'finishIt' | 'projects' | 'threads' | 'runs'>) =>
  new Hono<Env>()
    .get('/projects/:id/finish-it', async (c) => c.json(await finishIt.state(projects.get(c.req.param('id')))))
    .post('/projects/:id/finish-it', async (c) => {
      const choice = await jsonBody(c, ThreadAgentChoice)
      // Awaited before start gets the threads. Start needs threads and runs, stop only the runs;
      // both answer with a session.
      await threads.load()
      return c.json({ session: await finishIt.start(projects.get(c.req.param('id')), choice, { threads, runs }) })
    })
    .post('/projects/:id/finish-it/stop', async (c) =>
      c.json({ session: await finishIt.stop(projects.get(c.req.param('id')), { runs }) }),
    )
