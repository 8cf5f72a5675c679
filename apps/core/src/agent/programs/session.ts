/*
 * Sets up one conversation with an agent's program over the Agent Client Protocol. The streams of
 * its process become a connection, the greeting over it yields the program's capabilities, and
 * these decide how a session is opened and how a message is put together. So the greeting comes
 * first, and its result goes to both later steps. Both look at the same `systemPrompt` capability:
 * the instructions go either into the start of the session or into the message itself.
 */
import { readFile } from 'node:fs/promises'
import { basename, resolve } from 'node:path'
import { Readable, Writable } from 'node:stream'
import { pathToFileURL } from 'node:url'
import {
  type AgentCapabilities,
  type ClientApp,
  type ClientContext,
  type ContentBlock,
  type McpServer,
  methods,
  ndJsonStream,
  type NewSessionRequest,
  PROTOCOL_VERSION,
  RequestError,
  type SessionConfigOption,
} from '@agentclientprotocol/sdk'
import { record } from '@orvenix/common/record'
import type { MessageRecord } from '@orvenix/model/threads'
import { sleep } from '../../base/clock.ts'
import { VERSION } from '../../base/version.ts'
import type { Turn } from '../turn.ts'
import type { AgentProgram } from './agent-programs.ts'
import { contextLines } from './context-lines.ts'
import { earlierWords } from './earlier-words.ts'
import type { AgentProcess } from './process.ts'

const SESSION = methods.agent.session

/** The way to talk to the program. `app` answers what it asks. */
export function connect({ input, output }: AgentProcess, app: ClientApp): ClientContext {
  // The names are seen from the program: `input` is written to here, and `output` is read.
  const stream = ndJsonStream(Writable.toWeb(input), Readable.toWeb(output) as ReadableStream<Uint8Array>)
  return app.connect(stream).agent
}

/** Even on a busy computer a program has loaded by then. One that asks something in its terminal would never answer. */
const GREETING_MS = 2 * 60_000

/** Introduces this application. */
export async function greet(agent: ClientContext, { displayName, login }: AgentProgram): Promise<AgentCapabilities> {
  const answered = agent.request(methods.agent.initialize, {
    protocolVersion: PROTOCOL_VERSION,
    clientInfo: { name: 'orvenix', title: 'Tallvine', version: VERSION },
    clientCapabilities: { elicitation: { form: {} } },
  })
  // When the answer comes in time, this still rejects later. The race below has already taken hold
  // of it, so that rejection goes unnoticed.
  const late = sleep(GREETING_MS).then(() => {
    throw new Error(`${displayName} doesn’t answer. Start it in a terminal: it may ask something there.`)
  })
  const { agentCapabilities } = await Promise.race([answered, late])
  if (login) await agent.request(methods.agent.authenticate, { methodId: login })
  return agentCapabilities ?? {}
}

interface Opened {
  sessionId: string
  /** Whether the agent remembers what it has said before. */
  resumed: boolean
}

/** Goes on with the session where there is one still, and brings it to what the user has chosen. */
export async function openSession(
  agent: ClientContext,
  { sessionCapabilities, loadSession }: AgentCapabilities,
  program: AgentProgram,
  at: { cwd: string; mcpServers: McpServer[]; earlierId?: string | null; instructions: string },
  choices: Record<'model' | 'thought_level' | 'mode', string | null | undefined>,
): Promise<Opened> {
  // `place` keeps `cwd` and `mcpServers`. The other two are taken out, so they don't slip into the
  // request as fields of their own.
  const { earlierId, instructions, ...place } = at
  const start: NewSessionRequest = {
    ...place,
    _meta: program.sessionMeta,
    ...(sessionCapabilities?.systemPrompt && {
      systemPrompt: { mode: 'append' as const, content: [{ type: 'text' as const, text: instructions }] },
    }),
  }
  let sessionId = earlierId ?? ''
  let known: unknown
  // Resuming is preferred where a program can do both. If either fails, `known` stays undefined
  // and a new session begins below.
  if (earlierId && (sessionCapabilities?.resume || loadSession)) {
    const again = { ...start, sessionId: earlierId }
    const goOn = sessionCapabilities?.resume ? agent.request(SESSION.resume, again) : agent.request(SESSION.load, again)
    known = await goOn.catch(() => undefined) // it was deleted, or the project has moved
  }
  const resumed = known !== undefined
  if (!resumed) {
    const begun = await agent.request(SESSION.new, start)
    sessionId = begun.sessionId
    known = begun
  }

  let options = record(known)?.['configOptions'] as SessionConfigOption[] | null | undefined
  // The entries come in the order in which the caller wrote them. `model` has to stand before
  // `thought_level`, since the efforts are looked up in the options that the changed model has
  // brought.
  for (const [category, value] of Object.entries(choices)) {
    const option = options?.find((candidate) => candidate.category === category)
    if (!option || !value || option.currentValue === value) continue
    const changed = await agent
      .request(SESSION.setConfigOption, { sessionId, configId: option.id, value })
      .catch((error: unknown) => {
        // Only a refusal by the program is put into these words. Another error, such as a lost
        // connection, goes on unchanged.
        throw error instanceof RequestError ? new Error(`The ${option.name} "${value}" is not available.`) : error
      })
    options = changed.configOptions // the efforts depend on the model
  }
  return { sessionId, resumed }
}

/** The user's message with everything that belongs to it. */
export async function promptOf(
  { context, project, attachments, text, tools }: Turn,
  { promptCapabilities, sessionCapabilities }: AgentCapabilities,
  { instructions, earlier, news }: { instructions: string; earlier: MessageRecord[]; news: string },
): Promise<ContentBlock[]> {
  const texts = [
    sessionCapabilities?.systemPrompt ? '' : instructions,
    earlierWords(earlier, tools),
    context ? contextLines(context) : '',
    news,
    text,
  ]
  const files = attachments.map(async ({ path, mime }): Promise<ContentBlock> => {
    // An absolute path stays as it is; a relative one counts from the project's folder.
    const file = resolve(project?.folder ?? '', path)
    // A picture is sent whole only to a program that takes pictures. Anything else goes as a link,
    // which the program has to open itself.
    if (!promptCapabilities?.image || !mime.startsWith('image/')) {
      return { type: 'resource_link', uri: pathToFileURL(file).href, name: basename(path), mimeType: mime }
    }
    return { type: 'image', mimeType: mime, data: (await readFile(file)).toString('base64') }
  })
  const blocks = texts.filter((words) => words !== '').map((words): ContentBlock => ({ type: 'text', text: words }))
  // The files follow the words in the order of the attachments, whichever is read first. One
  // picture that can't be read makes the whole message fail.
  return [...blocks, ...(await Promise.all(files))]
}
