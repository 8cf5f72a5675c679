import { Hono } from 'hono'
import type { Core } from '../core.ts'
import type { Env } from '../base/request.ts'

export const eventRoutes = ({ events }: Pick<Core, 'events'>) =>
  new Hono<Env>().get('/events', (c) => {
    const topics = c.req.query('topics')?.split(',').filter(Boolean) ?? []
    // A browser that reopens the stream by itself keeps the address and sends the newer id in the header.
    const lastId = c.req.header('last-event-id') ?? c.req.query('lastEventId')
    return c.body(events.stream(topics, lastId), 200, {
      'content-type': 'text/event-stream',
      'cache-control': 'no-store',
    })
  })
