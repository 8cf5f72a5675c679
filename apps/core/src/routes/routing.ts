/*
 * Serves the recorded route runs, by project or by run id. JSON answers pass through `recordOf`,
 * while frames go out as newline-delimited JSON just as the store gives them.
 */
import { Hono } from 'hono'
import type { Core } from '../core.ts'
import type { Env } from '../base/request.ts'
import type { RouteRun } from '../design/route-runs.ts'

export const routingRoutes = ({ projects, routeRuns }: Pick<Core, 'projects' | 'routeRuns'>) =>
  new Hono<Env>()
    .get('/projects/:id/route-runs', (c) => {
      const { id } = projects.get(c.req.param('id'))
      return c.json(routeRuns.list(id).map(recordOf))
    })
    .get('/route/runs/:id', (c) => c.json(recordOf(routeRuns.get(c.req.param('id')))))
    .get('/route/runs/:id/frames', async (c) => {
      // A missing or non-numeric `from` gives NaN, which falls back to 0.
      const frames = await routeRuns.frames(c.req.param('id'), Number(c.req.query('from')) || 0)
      return c.body(frames, 200, { 'content-type': 'application/x-ndjson' })
    })

/**
 * Tells callers whether there is a candidate by the presence of its hash.
 */
const recordOf = (run: RouteRun) => ({ ...run, candidate: { available: run.candidateSha256 !== undefined } })
