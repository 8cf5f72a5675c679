import { randomUUID } from 'node:crypto'
import { messageOf } from '@orvenix/common/message-of'
import { createTaskQueue } from '@orvenix/common/tasks'
import type { AgentInfo, ReasoningEffort } from '@orvenix/model/agents'
import type { ApprovalDecision, ApprovalResolvedBy, MessagePart } from '@orvenix/model/message-parts'
import { SchematicFocusAnswer } from '@orvenix/model/schematic-focus'
import type { Settings } from '@orvenix/model/settings'
import type { Attachment, MessageRecord, RunRecord } from '@orvenix/model/threads'
import type { WorkspaceContext } from '@orvenix/model/workspace-context'
import { now, orAborted, sleep } from '../base/clock.ts'
import type { NewEvent } from '../base/events.ts'
import type { Board } from '../projects/boards.ts'
import type { ReadableProject } from '../projects/project.ts'
import type { Projects } from '../projects/projects.ts'
import { Refusal } from '../base/refusal.ts'
import type { StoredRecord } from '../base/stored-record.ts'
import type { Conversation } from './chat-file.ts'
import { addBeforeQueue, newReply, type Threads } from './threads.ts'
import { callTool, type Toolbox, toolNamed } from '../tools/index.ts'
import { summaryOf, type Tool, type ToolResult } from '../tools/tool.ts'

const APPROVAL_MS = 30 * 60_000

/** Whoever answers in a chat. */
export interface Agent {
  readonly info: AgentInfo
  /** Finds out what has changed about it on this computer. */
  look?(): Promise<void>
  /** Answers one message. An error that it throws ends the run as failed, and its message is shown. */
  run(turn: Turn): Promise<void>
  /** Resolves once nothing is left of the answers that have ended or were stopped. */
  ended?(): Promise<void>
}

/** One message and everything that an agent can do about it. Each step is stored and reported as it happens. */
export interface Turn {
  run: RunRecord
  text: string
  /** What the user was looking at. */
  context?: WorkspaceContext
  /** Files of the project, or of this computer in a chat without one. */
  attachments: Attachment[]
  project?: ReadableProject
  projects: Pick<Projects, 'folder' | 'manifest'>
  /** Those that `call` knows. */
  tools: Tool[]
  finishIt: Pick<BoardFinisher, 'run' | 'handOver'>
  model: string | null
  effort?: ReasoningEffort
  /** Whether this is the first answer of the thread. */
  first: boolean
  /** Whether calls that change something wait for approval. */
  supervised: boolean
  signal: AbortSignal

  say: (text: string) => void
  think: (text: string) => void
  /**
   * Calls a tool of the core service. In a supervised thread one that changes something waits for approval, unless the user
   * has `allowed` this very call before.
   */
  call: (tool: string, args: Record<string, unknown>, allowed?: boolean) => Promise<ToolResult>
  /** The same for what the core service wants to know itself: the answer doesn't show it. */
  callUnseen: (tool: string, args: Record<string, unknown>) => Promise<ToolResult>
  /** Waits for the user's answer; without options it is free text. */
  ask: (question: string, options?: string[]) => Promise<string>

  /** Shows a call that the agent makes by itself; what it returns takes the outcome, or a newer one. */
  show: (tool: string, input: unknown) => (output: unknown, isError?: boolean) => void
  /** Waits until somebody allows or denies a call, and says whether it may be made. */
  approve: (tool: string, input: unknown, summary: string) => Promise<boolean>
  /** The same for a command. Who has allowed one isn't asked again in this chat, and reads that. */
  approveCommands: (tool: string, input: unknown, summary: string) => Promise<boolean>
  /** What the run has used so far. */
  usage: (used: { inputTokens?: number; outputTokens?: number; costUsd?: number }) => void
}

/** The board that a message is about. */
export interface BoardWork {
  turn: Turn
  board: Board<ReadableProject>
  /** Calls a tool for this board. */
  call: (tool: string, args?: Record<string, unknown>) => Promise<Record<string, unknown>>
}

/** Whoever works a board through all that is left to do. */
export interface BoardFinisher {
  /** Does it as the answer to a message. */
  run(work: BoardWork): Promise<void>
  /** Has an agent answer, and do all of it if that is what the message asks for. */
  handOver(turn: Turn, agent: (turn: Turn) => Promise<void>): Promise<void>
  /** An answer has ended, and what it `said` last. */
  runEnded(run: RunRecord, said?: string): void
}

type Part<Type extends MessagePart['type']> = Extract<MessagePart, { type: Type }>

const isApproved = ({ decision }: Part<'approval'>): boolean => decision === 'approve'

/** What runs work with. */
export interface RunServices extends Toolbox {
  settings: StoredRecord<Settings>
  threads: Threads
  finishIt: BoardFinisher
}

