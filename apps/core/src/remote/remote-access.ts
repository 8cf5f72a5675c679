import { once } from 'node:events'
import type { Server } from 'node:http'
import { hostname, networkInterfaces } from 'node:os'
import { createAdaptorServer } from '@hono/node-server'
import { createTaskQueue } from '@orvenix/common/tasks'
import type { CoreEndpoint, RemoteStatus } from '@orvenix/model/devices'
import type { Settings } from '@orvenix/model/settings'
import type { Hono } from 'hono'
import { logError } from '../log-error.ts'
import type { Env } from '../request.ts'
import type { StoredRecord } from '../stored-record.ts'
import { endpointsOf } from './endpoints.ts'
import { inspectTailscale, serveThroughTailscale } from './tailscale.ts'

/** The second listener, through which paired devices reach the core service from elsewhere. */
export class RemoteAccess {
  readonly #settings: StoredRecord<Settings>
  readonly #oneAtATime = createTaskQueue()
  #listener?: { server: Server; host: string; port: number }
  #app?: Hono<Env>
  /** The name of this computer in its private network. */
  #dnsName: string | null = null

  constructor({ settings }: { settings: StoredRecord<Settings> }) {
    this.#settings = settings
  }

  /** Begins to follow the settings. */
  async serve(app: Hono<Env>): Promise<void> {
    this.#app = app
    await this.follow()
  }

  /** Opens, moves or closes the listener, as the settings say now. One that can't be opened stays off. */
  follow(): Promise<void> {
    return this.#oneAtATime(async () => {
      const { enabled, host, port } = this.#settings.get().remote
      const open = this.#listener
      if (open && enabled && open.host === host && open.port === port) return
      this.#close()
      if (!enabled || !this.#app) return
      const server = createAdaptorServer({ fetch: this.#app.fetch }) as Server
      try {
        await once(server.listen(port, host), 'listening')
        server.on('error', logError)
        this.#listener = { server, host, port }
      } catch (error) {
        logError(error)
      }
    })
  }

  close(): void {
    this.#close()
  }

  #close(): void {
    this.#listener?.server.close()
    this.#listener?.server.closeAllConnections()
    this.#listener = undefined
  }

  async status(): Promise<RemoteStatus> {
    const setting = this.#settings.get().remote
    const tailscale = await inspectTailscale(this.#listener?.port)
    this.#dnsName = tailscale?.dnsName ?? null
    const { host, port } = this.#listener ?? setting
    const preferred = setting.preferredEndpointKind
    return {
      enabled: this.#listener !== undefined,
      host,
      port,
      setting,
      endpoints: endpointsOf({ host, port, preferred, tailscale }),
      tailscale,
      relay: null, // there is none that it could dial
    }
  }

  async endpoints(): Promise<CoreEndpoint[]> {
    return (await this.status()).endpoints
  }

  async serveThroughTailscale(enabled: boolean): Promise<RemoteStatus> {
    await serveThroughTailscale(this.#listener?.port ?? this.#settings.get().remote.port, enabled)
    return this.status()
  }

  /** Whether a request was meant for this computer: another website's name can be made to lead here. */
  isOwnHost(host: string): boolean {
    const { hostname: name } = new URL(`http://${host}`)
    const bare = name.replace(/^\[|\]$/g, '')
    const addresses = Object.values(networkInterfaces()).flatMap((found) => found?.map(({ address }) => address) ?? [])
    const own = hostname().toLowerCase()
    return ['localhost', own, `${own}.local`, this.#dnsName?.toLowerCase(), ...addresses].includes(bare)
  }
}
