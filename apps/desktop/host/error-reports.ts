import { record } from '@orvenix/common/record'
import { scrubBreadcrumb, scrubEvent } from '@orvenix/common/scrub'
import { type CoreInfo, type ErrorReportUser, PAGE_REPORTS } from '../bridge/contract/channels.ts'
import { readJson } from './child-service.ts'
import { answer } from './page-channels.ts'
import { readDesktopPrefs, writeDesktopPrefs } from './preferences.ts'
import type { Shell } from './shell/shell.ts'

/** Where a release reports to: a deployment puts its own here. Without an address nothing is sent. */
const BUILD = { dsn: '', environment: '', release: '' }

export interface ReportConfig {
  dsn: string | null
  environment: string
  release: string
  channel: 'internal' | 'public'
}

export function sentryConfig(
  { packaged, version }: Pick<Shell, 'packaged' | 'version'>,
  env: NodeJS.ProcessEnv = process.env,
): ReportConfig {
  /** The first variable that is set decides, even when it is empty. */
  const pick = (name: string, second: string, build: string) => (env[name] ?? env[second] ?? build).trim() || null
  return {
    dsn: pick('SENTRY_DESKTOP_DSN', 'ORVENIX_SENTRY_DSN', BUILD.dsn),
    environment:
      pick('SENTRY_ENVIRONMENT', 'ORVENIX_SENTRY_ENVIRONMENT', BUILD.environment) ??
      (packaged ? 'production' : 'development'),
    release: pick('SENTRY_RELEASE', 'ORVENIX_SENTRY_RELEASE', BUILD.release) ?? `orvenix@${version}+dev`,
    channel: env['ORVENIX_CHANNEL'] === 'internal' ? 'internal' : 'public',
  }
}

export const sentryTestRequested = (): boolean => process.env['ORVENIX_SENTRY_TEST'] === '1'

/** Sends reports of unexpected errors, the page's and its own, as long as the user lets it. */
export class ErrorReports {
  readonly #shell: Shell
  readonly #config: ReportConfig
  /** The reporting client, once it was started in this run. */
  #client: typeof import('@sentry/node') | null = null
  #active = false

  constructor(shell: Shell) {
    this.#shell = shell
    this.#config = sentryConfig(shell)
  }

  get active(): boolean {
    return this.#active
  }

  async start(): Promise<void> {
    const { dsn, environment, release, channel } = this.#config
    if (!dsn || readDesktopPrefs(this.#shell.userDataDir()).errorReporting === false) return
    try {
      const client = await import('@sentry/node') // loading it takes longer than the rest of the host
      client.init({
        dsn,
        environment,
        release,
        dataCollection: { userInfo: false, cookies: false, httpHeaders: false, httpBodies: [], urlQueryParams: false },
        enhanceFetchErrorMessages: false,
        includeServerName: false, // many computers are called after their user
        tracesSampleRate: 0,
        tracePropagationTargets: [],
        initialScope: { tags: { service: 'desktop-main', process: 'main', channel } },
        beforeSend: (event) => scrubEvent(event),
        beforeBreadcrumb: (breadcrumb) => scrubBreadcrumb(breadcrumb),
      })
      this.#client = client
      this.#active = true
    } catch (error) {
      console.error('[sentry] init failed; error reporting disabled', error)
    }
  }

  answerPage(): void {
    answer(this.#shell, 'orvenix:set-error-reporting', (_caller, enabled) => this.setEnabled(enabled === true))
    answer(this.#shell, 'orvenix:set-sentry-user', (_caller, user) => {
      const { id, username } = record(user) ?? {}
      this.#setUser(typeof id === 'string' ? { id, ...(typeof username === 'string' && { username }) } : null)
    })
    this.#shell.handle(PAGE_REPORTS, async (_caller, envelope) => {
      if (typeof envelope === 'string' || envelope instanceof Uint8Array) await this.#passOn(envelope)
    })
  }

  /** Off takes effect at once, on with the next start of the application. */
  async setEnabled(enabled: boolean): Promise<void> {
    const userDataDir = this.#shell.userDataDir()
    const stopped = enabled ? null : this.#stop() // also when the choice can't be stored
    if ((readDesktopPrefs(userDataDir).errorReporting ?? true) !== enabled) {
      writeDesktopPrefs(userDataDir, { errorReporting: enabled })
    }
    await stopped
  }

  /** The user's choice lies in the core service's settings; the host keeps a copy for the time before that runs. */
  async followCore({ url, token }: CoreInfo): Promise<void> {
    if (!url || !token) return
    const enabled = record(await readJson(`${url}/settings`, token, 1_500))?.['errorReporting']
    if (typeof enabled === 'boolean') await this.setEnabled(enabled).catch(() => {})
  }

  /** Lets the core service report like the host. */
  coreEnv(): Record<string, string> {
    const { dsn, environment } = this.#config
    return this.#active && dsn ? { SENTRY_DESKTOP_DSN: dsn, SENTRY_ENVIRONMENT: environment } : {}
  }

  async flush(timeoutMs = 3_000): Promise<boolean> {
    if (!this.#active || !this.#client) return false
    return this.#client.flush(timeoutMs).catch(() => false)
  }

  async sendTest(): Promise<void> {
    if (!this.#active || !this.#client || !sentryTestRequested()) return
    const id = this.#client.captureException(new Error('orvenix sentry test main'))
    const flushed = await this.flush(5_000)
    const { release, environment } = this.#config
    console.error(
      `[sentry] test event process=main id=${id} flushed=${flushed} release=${release} environment=${environment}`,
    )
  }

  #setUser(user: ErrorReportUser | null): void {
    this.#client?.getGlobalScope().setUser(user && { ...user })
  }

  /** Sends the page's reports. The page doesn't know of which release and environment it is. */
  async #passOn(text: string | Uint8Array): Promise<void> {
    if (!this.#active) return
    const { parseEnvelope } = await import('@sentry/core')
    const envelope = parseEnvelope(text)
    const { release, environment } = this.#config
    for (const [{ type }, content] of envelope[1]) {
      if (type === 'event') Object.assign(record(content) ?? {}, { release, environment })
    }
    await this.#client?.getClient()?.getTransport()?.send(envelope)
  }

  async #stop(): Promise<void> {
    if (!this.#active) return
    this.#active = false
    await this.#client?.close(2_000).catch(() => false)
  }
}
