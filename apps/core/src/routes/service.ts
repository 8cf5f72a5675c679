import type { CoreHealth } from '@orvenix/model/core-service'
import { Hono } from 'hono'
import { now } from '../clock.ts'
import { type Core, VERSION } from '../core.ts'
import type { Env } from '../request.ts'

/** The one answer that needs no token: with it a host finds out whether this is the core service that it has started. */
export const healthRoutes = (core: Core) =>
  new Hono<Env>().get('/health', (c) => {
    const health: CoreHealth = {
      ok: true,
      version: VERSION,
      pid: process.pid,
      channel: 'public',
      authMode: core.authMode,
      uptimeMs: now() - core.startedAt,
      mcpSessions: 0,
      coreId: core.coreId,
    }
    return c.json({ ...health, runtimeId: core.runtimeId, parentPid: core.parentPid })
  })

export const serviceRoutes = (core: Core) =>
  new Hono<Env>().post('/shutdown', (c) => {
    // The answer goes out first: the host waits for it.
    setImmediate(() => core.stop('requested'))
    return c.body(null, 204)
  })
