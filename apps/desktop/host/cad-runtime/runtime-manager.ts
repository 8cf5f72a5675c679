import { existsSync } from 'node:fs'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '@orvenix/common/message-of'
import { createSharedTask } from '@orvenix/common/tasks'
import type { CadRuntimeManifest, CadRuntimeState } from '../../bridge/contract/channels.ts'
import { clearInterruptedInstall, installedApp, installRuntime, type InstallSteps, putToUse } from './installation.ts'
import { CAD_TARGET, fetchCadManifest } from './release.ts'

export interface CadRuntimeDeps extends InstallSteps {
  /** Platform and processor, such as "darwin-arm64". */
  target: string
  supportedOS: boolean
  /** Where the user may have installed the runtime themselves. */
  installedApps: string[]
}

/**
 * The optional CAD engine: finds it, offers it and installs it. Whatever goes wrong is a state with a message, since boards
 * are designed without it.
 */
export class CadRuntimeManager {
  readonly #deps: CadRuntimeDeps
  /** Its existence tells, also after a restart, that the user has postponed the download. */
  readonly #deferredMarker: string
  readonly #operation = createSharedTask<CadRuntimeState>()
  readonly #initialization = createSharedTask<CadRuntimeState>()
  #state: CadRuntimeState = { status: 'missing' }
  #initialized = false
  /** An installed runtime can't be used. It is tried again, and never replaced without being asked for. */
  #installedFails = false
  #install: AbortController | null = null

  constructor(deps: CadRuntimeDeps) {
    this.#deps = deps
    this.#deferredMarker = join(deps.cache, 'deferred')
  }

  state = (): CadRuntimeState => this.#state

  /** Looks for an installed runtime and puts it to use. */
  initialize(): Promise<CadRuntimeState> {
    return this.#initialization(async () => (this.#initialized ? this.#state : this.#initialize()))
  }

  /** Finds out whether there is a runtime, or one to download. It downloads none. */
  prepare(): Promise<CadRuntimeState> {
    return this.#operation(() => this.#prepare())
  }

  /** Begins anew, also with a runtime that is in use. */
  reconnect(): Promise<CadRuntimeState> {
    return this.#operation(() => {
      this.#initialized = false
      return this.#prepare()
    })
  }

  /** Only after the user has agreed. */
  download(): Promise<CadRuntimeState> {
    return this.#operation(async () => {
      const { status, offer } = this.#state
      return offer && status !== 'ready' ? this.#download(offer) : this.#state
    })
  }

  cancel(): void {
    this.#install?.abort()
  }

  async defer(): Promise<CadRuntimeState> {
    if (this.#state.status === 'unsupported') return this.#state // else the next `prepare` would offer a download
    this.cancel()
    await mkdir(this.#deps.cache, { recursive: true, mode: 0o700 })
    await writeFile(this.#deferredMarker, 'later\n', { mode: 0o600 })
    return this.#change({ status: 'deferred', offer: this.#state.offer })
  }

  async #initialize(): Promise<CadRuntimeState> {
    const { cache, target, supportedOS, installedApps } = this.#deps
    await mkdir(cache, { recursive: true, mode: 0o700 })
    try {
      await clearInterruptedInstall(cache)
    } catch (error) {
      return this.#change({ status: 'error', message: String(error) })
    }
    this.#initialized = true
    if (target !== CAD_TARGET || !supportedOS) {
      const supported = 'This CAD runtime supports Apple Silicon Macs (ARM64) on macOS 15 or later.'
      const others = 'Intel Macs, Windows and Linux are not supported yet. PCB remains available.'
      return this.#change({ status: 'unsupported', message: `${supported} ${others}` })
    }
    const own = installedApp(cache)
    const app = [own, ...installedApps].find((path) => existsSync(path))
    if (!app) return this.#change({ status: this.#whenOffered('missing') })
    try {
      await putToUse(app, this.#deps)
      return this.#change({ status: 'ready' })
    } catch (error) {
      this.#installedFails = true
      const failure = app === own ? 'is incompatible or could not start' : 'is incompatible'
      return this.#change({ status: 'error', message: `Installed CAD engine ${failure}: ${String(error)}` })
    }
  }

  async #prepare(): Promise<CadRuntimeState> {
    if (this.#installedFails) this.#initialized = false
    this.#installedFails = false
    const { status, offer } = await this.initialize()
    if (this.#installedFails || offer || status === 'ready' || status === 'unsupported') return this.#state
    try {
      const newOffer = await fetchCadManifest()
      return this.#change({ status: this.#whenOffered('consent'), offer: newOffer })
    } catch (error) {
      const message = `${messageOf(error)} PCB remains available. Retry when online.`
      return this.#change({ status: 'error', message })
    }
  }

  async #download(offer: CadRuntimeManifest): Promise<CadRuntimeState> {
    const install = new AbortController()
    this.#install = install
    try {
      await installRuntime(offer, this.#deps, install.signal, (progress) => this.#change({ ...progress, offer }))
      await rm(this.#deferredMarker, { force: true })
      return this.#change({ status: 'ready', offer })
    } catch (error) {
      if (install.signal.aborted) return this.#change({ status: 'deferred', offer })
      return this.#change({ status: 'error', offer, message: messageOf(error) })
    } finally {
      this.#install = null
    }
  }

  #whenOffered = <Status>(status: Status): Status | 'deferred' =>
    existsSync(this.#deferredMarker) ? 'deferred' : status

  #change(state: CadRuntimeState): CadRuntimeState {
    this.#state = state
    return state
  }
}
