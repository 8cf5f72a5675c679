import { relative, resolve } from 'node:path'
import type {
  ContentChunk,
  PlanEntry,
  RequestPermissionRequest,
  RequestPermissionResponse,
  SessionUpdate,
  ToolCallUpdate,
} from '@agentclientprotocol/sdk'
import { record } from '@orvenix/common/record'
import { type AgentPermissionMode, AgentSettings, type Settings } from '@orvenix/model/settings'
import { summaryOf, type ToolResult } from '../../tools/tool.ts'
import type { Turn } from '../turn.ts'
import type { AgentProgram } from './agent-programs.ts'
import { asksFor, choose, onlyLooks, requestOf } from './permissions.ts'

/** The name under which agents know this core service's tools. */
export const TOOL_SERVER = 'orvenix'

const MARKS: Record<PlanEntry['status'], string> = { pending: '○', in_progress: '◐', completed: '●' }

/** Where an agent works. */
export interface AgentPlace {
  folder: string
  /** The folder is that of an idea draft, which has no board yet. */
  isIdea: boolean
}

interface Call extends ToolCallUpdate {
  /** Set once the call is shown. */
  end?: (output: unknown, isError?: boolean) => void
  /** What a command has written so far. */
  terminal?: string
}

/** What an agent's program says while it answers one message, turned into the steps of the turn. */
export class ProtocolTurn {
  readonly #program: AgentProgram
  readonly #turn: Turn
  readonly #folder: string
  readonly #isIdea: boolean
  readonly #settings: AgentSettings
  readonly #calls = new Map<string, Call>()
  /** The calls of this core service's tools that the user has allowed and that have not come yet. */
  readonly #allowed = new Set<string>()
  /** What is growing at the end of the answer. */
  #open?: { grow: Turn['say']; messageId?: string | null }
  /** Writes the plan anew: it stays where it stood first. */
  #showPlan?: (output: unknown) => void
  /** A session that goes on may repeat what was said in it. */
  #live = false
  /** What the session had cost before; unknown after a restart. */
  #paid?: number
  /** What it has cost by now. */
  cost?: number

  constructor(program: AgentProgram, turn: Turn, { folder, isIdea }: AgentPlace, { agents }: Settings) {
    this.#program = program
    this.#turn = turn
    this.#folder = folder
    this.#isIdea = isIdea
    this.#settings = AgentSettings.parse(agents[program.id] ?? {})
  }

  /** How much the agent may do without asking. */
  get mode(): 'supervised' | AgentPermissionMode {
    return this.#turn.supervised ? 'supervised' : this.#settings.permissionMode
  }

  /** The message is sent: what comes from now on answers it. */
  begin(paid: number | undefined): void {
    this.#paid = paid
    this.#live = true
  }

  update(update: SessionUpdate): void {
    if (!this.#live || this.#turn.signal.aborted) return
    switch (update.sessionUpdate) {
      case 'agent_message_chunk':
        return this.#grow(this.#turn.say, update)
      case 'agent_thought_chunk':
        return this.#grow(this.#turn.think, update)
      case 'tool_call':
      case 'tool_call_update':
        return this.#show(this.#merge(update))
      case 'plan': {
        const steps = update.entries.map((step) => `${MARKS[step.status]} ${step.content}`)
        this.#showPlan ??= this.#turn.show('plan', undefined)
        return this.#showPlan(textOutput(steps.join('\n')))
      }
      case 'usage_update':
        if (update.cost?.currency !== 'USD') return
        this.cost = update.cost.amount
        return this.#paid === undefined ? undefined : this.#turn.usage({ costUsd: this.cost - this.#paid })
      default:
    }
  }

  /** Whether a call may be made. An agent that is stopped meanwhile hears that, too. */
  async permit({ toolCall, options }: RequestPermissionRequest): Promise<RequestPermissionResponse> {
    const call = this.#merge(toolCall)
    const allowed = await this.#mayRun(call).catch(() => undefined)
    const optionId = allowed === undefined ? undefined : choose(options, allowed)
    return { outcome: optionId === undefined ? { outcome: 'cancelled' } : { outcome: 'selected', optionId } }
  }

  /** A call of one of this core service's tools, which comes from the agent by itself. */
  useTool(name: string, args: Record<string, unknown>): Promise<ToolResult> {
    this.#open = undefined
    return this.#turn.call(name, args, this.#allowed.delete(JSON.stringify([name, args])))
  }

  /** Two messages in a row are two paragraphs. */
  #grow(grow: Turn['say'], { content, messageId }: ContentChunk): void {
    if (content.type !== 'text') return
    const isNext = this.#open?.grow === grow && this.#open.messageId !== messageId
    this.#open = { grow, messageId }
    grow(isNext ? `\n\n${content.text}` : content.text)
  }

