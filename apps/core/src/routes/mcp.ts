/*
 * Serves the tools to agent programs as JSON-RPC over one POST address. A request must come
 * without an origin, its bearer key must find a session, and then its method picks the answer. A
 * tool call goes through resultOf, which tidies and checks the arguments, runs the tool through
 * the session and turns errors into text. If that takes longer than PATIENCE_MS, withSigns takes
 * over the same promise and streams signs until it is settled.
 */
import { messageOf } from '@orvenix/common/message-of'
import { record } from '@orvenix/common/record'
import { type Context, Hono } from 'hono'
import { streamSSE } from 'hono/streaming'
import * as z from 'zod'
import { sleep } from '../base/clock.ts'
import { logError } from '../base/log-error.ts'
import type { Core } from '../core.ts'
import { Refusal } from '../base/refusal.ts'
import { type Env, jsonBody } from '../base/request.ts'
import { contentFor, offeredTools, schemaOf, withBoardFiles } from '../tools/for-agents.ts'
import { toolNamed } from '../tools/index.ts'
import { prepareSearch } from '../tools/schematic/change-design.ts'
import { unknownArgs, withoutBlanks } from '../tools/strict-args.ts'
import { VERSION } from '../base/version.ts'

/** The newest first. A client that wants another one is offered the newest. */
const PROTOCOLS = ['2025-11-25', '2025-06-18', '2025-03-26']
/**
 * Both codes are those that JSON-RPC sets for these cases.
 */
const NO_SUCH_METHOD = -32601
const WRONG_PARAMS = -32602
/** Agents give up on a call that says nothing for a minute. */
const PATIENCE_MS = 5000
/**
 * Counted from the start of the stream: a call of 40 seconds that came with a token gets signs at
 * about 5 + 15 = 20 and at 35 seconds.
 */
const SIGN_MS = 15_000

type ToolSession = NonNullable<ReturnType<Core['toolSessions']['find']>>

const Message = z.object({
  /** Without an id it is a notice, which gets no answer. */
  id: z.union([z.string(), z.number()]).optional(),
  method: z.string().default(''),
  params: z.record(z.string(), z.unknown()).default({}),
})
/**
 * The progressToken is the caller's own mark. It goes back with each sign, so that the caller
 * knows which call is meant.
 */
const Call = z.object({
  name: z.string(),
  arguments: z.record(z.string(), z.unknown()).default({}),
  _meta: z.object({ progressToken: z.union([z.string(), z.number()]).optional() }).default({}),
})

/**
 * The tools as agent programs know them: the Model Context Protocol over HTTP. Their key says which run it is, and with it
 * the project and whose approval counts.
 */
