import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '@orvenix/common/message-of'
import { replaceFile } from '@orvenix/common/node/json-file'
import type { Shell } from '../shell/shell.ts'
import { startBridgeServer } from './server.ts'

const APP_BRIDGE_FILE = 'app-bridge.json'

export interface AutomationHandle {
  stop(): Promise<void>
}

/** Why other programs may drive the application; null when they may not. */
export function automationMode(packaged: boolean, env: NodeJS.ProcessEnv = process.env): 'env' | 'dev' | null {
  const wish = env['ORVENIX_AUTOMATION']
  if (wish === '1') return 'env'
  return packaged || wish === '0' ? null : 'dev'
}

/**
 * Lets other programs drive the application, and leaves them a file with the address. They take the token from the core
 * service's own file, so that only programs of the same user have it.
 */
export async function startAppAutomation(shell: Shell, token: () => string | null): Promise<AutomationHandle | null> {
  const mode = automationMode(shell.packaged)
  if (!mode) return null
  const file = join(shell.userDataDir(), APP_BRIDGE_FILE)
  try {
    const server = await startBridgeServer({ shell, mode, token }, log)
    try {
      const about = { url: server.url, pid: process.pid, startedAt: new Date().toISOString() }
      replaceFile(file, JSON.stringify(about, null, 2), 0o600)
    } catch (error) {
      await server.close() // nobody could find it
      throw error
    }
    log(`automation bridge listening on ${server.url} (${mode}); wrote ${file}`)
    return {
      async stop() {
        rmSync(file, { force: true })
        await server.close()
      },
    }
  } catch (error) {
    log(`automation bridge failed to start: ${messageOf(error)}`)
    return null
  }
}

const log = (line: string) => console.error(`[automation] ${line}`)