  async #mayRun(call: Call): Promise<boolean> {
    const { mode } = this
    if (mode === 'bypass') return true
    const { server, tool: name, input = {} } = this.#program.mcpCall(call) ?? {}
    if (server === TOOL_SERVER && name) {
      const tool = this.#turn.tools.find((candidate) => candidate.name === name)
      if (mode !== 'supervised' || !tool || tool.readOnly) return true
      // Asked here, since agents wait for an answer as long as it takes, but not for the end of a call.
      const allowed = await this.#turn.approve(name, input, summaryOf(tool, input))
      if (allowed) this.#allowed.add(JSON.stringify([name, input]))
      return allowed
    }
    if (onlyLooks(call, this.#folder)) return true
    const shown = this.#nameOf(call)
    const request = [shown, call.rawInput, requestOf(call, shown)] as const
    if (mode === 'supervised') return this.#turn.approve(...request)
    if (this.#settings.extraAllowedTools.includes(shown)) return true
    // An idea is planned in words. What is built belongs into the project that the user makes of it.
    const asks = this.#isIdea ? 'each time' : asksFor(call, this.#folder)
    if (asks === 'never') return true
    const once = asks === 'once a chat' && !this.#program.confinesCommands
    return once ? this.#turn.approveCommands(...request) : this.#turn.approve(...request)
  }

  #show(call: Call): void {
    const showsItself = this.#program.mcpCall(call)?.server === TOOL_SERVER || /^ask_?user/i.test(this.#nameOf(call))
    if (showsItself) return
    const ended = call.status === 'completed' || call.status === 'failed'
    // Some agents name a call first and say a moment later what it is about.
    const isKnown = call.kind && Object.keys(record(call.rawInput) ?? {}).length > 0
    if (!call.end && (ended || isKnown)) {
      this.#open = undefined
      call.end = this.#turn.show(this.#nameOf(call), call.rawInput)
    }
    if (!ended) return
    call.end?.(textOutput(outputOf(call, this.#folder)), call.status === 'failed')
    this.#calls.delete(call.toolCallId)
  }

  /** Later news about a call add to what is known of it. */
  #merge(news: ToolCallUpdate): Call {
    const call: Call = this.#calls.get(news.toolCallId) ?? { toolCallId: news.toolCallId }
    this.#calls.set(news.toolCallId, call)
    const written = record(news._meta?.['terminal_output_delta'])?.['data']
    if (typeof written === 'string') call.terminal = (call.terminal ?? '') + written
    return Object.assign(call, Object.fromEntries(Object.entries(news).filter(([, value]) => value != null)))
  }

  #nameOf(call: Call): string {
    const { server, tool } = this.#program.mcpCall(call) ?? {}
    if (server) return `mcp__${server}__${tool}`
    return call.name ?? (call.kind === 'execute' ? 'shell' : (call.title ?? 'tool'))
  }
}

const textOutput = (text: string) => ({ content: text ? [{ type: 'text', text }] : [] })

function outputOf({ rawOutput, content, terminal }: Call, folder: string): string {
  if (terminal !== undefined) return terminal
  if (typeof rawOutput === 'string') return rawOutput
  if (!content?.length) return rawOutput === undefined ? '' : JSON.stringify(rawOutput, null, 2)
  const said = content.flatMap((part) => {
    if (part.type === 'diff') return `Changed ${relative(folder, resolve(folder, part.path))}.`
    return part.type === 'content' && part.content.type === 'text' ? part.content.text : []
  })
  return said.join('\n')
}