/** A run on its way: the turn that its agent sees, and the answers of the people it waits for. */
export class LiveTurn {
  readonly run: RunRecord
  readonly #services: RunServices
  readonly #conversation: Conversation
  /** As the chat was when the run began: a change holds from the next one on. */
  readonly #supervised: boolean
  readonly #abort = new AbortController()
  // What the open requests wait for.
  readonly #approvals = new Map<string, (decision: ApprovalDecision, by: ApprovalResolvedBy) => void>()
  readonly #questions = new Map<string, (answer: string) => void>()
  readonly #oneCommandAtATime = createTaskQueue()
  /** How many requests wait for the user, and since when one does. */
  readonly #waiting = { requests: 0, since: 0 }
  /** The calls of the core service's tools that have saved nothing so far. */
  readonly unsaved = new Set<string>()
  #reply?: MessageRecord

  constructor(services: RunServices, conversation: Conversation, run: RunRecord) {
    this.#services = services
    this.#conversation = conversation
    this.#supervised = conversation.thread.runtimeMode === 'supervised'
    this.run = run
  }

  get signal(): AbortSignal {
    return this.#abort.signal
  }

  abort(): void {
    this.#abort.abort()
  }

  /** The turn as its agent gets it. */
  turn(message: MessageRecord): Turn {
    const { thread, runs } = this.#conversation
    const { signal } = this
    const context = message.parts.find((part) => part.type === 'workspace_context')?.context
    const { projects, tools, finishIt, settings } = this.#services
    const preferred = settings.get().agents[thread.agentId]
    return {
      run: this.run,
      text: message.contentMd,
      context,
      attachments: message.parts.filter((part) => part.type === 'image').map(({ path, mime }) => ({ path, mime })),
      project: thread.projectId ? projects.get(thread.projectId) : undefined,
      projects,
      tools,
      finishIt,
      model: thread.model ?? preferred?.model ?? null,
      effort: preferred?.effort ?? undefined,
      first: runs.length === 1,
      supervised: this.#supervised,
      signal,
      say: (text) => this.#grow('text', text),
      think: (text) => this.#grow('thinking', text),
      call: (tool, args, allowed) => this.#call(tool, args, allowed),
      callUnseen: (tool, args) => this.#resultOf(tool, args, false),
      ask: (question, options) => this.#ask(question, options),
      show: (tool, input) => this.#show(tool, input),
      approve: async (tool, input, summary) => isApproved(await this.#approve(tool, input, summary)),
      approveCommands: (tool, input, summary) => this.#approveCommands(tool, input, summary),
      usage: (used) => this.#emit({ topic: 'agent.usage', ...used }),
    }
  }

  /** Settles an approval. A second answer comes too late. */
  decide(requestId: string, decision: ApprovalDecision, by: ApprovalResolvedBy): void {
    taken(this.#approvals, requestId)(decision, by)
    this.#reportChange({ topic: 'agent.approval_resolved', threadId: this.run.threadId, requestId, decision, by })
  }

  answer(requestId: string, answer: string): void {
    taken(this.#questions, requestId)(answer)
    this.#reportChange({ topic: 'agent.input_resolved', threadId: this.run.threadId, requestId, answer })
  }

  /** Shows why the run fails, in the answer and to whoever watches. */
  fail(reason: string): void {
    if (this.signal.aborted || reason === '') return
    this.#grow('text', `${this.#reply?.contentMd ? '\n\n' : ''}⚠ Error: ${reason}`)
    this.#emit({ topic: 'agent.error', message: reason })
  }

  /** The message that the run writes into. It exists from the first part on. */
  get reply(): MessageRecord | undefined {
    return this.#reply
  }

  #message(): MessageRecord {
    if (!this.#reply) {
      this.#reply = newReply(this.run)
      addBeforeQueue(this.#conversation.messages, this.#reply)
    }
    return this.#reply
  }

  #grow(type: 'text' | 'thinking', delta: string): void {
    if (this.signal.aborted || delta === '') return
    const message = this.#message()
    const last = message.parts.at(-1)
    if (last?.type === type) last.text += delta
    else message.parts.push({ type, text: delta })
    if (type === 'text') message.contentMd += delta
    this.#services.threads.saveSoon(message.threadId)
    this.#reportChange({ topic: 'agent.delta', messageId: message.id, part: type, delta })
  }

  #show(name: string, input: unknown, id = randomUUID()): (output: unknown, isError?: boolean) => void {
    const { id: messageId, parts } = this.#message()
    this.#add({ type: 'tool_use', id, name, input })
    this.#reportChange({ topic: 'agent.tool_use', messageId, id, name, input })
    return (output, isError) => {
      if (this.signal.aborted) return
      const before = parts.find((part) => part.type === 'tool_result' && part.id === id)
      if (before) Object.assign(before, { output, isError })
      else this.#add({ type: 'tool_result', id, output, isError })
      this.#reportChange({ topic: 'agent.tool_result', messageId, id, output, isError })
    }
  }

  async #call(name: string, args: Record<string, unknown>, allowed = false): Promise<ToolResult> {
    this.signal.throwIfAborted()
    const id = randomUUID()
    const end = this.#show(name, args, id)
    this.unsaved.add(id)
    const result = await this.#resultOf(name, args, allowed, () => this.unsaved.delete(id))
    this.signal.throwIfAborted()
    const content = result.text ? [{ type: 'text', text: result.text }] : []
    end({ content, structuredContent: result.json }, result.isError)
    // A part of the schematic that an agent wants to show: the page goes there by itself.
    const { data } = SchematicFocusAnswer.safeParse(result.json)
    if (data && 'focus' in data) this.#services.events.emit({ topic: 'project.schematic_focus', focus: data.focus })
    return result
  }

