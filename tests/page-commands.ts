import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startCore, type StartedCore } from './core-process.ts'

/** What tests in a browser can have done in Node. */
export const coreCommands = {
  async startCore() {
    const core = await startBreakableCore()
    cores.set(core.url, core)
    const { url, token, projects } = core
    return { url, token, projects }
  },
  async stopCore(_context: unknown, url: string) {
    await cores.get(url)?.stop()
    cores.delete(url)
  },
  cutConnections: (_context: unknown, url: string) => cores.get(url)?.cut(),
  restartCore: (_context: unknown, url: string) => cores.get(url)?.restart(),
}

const cores = new Map<string, Awaited<ReturnType<typeof startBreakableCore>>>()

/** A core service whose address stays the same, whatever happens behind it. */
async function startBreakableCore() {
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-core-'))
  let core: StartedCore = await startCore({ folder })
  const sockets = new Set<Socket>()
  const server = createServer((near) => {
    const far = connect(Number(new URL(core.url).port), '127.0.0.1')
    near.pipe(far).pipe(near)
    for (const socket of [near, far]) {
      sockets.add(socket)
      socket.on('error', () => {})
      socket.on('close', () => {
        sockets.delete(socket)
        near.destroy()
        far.destroy()
      })
    }
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const cut = () => {
    for (const socket of sockets) socket.destroy()
  }
  return {
    ...core,
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** Breaks off all connections. New ones get through. */
    cut,
    /** Kills the core service in the middle of its work and starts it again on the same folders. */
    async restart() {
      process.kill(core.pid, 'SIGKILL')
      core = await startCore({ folder })
    },
    async stop() {
      server.close()
      cut()
      await core.stop()
      await rm(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
