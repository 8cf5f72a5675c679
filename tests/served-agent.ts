import { join } from 'node:path'
import { vi } from 'vitest'
import type { CoreOptions } from '../apps/core/src/core.ts'
import { createApp, listen } from '../apps/core/src/server.ts'
import { installAgent } from './installed-agent.ts'
import { type TestApp, testWith } from './served-routes.ts'

/** `installed` is a core service with a port, on a computer where one agent is installed. */
export const testWithAgent = (options: Partial<CoreOptions> = {}) =>
  testWith(options).extend<{ installed: TestApp }>({
    installed: async ({ app }, provide) => {
      const folder = join(app.core.home, 'programs')
      await installAgent(folder)
      vi.stubEnv('ORVENIX_AGENT_PATH', folder)
      const { server, port } = await listen(createApp(app.core), 0)
      app.core.toolSessions.address = `http://127.0.0.1:${port}`
      await provide(app)
      server.close()
    },
  })
