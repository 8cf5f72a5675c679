import type { CoreHealth } from '@orvenix/model/core-service'
import type { PrivacyScreenState } from '@orvenix/model/privacy'
import { Hono } from 'hono'
import { now } from '../base/clock.ts'
import type { Core } from '../core.ts'
import { inspectComputer } from '../doctor.ts'
import type { Env } from '../base/request.ts'
import { VERSION } from '../base/version.ts'

/** The one answer that needs no token: with it a host finds out whether this is the core service that it has started. */
export const healthRoutes = (
  core: Pick<Core, 'authMode' | 'startedAt' | 'coreId' | 'runtimeId' | 'parentPid' | 'toolSessions'>,
) =>
  new Hono<Env>().get('/health', (c) => {
    const health: CoreHealth = {
      ok: true,
      version: VERSION,
      pid: process.pid,
      channel: 'public',
      authMode: core.authMode,
      uptimeMs: now() - core.startedAt,
      mcpSessions: core.toolSessions.size,
      coreId: core.coreId,
    }
    return c.json({ ...health, runtimeId: core.runtimeId, parentPid: core.parentPid })
  })

/** Nothing ever leaves this computer, so there is nothing to ask a new installation. */
const PRIVACY: PrivacyScreenState = {
  mode: 'never',
  firstInstallScreen: false,
  region: { likelyInRegion: false, signal: null, country: null },
  sharesUsage: false,
}

/** What the core service says about itself and its computer. */
export const serviceRoutes = (core: Pick<Core, 'stop' | 'settings' | 'routers' | 'agents'>) =>
  new Hono<Env>()
    .post('/shutdown', (c) => {
      // The answer goes out first: the host waits for it.
      setImmediate(() => core.stop('requested'))
      return c.body(null, 204)
    })
    .get('/privacy', (c) => c.json(PRIVACY))
    .get('/doctor', async (c) => c.json(await inspectComputer(core)))
    .get('/routers', (c) => c.json(core.routers.catalog()))
    .post('/routers/:id/install', (c) => {
      core.routers.install(c.req.param('id'))
      return c.body(null, 202)
    })
    .post('/routers/:id/cancel', (c) => {
      core.routers.cancel(c.req.param('id'))
      return c.body(null, 204)
    })
    .delete('/routers/:id', async (c) => {
      await core.routers.uninstall(c.req.param('id'))
      return c.body(null, 204)
    })
