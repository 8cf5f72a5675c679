/*
 * Gives access to conversations and to the agent runs in them. `threads` holds the stored
 * conversations and `runs` the work on them: sending, withdrawing, aborting and answering an
 * agent's requests go to `runs`, the rest mostly to `threads`. A middleware loads the threads
 * before the handlers below `/threads` and `/search` use them.
 */
import {
  ApprovalAnswer,
  CreateThreadInput,
  InputAnswer,
  SendMessageInput,
  UpdateThreadInput,
} from '@orvenix/model/threads'
import { Hono } from 'hono'
import type { Core } from '../core.ts'
import { type Env, jsonBody } from '../base/request.ts'

export const threadRoutes = ({
  threads,
  runs,
  projects,
  settings,
}: Pick<Core, 'threads' | 'runs' | 'projects' | 'settings'>) =>
  new Hono<Env>()
    .use('/:family{threads|search}/*', async (_c, next) => {
      // Has to be registered ahead of the handlers that read threads. `/runs/live` lies outside
      // the pattern and asks only `runs`.
      await threads.load()
      await next()
    })
    .get('/threads', (c) => c.json(threads.list({ query: c.req.query('q'), projectId: c.req.query('projectId') })))
    .post('/threads', async (c) => {
      const input = await jsonBody(c, CreateThreadInput)
      // The result isn't used: the lookup matters only if it throws, which then happens before a
      // thread is created.
      if (input.projectId) projects.get(input.projectId)
      return c.json(await threads.create(input, settings.get().defaultRuntimeMode))
    })
    .get('/threads/:id', (c) => {
      const conversation = threads.get(c.req.param('id'))
      // The latest run is the last in the list. A thread without runs has none, so `run` is left
      // out of the JSON and `running` is false.
      const run = conversation.runs.at(-1)
      return c.json({ ...conversation.thread, runs: conversation.runs, run, running: run?.status === 'running' })
    })
    .patch('/threads/:id', async (c) => {
      const change = await jsonBody(c, UpdateThreadInput)
      return c.json(await threads.update(c.req.param('id'), change))
    })
    .delete('/threads/:id', async (c) => {
      // The run is closed before its thread is removed, so that it doesn't go on working for a
      // thread that is gone.
      await runs.close(c.req.param('id'))
      await threads.remove(c.req.param('id'))
      return c.body(null, 204)
    })
    .get('/threads/:id/messages', (c) => {
      const { messages } = threads.get(c.req.param('id'))
      // The message named by `from` is included: with a, b and c, `from=b` gives b and c. An
      // unknown or missing id gives -1, which is raised to 0, so the caller gets all messages.
      const from = messages.findIndex(({ id }) => id === c.req.query('from'))
      return c.json(messages.slice(Math.max(from, 0)))
    })
    .post('/threads/:id/messages', async (c) => {
      const input = await jsonBody(c, SendMessageInput)
      // The body takes precedence, even with `false`: `{ queue: false }` together with `?queue=1`
      // isn't queued. The query counts only if the body leaves the field out.
      const queue = input.queue ?? c.req.query('queue') === '1'
      return c.json(await runs.send(c.req.param('id'), { ...input, queue }))
    })
    .delete('/threads/:id/messages/:message', async (c) => {
      await runs.withdraw(c.req.param('id'), c.req.param('message'))
      return c.body(null, 204)
    })
    .post('/threads/:id/abort', async (c) => {
      await runs.abort(c.req.param('id'))
      return c.body(null, 204)
    })
    .post('/threads/:id/approvals/:request', async (c) => {
      const { decision } = await jsonBody(c, ApprovalAnswer)
      // The last argument tells the run where the decision came from.
      runs.get(c.req.param('id')).decide(c.req.param('request'), decision, 'desktop')
      return c.body(null, 204)
    })
    .post('/threads/:id/inputs/:request', async (c) => {
      const { answer } = await jsonBody(c, InputAnswer)
      runs.get(c.req.param('id')).answer(c.req.param('request'), answer)
      return c.body(null, 204)
    })
    .get('/runs/live', (c) => c.json(runs.list()))
    .get('/search/results', (c) => c.json(threads.search(c.req.query('q') ?? '', Number(c.req.query('offset')) || 0)))