  async #resultOf(
    name: string,
    args: Record<string, unknown>,
    allowed: boolean,
    saves?: () => void,
  ): Promise<ToolResult> {
    const { thread } = this.#conversation
    try {
      const tool = toolNamed(this.#services, name)
      const asks = this.#supervised && !tool.readOnly && !allowed
      const answered = asks ? await this.#approve(name, args, summaryOf(tool, args)) : undefined
      if (answered?.decision === 'deny') {
        const isOver = answered.by === 'timeout'
        const text = isOver ? 'Nobody has said whether this call is allowed.' : 'The user did not allow this call.'
        return { text, isError: true }
      }
      const answer = await callTool(
        this.#services,
        { name, args, projectId: thread.projectId ?? undefined },
        this.signal,
        saves,
      )
      return 'result' in answer ? answer.result : { text: 'This was cancelled.', isError: true }
    } catch (error) {
      return { text: messageOf(error), isError: true }
    }
  }

  async #approve(tool: string, input: unknown, summary: string, forChat?: true): Promise<Part<'approval'>> {
    const requestId = randomUUID()
    const about = { requestId, tool, input, summary, ...(forChat && { forChat }) }
    const part: Part<'approval'> = { type: 'approval', ...about, decision: 'pending' }
    this.#add(part)
    const settled = new Promise<void>((resolve) => {
      this.#approvals.set(requestId, (decision, by) => resolve(void Object.assign(part, { decision, by })))
    })
    this.#reportChange({ topic: 'agent.approval_requested', threadId: this.run.threadId, ...about })
    const over = new AbortController()
    void sleep(APPROVAL_MS, over.signal).then(() => {
      if (this.#approvals.has(requestId)) this.decide(requestId, 'deny', 'timeout')
    })
    await this.#orAborted(settled).finally(() => over.abort())
    return part
  }

  #approveCommands(tool: string, input: unknown, summary: string): Promise<boolean> {
    return this.#oneCommandAtATime(async () => {
      this.signal.throwIfAborted()
      const mayRun = this.#conversation.mayRunCommands ?? isApproved(await this.#approve(tool, input, summary, true))
      if (mayRun) this.#conversation.mayRunCommands = true
      return mayRun
    })
  }

  async #ask(question: string, options?: string[]): Promise<string> {
    const requestId = randomUUID()
    const part: Part<'question'> = { type: 'question', requestId, question, options, answer: null }
    this.#add(part)
    const answered = new Promise<string>((resolve) => {
      this.#questions.set(requestId, (answer) => resolve((part.answer = answer)))
    })
    this.#reportChange({ topic: 'agent.input_requested', threadId: this.run.threadId, requestId, question, options })
    return this.#orAborted(answered)
  }

  async #orAborted<T>(answer: Promise<T>): Promise<T> {
    const { run } = this
    if (this.#waiting.requests++ === 0) this.#waiting.since = now()
    try {
      const value = await orAborted(this.signal, answer)
      this.#services.threads.saveSoon(this.run.threadId)
      return value
    } catch (error) {
      this.#approvals.clear()
      this.#questions.clear()
      throw error
    } finally {
      if (--this.#waiting.requests === 0) run.waitedMs = (run.waitedMs ?? 0) + now() - this.#waiting.since
    }
  }

  #add(part: MessagePart): void {
    this.signal.throwIfAborted()
    this.#message().parts.push(part)
    this.#services.threads.saveSoon(this.run.threadId)
  }

  /** Reports what has just been changed in the answer, before anybody can read it. */
  #reportChange(event: NewEvent<'runId'>): void {
    const message = this.#message()
    message.revision = (message.revision ?? 0) + 1
    this.#emit({ ...event, revision: message.revision } as NewEvent<'runId'>)
  }

  #emit(event: NewEvent<'runId'>): void {
    this.#services.events.emit({ ...event, runId: this.run.id } as NewEvent)
  }
}

function taken<T>(requests: Map<string, T>, id: string): T {
  const request = requests.get(id)
  if (!request) throw new Refusal(409, 'already_answered', 'This request no longer waits for an answer.')
  requests.delete(id)
  return request
}
