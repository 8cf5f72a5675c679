/*
 * Lets callers run tools by name and follow the jobs that some of them start. A call answers
 * either with its result or with a job id, which leads to the `/jobs` routes for reading and
 * cancelling.
 */
import { Hono } from 'hono'
import * as z from 'zod'
import { Refusal } from '../base/refusal.ts'
import { type Env, jsonBody } from '../base/request.ts'
import { callTool, type Toolbox, toolManifest, toolNamed } from '../tools/index.ts'

/**
 * A call without `args` counts as one with an empty object, so tools needn't handle a missing one.
 */
const CallInput = z.object({ args: z.record(z.string(), z.unknown()).default({}), project: z.string().optional() })

export const toolRoutes = (toolbox: Toolbox) =>
  new Hono<Env>()
    .get('/tools/manifest', (c) => c.json(toolManifest(toolbox.tools)))
    .post('/tools/:name', async (c) => {
      const { args, project } = await jsonBody(c, CallInput)
      const name = c.req.param('name')
      const answer = await callTool(toolbox, { name, args, projectId: project })
      // The tool is still at work, so only the id goes out and the caller asks for the job later.
      if ('job' in answer) return c.json({ jobId: answer.job.id })
      const { result } = answer
      const { bare, refusedWith } = toolNamed(toolbox, name)
      // Only tools with a `refusedWith` status turn a failed result into an HTTP error. For the
      // others it goes out with status 200, and the caller has to look at `isError`.
      if (result.isError && refusedWith) return c.json({ error: result.text }, refusedWith)
      return c.json(bare ? result : { result })
    })
    .get('/jobs', (c) => c.json(toolbox.jobs.list(c.req.query('projectId'))))
    .get('/jobs/:id', (c) => {
      const job = toolbox.jobs.get(c.req.param('id'))
      if (!job) throw new Refusal(404, 'job_not_found', 'There is no such job.')
      return c.json(job)
    })
    .post('/jobs/:id/cancel', (c) => c.json({ ok: toolbox.jobs.cancel(c.req.param('id')) }))
