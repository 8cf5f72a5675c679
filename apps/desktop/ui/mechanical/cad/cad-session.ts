import { QelCadView } from '@orvenix/model/cad-bridge'
import type { CadRuntimeHost } from '../../../bridge/contract/app-host.ts'
import type { CadRuntimeState } from '../../../bridge/contract/channels.ts'

export interface CadSessionState {
  /** Of the CAD engine on this computer; null until the host has told, and in a browser. */
  runtime: CadRuntimeState | null
  /** Whether it connects or installs. */
  busy: boolean
  /** The project's session on the CAD bridge. */
  view: QelCadView | null
  /** The last failure, in the user's words. */
  error: string | null
}

export const INITIAL_CAD_STATE: CadSessionState = { runtime: null, busy: false, view: null, error: null }

/** A host of an earlier build can't connect anew. */
type Host = Omit<CadRuntimeHost, 'reconnectCadRuntime'> & Partial<Pick<CadRuntimeHost, 'reconnectCadRuntime'>>

/**
 * Brings a project to the CAD bridge: by way of the CAD engine, where a host can install one, else at once. Its operations
 * never fail: what goes wrong is part of the state.
 */
export class CadSession {
  readonly #host: Host | undefined
  readonly #loadView: () => Promise<unknown>
  readonly #onChange: (state: CadSessionState) => void
  #state = INITIAL_CAD_STATE
  /** Rises with each refresh and installation, and at the end. An answer to an earlier one comes too late. */
  #generation = 0
  /** A refresh or an installation is under way. */
  #pending = false
  #disposed = false

  constructor(host: Host | undefined, loadView: () => Promise<unknown>, onChange: (state: CadSessionState) => void) {
    this.#host = host
    this.#loadView = loadView
    this.#onChange = onChange
  }

  update(change: Partial<CadSessionState>): void {
    this.#state = { ...this.#state, ...change }
    if (!this.#disposed) this.#onChange(this.#state)
  }

  /** Connects. With `reconnect` the host looks at the installed engine once more and starts it anew. */
  async refresh(reconnect = false): Promise<void> {
    if (this.#pending || this.#disposed) return
    const isCurrent = this.#begin()
    this.update({ busy: true, error: null, view: null })
    try {
      if (this.#host) {
        const runtime = await ((reconnect && this.#host.reconnectCadRuntime?.()) || this.#host.prepareCadRuntime())
        if (!isCurrent()) return
        this.update({ runtime })
        if (runtime.status !== 'ready') return
      }
      const answer = await this.#loadView()
      if (isCurrent()) this.#show(answer)
    } catch {
      const error = 'We couldn’t connect to the CAD bridge. Retry to reconnect your project.'
      if (isCurrent()) this.update({ error })
    } finally {
      if (isCurrent()) this.#end()
    }
  }

  /** The host asks the user first, and answers when all is done. Meanwhile `poll` tells how far it is. */
  async install(): Promise<void> {
    if (!this.#host || this.#pending || this.#disposed) return
    const isCurrent = this.#begin()
    this.update({ busy: true, error: null })
    try {
      const runtime = await this.#host.downloadCadRuntime()
      if (!isCurrent()) return
      this.update({ runtime })
      this.#pending = false
      if (runtime.status === 'ready') await this.refresh()
    } catch {
      if (isCurrent()) this.update({ error: 'CAD installation could not finish. Try again.' })
    } finally {
      if (isCurrent()) this.#end()
    }
  }

  /** Asks how the engine is. One that has become ready elsewhere is connected. */
  async poll(): Promise<void> {
    if (!this.#host || this.#disposed) return
    const generation = this.#generation
    try {
      const runtime = await this.#host.cadRuntimeState()
      if (generation !== this.#generation) return
      const before = this.#state.runtime
      // Whatever shows the state is drawn anew with each report, so only news are reported.
      if (JSON.stringify(runtime) !== JSON.stringify(before)) this.update({ runtime })
      const hasBecomeReady = runtime.status === 'ready' && before?.status !== 'ready'
      if (hasBecomeReady && !this.#pending && !this.#state.view) await this.refresh()
    } catch {
      // the next one may succeed
    }
  }

  /** Ends an installation, or puts it off. */
  async cancel(): Promise<void> {
    if (!this.#host || this.#disposed) return
    try {
      await this.#host.cancelCadRuntime()
      this.update({ runtime: await this.#host.deferCadRuntime() })
    } catch {
      this.update({ error: 'Couldn’t cancel CAD setup. Try again.' })
    }
  }

  dispose(): void {
    this.#disposed = true
    this.#generation++
  }

  /** Makes it usable again after its end. */
  resume(): void {
    this.#disposed = false
    this.#pending = false
  }

  #begin(): () => boolean {
    this.#pending = true
    const generation = ++this.#generation
    return () => generation === this.#generation
  }

  #end(): void {
    this.#pending = false
    this.update({ busy: false })
  }

  #show(answer: unknown): void {
    const view = QelCadView.safeParse(answer).data
    // The address is opened inside this page: one with a script in it would run as the page itself.
    const isSafe = view && (view.uiUrl === null || /^https?:\/\//i.test(view.uiUrl))
    this.update(isSafe ? { view } : { error: 'The CAD bridge returned an unexpected response.' })
  }
}
