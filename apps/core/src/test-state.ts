import { EventEmitter, once } from 'node:events'
import { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { setTimeout } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { MiddlewareHandler } from 'hono'
import * as z from 'zod'
import { advance } from './base/clock.ts'
import type { Core } from './core.ts'
import { type Env, jsonBody } from './base/request.ts'

const Rule = z.object({
  /** Verb and path, such as "POST /tools/cad_fit". */
  on: z.string(),
  /** Only for tool calls with these arguments among theirs. */
  args: z.record(z.string(), z.unknown()).optional(),
  /** After so many answers the real ones come again. */
  times: z.int().positive().default(Infinity),
  /** How long the answer takes. */
  delayMs: z.number().default(0),
  /** Answers only when other rules come in place of these. */
  held: z.boolean().default(false),
  /** Answers a tool call with a job that says these things on its way. */
  notes: z.array(z.string()).optional(),
  status: z.int().optional(),
  body: z.unknown().optional(),
})

const TestState = z.object({
  clock: z.object({ advanceMs: z.number().positive() }).optional(),
  /** They replace the earlier ones. */
  rules: z.array(Rule).optional(),
})
export type TestState = z.input<typeof TestState>

/** Adds PUT /test-state, by which tests bring about what is hard to bring about otherwise. */
export function testState({ jobs }: Pick<Core, 'jobs'>): MiddlewareHandler<Env> {
  let rules: z.infer<typeof Rule>[] = []
  const replaced = new EventEmitter()
  return async (c, next) => {
    const called = `${c.req.method} ${new URL(c.req.url).pathname}`
    if (called === 'PUT /test-state') {
      const state = await jsonBody(c, TestState)
      if (state.clock) advance(state.clock.advanceMs)
      rules = state.rules ?? rules
      if (state.rules) replaced.emit('rules')
      return c.body(null, 204)
    }
    const candidates = rules.filter(({ on, times }) => on === called && times > 0)
    if (candidates.length === 0) return next()

    const body = c.env?.incoming ? await text(c.env.incoming) : ''
    if (c.env) c.env.incoming = Readable.from([Buffer.from(body)]) as never // for the real route, should it come to that
    const call = (body === '' ? {} : JSON.parse(body)) as { args?: Record<string, unknown>; project?: string }
    const rule = candidates.find(({ args = {} }) =>
      Object.entries(args).every(([name, value]) => isDeepStrictEqual(call.args?.[name], value)),
    )
    if (!rule) return next()
    rule.times--
    if (rule.notes) {
      const { notes, delayMs } = rule
      const kind = called.replace('POST /tools/', '')
      const job = await jobs.start(kind, call.project ?? null, async ({ progress, signal }) => {
        for (const [index, note] of notes.entries()) {
          progress(index / notes.length, note)
          await setTimeout(delayMs / notes.length, undefined, { signal })
        }
        return rule.body ?? {}
      })
      return c.json({ jobId: job.id })
    }
    if (rule.held && rules.includes(rule)) await once(replaced, 'rules')
    await setTimeout(rule.delayMs)
    if (rule.status === undefined && rule.body === undefined) return next()
    return c.json(rule.body ?? {}, (rule.status ?? 200) as 200)
  }
}
