import { parseJsonl } from '@orvenix/common/jsonl'
import { record } from '@orvenix/common/record'
import type { ToolCallReply } from '@orvenix/model/core-answers'
import type { CoreEvent } from '@orvenix/model/events'
import { type Job, jobIsActive } from '@orvenix/model/jobs'
import type { RouteRunLine } from '@orvenix/model/routing'
import { FOREIGN_PAGE, isAbort } from './error-help.ts'
import { type SseSource, type SseStatus, type SseSubscription, subscribeSse } from './event-stream.ts'
import { fileText } from './file-text.ts'
import { CoreHttpError, NoAnswerError } from './http-error.ts'
import { KnownFiles } from './known-files.ts'
import { News } from './news.ts'

export interface CoreClientOptions {
  baseUrl: string
  token: string
  fetch?: typeof fetch
  eventSourceFactory?: (url: string) => SseSource
}

export interface RequestOptions extends RequestInit {
  /** Becomes the body, with its content type. */
  json?: unknown
  headers?: Record<string, string>
  /** A question, though it is posted. */
  changesNothing?: boolean
}

export interface ReadOptions {
  /** Whether the file should be there. The browser's console tells of each that isn't, unless one says so beforehand. */
  expected?: boolean
  signal?: AbortSignal
}

/** How often a job is asked for whose end an event should tell. */
const SELDOM_MS = 10_000
/** So often in a row a job is asked for in vain. Time wouldn't tell: a computer may have slept meanwhile. */
const MOST_TRIES = 12

/** A path or query in which no inserted value can become more than the one piece that it is. */
export const encoded = (texts: TemplateStringsArray, ...values: (string | number)[]): string =>
  String.raw({ raw: texts }, ...values.map(encodeURIComponent))

/** A form-encoded query of the values that are there; empty without any. */
export function query(values: Record<string, string | string[] | false | null | undefined>): string {
  const given = Object.entries(values).flatMap(([name, value]) =>
    [value].flat().flatMap((one) => (one ? [[name, one]] : [])),
  )
  return given.length > 0 ? `?${new URLSearchParams(given).toString()}` : ''
}

/** How the page talks to one core service, whatever it asks for. */
export class CoreRequests {
  readonly baseUrl: string
  readonly token: string
  readonly news = new News()
  readonly #fetch: typeof fetch
  readonly #files = new KnownFiles()
  readonly #eventSourceFactory: (url: string) => SseSource

  constructor(options: CoreClientOptions) {
    this.baseUrl = options.baseUrl.replace(/\/$/, '')
    this.token = options.token
    const send = options.fetch ?? fetch
    this.#fetch = (url, init) => send(url, init) // a browser's own function refuses to be called as a method
    this.#eventSourceFactory = options.eventSourceFactory ?? ((url) => new EventSource(url) as SseSource)
  }