export const mcpRoutes = ({
  projects,
  tools,
  toolSessions,
  jobs,
  kicad,
}: Pick<Core, 'projects' | 'tools' | 'toolSessions' | 'jobs' | 'kicad'>) => {
  // A run needn't belong to a project. Its tools then work without one, and no board files are
  // looked up.
  const projectOf = ({ projectId }: ToolSession) => (projectId === undefined ? undefined : projects.get(projectId))
  /** How far the call has come, if it says so. */
  const noteOf = ({ projectId }: ToolSession, name: string) =>
    jobs.list(projectId).find(({ kind, status }) => kind === name && status === 'running')?.note ?? undefined
  /** Says what the agent reads, also of a call that can't be made. */
  async function resultOf(session: ToolSession, { name, arguments: given }: z.infer<typeof Call>) {
    // What is thrown in here becomes a result with isError. The race in tools/call and the loop in
    // withSigns count on that: neither handles a rejection.
    try {
      const tool = toolNamed({ tools }, name)
      const project = projectOf(session)
      // An empty board means the same as none, so it is put back only if it names something.
      const { board, ...rest } = record(withoutBlanks(schemaOf(tool), given)) ?? {}
      const meant = board === undefined || board === '' ? rest : { ...rest, board }
      const args = project ? await withBoardFiles(meant, project, (await projects.manifest(project)).name) : meant
      // The check leaves board out, so a tool whose schema lacks it isn't refused for it. The tool
      // itself still gets args as a whole.
      const { board: _, ...own } = args
      const refusal = unknownArgs(schemaOf(tool), own)
      if (refusal) throw new Error(refusal)
      const result = await session.useTool(name, args)
      return { content: await contentFor(tool, result, own, project), isError: result.isError }
    } catch (error) {
      return { content: [{ type: 'text', text: messageOf(error) }], isError: true }
    }
  }
  return new Hono<Env>()
    .use('/mcp', async (c, next) => {
      // Browsers send an origin with a page's POST. Any value is turned away, also localhost, and
      // before the key is looked at.
      if (c.req.header('origin')) throw new Refusal(403, 'forbidden', 'Agents are no pages of the web.')
      await next()
    })
    .post('/mcp', async (c) => {
      const key = /^Bearer (.+)$/i.exec(c.req.header('authorization') ?? '')?.[1] ?? ''
      // Looked up anew for each request, so the end of a run shuts its agent out with the next
      // one.
      const session = toolSessions.find(key)
      if (!session) throw new Refusal(401, 'unauthorized', 'The key is wrong, or its run has ended.')
      const { id, method, params } = await jsonBody(c, Message)
      if (id === undefined) return c.body(null, 202)
      const answer = (result: object) => c.json({ jsonrpc: '2.0', id, result })
      const refuse = (code: number, message: string) => c.json({ jsonrpc: '2.0', id, error: { code, message } })
      switch (method) {
        case 'initialize':
          // A client that asks for 2025-03-26 gets it; one that asks for a version not in the list
          // gets 2025-11-25.
          return answer({
            protocolVersion: PROTOCOLS.find((version) => version === params['protocolVersion']) ?? PROTOCOLS[0],
            capabilities: { tools: {} },
            serverInfo: { name: 'orvenix', title: 'Tallvine', version: VERSION },
          })
        case 'ping':
          return answer({})
        case 'tools/list':
          session.hasListed()
          // Not awaited: the list goes out without waiting for the search, and a failure is only
          // logged.
          prepareSearch(kicad).catch(logError)
          return answer({ tools: await offeredTools(tools, projectOf(session)) })
        case 'tools/call': {
          // Params of the wrong shape are an error of the protocol. A tool that fails is not: it
          // answers with a result.
          const { data: call, error } = Call.safeParse(params)
          if (!call) return refuse(WRONG_PARAMS, z.prettifyError(error))
          // Started once. The race only decides how the answer is sent: if sleep wins, quick is
          // empty and the call runs on.
          const result = resultOf(session, call)
          const quick = await Promise.race([result, sleep(PATIENCE_MS)])
          if (quick) return answer(quick)
          return withSigns(c, result, id, call._meta.progressToken, () => noteOf(session, call.name))
        }
        default:
          return refuse(NO_SUCH_METHOD, `There is no method "${method}".`)
      }
    })
    .all('/mcp', (c) => c.body(null, 405))
}

/** Answers late, and until then says from time to time that the call goes on. */
const withSigns = (
  c: Context<Env>,
  result: Promise<object>,
  id: string | number,
  progressToken: string | number | undefined,
  note: () => string | undefined,
) =>
  streamSSE(c, async (stream) => {
    const send = (message: object) => stream.writeSSE({ data: JSON.stringify({ jsonrpc: '2.0', ...message }) })
    // The count grows with each turn, as the protocol asks of progress. When the reader is gone
    // the loop ends, but nothing here stops the tool.
    for (let progress = 1; !stream.aborted; progress++) {
      const done = await Promise.race([result, sleep(SIGN_MS)])
      if (done) return send({ id, result: done })
      // Without a token there is nothing to refer to, so the stream stays silent until the result.
      if (progressToken !== undefined) {
        await send({ method: 'notifications/progress', params: { progressToken, progress, message: note() } })
      }
    }
  })
