import {
  client,
  type McpServer,
  methods,
  type PromptResponse,
  RequestError,
  type StopReason,
} from '@agentclientprotocol/sdk'
import { record } from '@orvenix/common/record'
import type { ProjectManifest } from '@orvenix/model/projects'
import type { MessageRecord, RunRecord } from '@orvenix/model/threads'
import { sleep } from '../../base/clock.ts'
import type { ToolSessions } from '../tool-sessions.ts'
import type { Turn } from '../turn.ts'
import type { AgentProgram } from './agent-programs.ts'
import type { AgentProcess } from './process.ts'
import type { AgentServices } from './program-agent.ts'
import { ProtocolTurn, TOOL_SERVER } from './protocol-turn.ts'
import { askForm, OTHER_QUESTIONS } from './questions.ts'
import { instructionsFor } from './instructions.ts'
import { connect, greet, openSession, promptOf } from './session.ts'

const TOOLS_MS = 3000

/** How an answer can end without being whole. */
const CUT_SHORT: Partial<Record<StopReason, string>> = {
  refusal: 'declined to answer this.',
  max_tokens: 'has reached the length of one answer. Write "go on" to read the rest.',
  max_turn_requests: 'has reached the number of steps for one answer. Write "go on" to let it continue.',
}

interface Place extends AgentServices {
  program: AgentProgram
  /** The agent's working folder. */
  cwd: string
  /** What each session has cost so far. */
  costs: Map<string, number>
}

/** Has the agent answer one message, in the session of its earlier answers where there is one. */
export async function answer(turn: Turn, process: AgentProcess, at: Place): Promise<void> {
  const { settings, toolSessions, program, cwd } = at
  const manifest = turn.project && (await turn.projects.manifest(turn.project))
  const said = new ProtocolTurn(program, turn, { folder: cwd, isIdea: Boolean(manifest?.ideaDraft) }, settings.get())
  const app = client({ name: TOOL_SERVER })
    .onNotification(methods.client.session.update, ({ params }) => said.update(params.update))
    .onRequest(methods.client.session.requestPermission, ({ params }) => said.permit(params))
    .onRequest(methods.client.elicitation.create, ({ params }) => askForm(params, turn.ask))
  for (const [method, reply] of Object.entries(OTHER_QUESTIONS)) {
    app.onRequest(
      method,
      (params) => params,
      ({ params }) => reply(params, turn.ask),
    )
  }
  const tools = toolSessions.open(turn.project?.id, (name, args) => said.useTool(name, args))
  try {
    await converse(turn, connect(process, app), said, tools, { ...at, manifest })
  } catch (error) {
    throw error instanceof RequestError ? new Error(reasonOf(error)) : error
  } finally {
    tools.close()
  }
}

async function converse(
  turn: Turn,
  agent: ReturnType<typeof connect>,
  said: ProtocolTurn,
  tools: ReturnType<ToolSessions['open']>,
  { threads, toolSessions, program, cwd, costs, manifest }: Place & { manifest: ProjectManifest | undefined },
): Promise<void> {
  const { runs, messages } = threads.get(turn.run.threadId)
  const earlier = runs.findLast((run) => run.agentId === program.id && run.agentSessionId)
  const can = await greet(agent, program)
  const instructions = instructionsFor(manifest)
  const { sessionId, resumed } = await openSession(
    agent,
    can,
    program,
    {
      cwd,
      mcpServers: turn.project ? [toolServer(toolSessions.address, tools.key)] : [],
      earlierId: earlier?.agentSessionId,
      instructions,
    },
    { model: turn.model, thought_level: turn.effort, mode: program.modes?.[said.mode] },
  )
  // An agent that hasn't read the list yet would say that it has no such tools.
  if (turn.project) await Promise.race([tools.listed, sleep(TOOLS_MS)])
  turn.signal.throwIfAborted()
  turn.run.agentSessionId = sessionId // not before: whoever stops earlier has said nothing to the agent yet

  turn.signal.addEventListener('abort', () => {
    agent.notify(methods.agent.session.cancel, { sessionId }).catch(() => {}) // it has ended already
  })
  said.begin(resumed ? costs.get(sessionId) : 0)
  // An agent that has failed may have kept nothing of what was said to it.
  const heard = runs.findLast((run) => run.agentSessionId === sessionId && run.status !== 'failed' && run !== turn.run)
  const before = runs.at(-2)?.startedAt ?? ''
  const isNewProject = before !== '' && before < (manifest?.promotedAt ?? '')
  const prompt = await promptOf(turn, can, {
    instructions: resumed && !isNewProject ? '' : instructions,
    earlier: unheard(messages, turn.run, resumed ? heard : undefined),
    // Its session remembers that nothing could be built.
    news: isNewProject ? 'The idea is a project now: it can be built as planned.' : '',
  })
  const ending = await agent.request(methods.agent.session.prompt, { sessionId, prompt })
  if (said.cost !== undefined) costs.set(sessionId, said.cost)
  if (turn.signal.aborted) return
  reportUse(turn, ending)
  const reason = CUT_SHORT[ending.stopReason]
  if (reason) throw new Error(`${program.displayName} ${reason}`)
}

/** What stands before the last message, the one to answer; all of it, unless the agent has heard up to one of its runs. */
function unheard(messages: MessageRecord[], run: RunRecord, heard?: RunRecord): MessageRecord[] {
  const before = messages.filter(({ status, runId }) => !status && runId !== run.id).slice(0, -1)
  if (!heard) return before
  return before.filter(({ createdAt, runId }) => createdAt > heard.startedAt && runId !== heard.id)
}

const toolServer = (address: string, key: string): McpServer => ({
  type: 'http',
  name: TOOL_SERVER,
  url: `${address}/mcp`,
  headers: [{ name: 'Authorization', value: `Bearer ${key}` }],
})

/** What went wrong often stands beside an error that says next to nothing. */
function reasonOf({ message, data }: RequestError): string {
  const details = typeof data === 'string' ? data : (record(data)?.['details'] ?? record(data)?.['message'])
  const plain = message.replace(/^Internal error(: )?/, '')
  return [plain, typeof details === 'string' ? details.split('\n')[0] : ''].filter(Boolean).join('. ') || message
}

/** The counts have no settled place in the protocol yet. */
function reportUse(turn: Turn, ending: PromptResponse): void {
  const { totalTokens, outputTokens } = record(record(ending)?.['usage'] ?? ending._meta?.['usage']) ?? {}
  if (typeof totalTokens !== 'number' || typeof outputTokens !== 'number') return
  turn.usage({ inputTokens: totalTokens - outputTokens, outputTokens })
}