  /** Reads the answer by its content type. Any answer but a success fails with a `CoreHttpError`. */
  async request<T = unknown>(
    route: string,
    { json, headers, changesNothing, ...init }: RequestOptions = {},
  ): Promise<T> {
    const body = json === undefined ? {} : { body: JSON.stringify(json) }
    const sent: Record<string, string> = json === undefined ? {} : { 'Content-Type': 'application/json' }
    const response = await this.#send(
      this.baseUrl + route,
      { ...init, ...body, headers: this.headers({ ...sent, ...headers }) },
      changesNothing,
    )
    if (!response.ok) {
      const text = await response.text().catch(() => '')
      throw new CoreHttpError(response.status, route, text || `${response.status} ${response.statusText}`)
    }
    if (response.status === 204) return undefined as T
    const type = response.headers.get('content-type') ?? ''
    // The core service sends none here: a network wants its users to sign in, or a proxy answers.
    if (type.startsWith('text/html')) throw new NoAnswerError(new Error(FOREIGN_PAGE))
    return (await (type.includes('application/json') ? response.json() : response.text())) as T
  }

  protected get<T>(route: string) {
    return this.request<T>(route)
  }

  protected post<T = void>(route: string, json?: unknown) {
    return this.request<T>(route, { method: 'POST', json })
  }

  protected put<T = void>(route: string, json?: unknown) {
    return this.request<T>(route, { method: 'PUT', json })
  }

  protected patch<T = void>(route: string, json: unknown) {
    return this.request<T>(route, { method: 'PATCH', json })
  }

  protected delete<T = void>(route: string) {
    return this.request<T>(route, { method: 'DELETE' })
  }

  headers(extra: Record<string, string> = {}): Record<string, string> {
    return { Authorization: `Bearer ${this.token}`, ...extra }
  }

  /** The address of a project's file. It holds no token: the file is fetched with the header. */
  fileUrl(projectId: string, file: string): string {
    // The browser would resolve "..", even percent-encoded, and ask another route: it becomes a name that no file has.
    const segments = file.replace(/^\/+/, '').split('/')
    const names = segments.map((name) => encodeURIComponent(/^\.\.?$/.test(name) ? name.replaceAll('.', '%2E') : name))
    return `${this.baseUrl}${encoded`/projects/${projectId}/files`}/${names.join('/')}`
  }

  async readFile(projectId: string, file: string, options?: ReadOptions): Promise<string> {
    return fileText(await (await this.readFileBlob(projectId, file, options)).arrayBuffer())
  }

  /** The file as it is now. While it stays the same this is mostly the same object, whose digest is known. */
  readFileBlob(projectId: string, file: string, { expected = true, signal }: ReadOptions = {}): Promise<Blob> {
    return this.#files.read(this.fileUrl(projectId, file), async (url, known) => {
      const headers = this.headers(known ? { 'If-None-Match': known } : {})
      const response = await this.#send(expected ? url : `${url}?missing=empty`, { headers, signal })
      if (response.status === 204) throw new CoreHttpError(404, file, 'Not Found')
      if (!response.ok && response.status !== 304) throw new CoreHttpError(response.status, file, response.statusText)
      return response
    })
  }

  async readJson(projectId: string, file: string): Promise<unknown> {
    return JSON.parse(await this.readFile(projectId, file))
  }

  /**
   * `replaced` names the bytes to be replaced by their SHA-256, and is null for none: when others have saved the file since, the
   * call fails with status 412.
   */
  async writeFile(projectId: string, file: string, content: string | Blob, replaced?: string | null): Promise<void> {
    const headers: Record<string, string> = typeof content === 'string' ? { 'Content-Type': 'text/plain' } : {}
    if (replaced === null) headers['If-None-Match'] = '*'
    else if (replaced !== undefined) headers['If-Match'] = `"${replaced}"`
    await this.exchange(file, this.fileUrl(projectId, file), {
      method: 'PUT',
      headers: this.headers(headers),
      body: content,
    })
  }

  /** The project isn't one of the tool's arguments: it goes beside them. */
  callTool(name: string, input?: unknown): Promise<ToolCallReply> {
    const { projectId, ...args } = record(input) ?? {}
    const project = typeof projectId === 'string' && projectId ? projectId : undefined
    return this.post(encoded`/tools/${name}`, { args, project })
  }

  getJob(id: string): Promise<Job> {
    return this.get(encoded`/jobs/${id}`)
  }

  /** The job once it has ended, or as it is when the signal stops the waiting. */
  async waitJob(id: string, { intervalMs = 750, signal }: { intervalMs?: number; signal?: AbortSignal } = {}) {
    let tries = 0
    const givenUp = new Promise((resolve) => signal?.addEventListener('abort', resolve, { once: true }))
    for (;;) {
      const end = this.news.jobEnd() // it may come before the answer
      const job = await this.getJob(id).catch((error: unknown) => {
        // The work goes on while nobody can hear of it: it hasn't failed.
        if (signal?.aborted || ++tries > MOST_TRIES || !(error instanceof NoAnswerError)) throw error
      })
      if (job) tries = 0
      if (job && !jobIsActive(job)) this.news.filesChanged()
      if (job && (!jobIsActive(job) || signal?.aborted)) return job
      const pause = !job || this.news.isOpen ? SELDOM_MS : intervalMs
      await Promise.race([end, givenUp, new Promise((resolve) => setTimeout(resolve, pause))])
    }
  }

  /** The recording of a routing run, from one of its frames on. */
  async routeFrames(runId: string, from = 0): Promise<RouteRunLine[]> {
    const response = await this.exchange(
      '/route/runs',
      this.baseUrl + encoded`/route/runs/${runId}/frames?from=${from}`,
    )
    return parseJsonl(await response.text()) as RouteRunLine[]
  }

  eventsUrl(topics: readonly string[]): string {
    return `${this.baseUrl}/events${query({ token: this.token, topics: topics.join(',') })}`
  }

  subscribe(
    topics: readonly string[],
    onEvent: (event: CoreEvent) => void,
    onStatus?: (status: SseStatus, attempt: number) => void,
  ): SseSubscription {
    const buildUrl = () => this.eventsUrl(topics)
    return subscribeSse({ buildUrl, factory: this.#eventSourceFactory, onEvent, onStatus })
  }

  /** Posts a form, whose content type the platform sets. */
  protected async upload<T>(label: string, route: string, parts: Record<string, string | NamedFile | undefined>) {
    const body = new FormData()
    for (const [name, part] of Object.entries(parts)) {
      if (typeof part === 'object') body.append(name, part.data, part.filename)
      else if (part) body.append(name, part)
    }
    const response = await this.#send(this.baseUrl + route, { method: 'POST', headers: this.headers(), body })
    if (!response.ok) {
      throw new CoreHttpError(response.status, label, await response.text().catch(() => response.statusText))
    }
    return (await response.json()) as T
  }

  /** A call whose answer is read by the caller. The label is what a failure names. */
  protected async exchange(
    label: string,
    url: string,
    init: RequestInit = { headers: this.headers() },
  ): Promise<Response> {
    const response = await this.#send(url, init)
    if (response.ok) return response
    const text = await response.text().catch(() => '')
    throw new CoreHttpError(response.status, label, text || response.statusText)
  }

  /** Explains why there is no answer, except to whoever has cancelled the call. */
  async #send(url: string, init: RequestInit, changesNothing = !init.method): Promise<Response> {
    try {
      return await this.#fetch(url, init)
    } catch (error) {
      if (init.signal?.aborted || isAbort(error) || error instanceof CoreHttpError) throw error
      throw new NoAnswerError(error)
    } finally {
      if (!changesNothing) this.news.filesChanged()
    }
  }
}

export interface NamedFile {
  data: Blob
  filename: string
}
