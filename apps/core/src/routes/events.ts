import { Hono } from 'hono'
import type { Core } from '../core.ts'
import type { Env } from '../request.ts'

export const eventRoutes = ({ events }: Core) =>
  new Hono<Env>().get('/events', (c) => {
    const topics = c.req.query('topics')?.split(',').filter(Boolean) ?? []
    const lastId = c.req.query('lastEventId') ?? c.req.header('last-event-id')
    return c.body(events.stream(topics, lastId), 200, {
      'content-type': 'text/event-stream',
      'cache-control': 'no-store',
    })
  })
