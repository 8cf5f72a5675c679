import { once } from 'node:events'
import type { Server } from 'node:http'
import { createAdaptorServer } from '@hono/node-server'
import { messageOf } from '@orvenix/common/message-of'
import { createTaskQueue } from '@orvenix/common/tasks'
import { type CoreEndpoint, endpointBaseUrl, type RemoteStatus, type TailscaleState } from '@orvenix/model/devices'
import type { RemoteSettings, Settings } from '@orvenix/model/settings'
import type { Hono } from 'hono'
import { isLongAgo, now } from '../base/clock.ts'
import { logError } from '../base/log-error.ts'
import { Refusal } from '../base/refusal.ts'
import type { Env } from '../base/request.ts'
import type { StoredRecord } from '../base/stored-record.ts'
import { endpointsOf } from './endpoints.ts'
import { inspectTailscale, serveThroughTailscale } from './tailscale.ts'

interface Listener {
  server: Server
  host: string
  port: number
}

const LOOK_AGAIN_MS = 60_000
/** A device that turns the access off still gets its answer. */
const LAST_ANSWER_MS = 100

/** The second listener, through which paired devices reach the core service from elsewhere. */
export class RemoteAccess {
  readonly #settings: StoredRecord<Settings>
  readonly #oneAtATime = createTaskQueue()
  #listener?: Listener | undefined
  #app?: Hono<Env>
  /** Why it couldn't be opened the last time. */
  #failure?: string | undefined
  /** As it was when somebody last asked. */
  #tailscale: TailscaleState | null = null
  #askedAt = 0

  constructor({ settings }: { settings: StoredRecord<Settings> }) {
    this.#settings = settings
  }

  /** Begins to follow the settings. */
  async serve(app: Hono<Env>): Promise<void> {
    this.#app = app
    await this.follow(this.#settings.get().remote).catch(logError)
    if (this.#listener) this.status().catch(logError) // what it learns belongs to the address
  }

  /** Opens, moves or closes the listener. Where it can't be opened this fails, and devices keep the way that they have. */
  follow({ enabled, host, port }: RemoteSettings): Promise<void> {
    return this.#oneAtATime(async () => {
      const before = this.#listener
      if (enabled && before?.host === host && before.port === port) return
      const app = this.#app
      if (before?.port === port) this.close() // one port can't be open twice
      try {
        const next = enabled && app ? await open(app, host, port) : undefined
        if (before && next) await moveHttps(before, next).catch(logError)
        this.close()
        this.#listener = next
        this.#failure = undefined
      } catch (error) {
        this.#failure = messageOf(error)
        if (app && before && !this.#listener) this.#listener = await open(app, before.host, before.port)
        throw error
      }
    })
  }

  close(): void {
    const server = this.#listener?.server
    if (!server) return
    this.#listener = undefined
    server.close()
    setTimeout(() => server.closeAllConnections(), LAST_ANSWER_MS).unref()
  }

  async status(): Promise<RemoteStatus> {
    const setting = this.#settings.get().remote
    this.#askedAt = now()
    const tailscale = (this.#tailscale = await inspectTailscale(this.#listener?.port))
    const { host, port } = this.#listener ?? setting
    const preferred = setting.preferredEndpointKind
    return {
      enabled: this.#listener !== undefined,
      error: setting.enabled && !this.#listener ? this.#failure : undefined,
      host,
      port,
      setting,
      endpoints: endpointsOf({ host, port, preferred, tailscale }),
      tailscale, // a relay isn't named: there is none that this core service could dial
    }
  }

  /** Where others are to reach this computer; undefined while nobody can. Whoever asks again hears when that has changed. */
  address(): string | undefined {
    if (!this.#listener) return undefined
    if (isLongAgo(this.#askedAt, LOOK_AGAIN_MS)) this.status().catch(logError) // private networks come and go
    const { host, port } = this.#listener
    const preferred = this.#settings.get().remote.preferredEndpointKind
    const [first] = endpointsOf({ host, port, preferred, tailscale: this.#tailscale })
    return first && endpointBaseUrl(first)
  }

  async endpoints(): Promise<CoreEndpoint[]> {
    return (await this.status()).endpoints
  }

  async serveThroughTailscale(enabled: boolean): Promise<RemoteStatus> {
    const { host, port } = this.#listener ?? this.#settings.get().remote
    await serveThroughTailscale({ host, port }, enabled)
    return this.status()
  }
}

/** Devices that come by HTTPS don't notice that the listener has moved. */
async function moveHttps(before: Listener, next: Listener): Promise<void> {
  if (!(await inspectTailscale(before.port))?.serve) return
  await serveThroughTailscale(before, false)
  await serveThroughTailscale(next, true)
}

async function open(app: Hono<Env>, host: string, port: number): Promise<Listener> {
  const server = createAdaptorServer({ fetch: app.fetch }) as Server
  server.keepAliveTimeout = 120_000 // as the local one, so that none closes under a request
  try {
    await once(server.listen(port, host), 'listening')
  } catch (error) {
    const reason = REASONS[(error as NodeJS.ErrnoException).code ?? ''] ?? messageOf(error)
    throw new Refusal(409, 'port_closed', `Remote access can’t use port ${port} of ${host}: ${reason}`)
  }
  server.on('error', logError)
  return { server, host, port }
}

const REASONS: Record<string, string> = {
  EADDRINUSE: 'another program does.',
  EACCES: 'the system keeps it for itself. Choose one above 1023.',
  EADDRNOTAVAIL: 'this computer has no such address now.',
}
