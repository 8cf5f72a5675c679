import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base, expect, vi } from 'vitest'
import { advance, now } from '../apps/core/src/base/clock.ts'
import { closeCore, type Core, type CoreOptions, openCore } from '../apps/core/src/core.ts'
import { createApp } from '../apps/core/src/server.ts'
import { resultOf, TOOLS } from '../apps/core/src/tools/index.ts'
import type { Tool } from '../apps/core/src/tools/tool.ts'
import { CoreClient } from '../apps/desktop/data/connection/client.ts'
import { CoreEvent } from '../model/events.ts'

type Asked = Omit<RequestInit, 'body'> & { json?: unknown; body?: RequestInit['body'] }

/** The routes of a core service that runs inside the test. */
export interface TestApp {
  core: Core
  /** Sends a request with the token; GET unless `method` says otherwise. */
  ask: (path: string, init?: Asked) => Promise<Response>
  /** The JSON of a successful answer. */
  read: (path: string, init?: Asked) => Promise<any> // oxlint-disable-line typescript/no-explicit-any -- tests say what they expect
  /** The same routes as the page asks them. */
  client: CoreClient
}

/** Lends the routes of a core service with folders of its own. */
export async function withRoutes(
  options: Partial<CoreOptions>,
  provide: (app: TestApp) => Promise<void>,
): Promise<void> {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const root = await mkdtemp(join(tmpdir(), 'orvenix-core-'))
  const projectsFolder = join(root, 'projects')
  await mkdir(projectsFolder)
  const token = 'a'.repeat(64)
  const home = join(root, 'home')
  const samples = join(root, 'samples')
  const wrong: unknown[] = []
  const core = await openCore({
    home,
    projectsFolder,
    samples,
    token,
    authMode: 'local',
    stop: () => {},
    ...options,
    tools: (options.tools ?? TOOLS).map((tool) => checkAnswers(tool, wrong)),
  })
  const app = createApp(core)
  checkEvents(core, wrong)
  const ask = async (path: string, { json, ...init }: Asked = {}) => {
    const body = json === undefined ? init.body : JSON.stringify(json)
    return app.request(path, { ...init, body, headers: { authorization: `Bearer ${token}` } })
  }
  try {
    await provide({
      core,
      ask,
      async read(path, init) {
        const answer = await ask(path, init)
        if (!answer.ok) throw new Error(`${answer.status} ${await answer.text()}`)
        return answer.json()
      },
      client: new CoreClient({ baseUrl: '', token, fetch: (path, init) => ask(path as string, init) }),
    })
    expect(wrong).toEqual([])
  } finally {
    await closeCore(core)
    advance(Date.now() - now()) // a test may have put the clock forward, for all that follow
    await rm(root, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** `app` has folders of its own and no port. It is made anew for each test. */
export const test = base.extend<{ options: Partial<CoreOptions>; app: TestApp }>({
  /** What the core service gets beside its folders. */
  options: {},
  app: ({ options }, provide) => withRoutes(options, provide),
})

/** The same with options. (Vitest's own `override` would reach the next test files of the worker too.) */
export const testWith = (options: Partial<CoreOptions>) => test.extend<{ options: Partial<CoreOptions> }>({ options })

/** The same tool; `wrong` collects what it answers in a form that nobody expects. */
const checkAnswers = (tool: Tool, wrong: unknown[]): Tool => ({
  ...tool,
  async run(args, at) {
    const answer = await tool.run(args, at)
    const { error } = tool.answer.safeParse(resultOf(answer).json)
    if (error) wrong.push(tool.name, answer, error)
    return answer
  },
})

/** The same for what the core service reports. */
function checkEvents({ events }: Core, wrong: unknown[]): void {
  const emit = events.emit.bind(events)
  events.emit = (event) => {
    const { error } = CoreEvent.safeParse({ ...event, ts: 0 })
    if (error) wrong.push(event, error)
    emit(event)
  }
}
