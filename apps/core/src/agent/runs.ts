import { randomUUID } from 'node:crypto'
import { basename, isAbsolute } from 'node:path'
import { open } from 'node:fs/promises'
import { messageOf } from '@orvenix/common/message-of'
import { createTaskQueue } from '@orvenix/common/tasks'
import type { AgentId } from '@orvenix/model/agents'
import type { Attachment, MessageRecord, RunRecord, SendMessageInput } from '@orvenix/model/threads'
import { type Agent, LiveTurn, type RunServices } from './turn.ts'
import { timestamp } from '../base/clock.ts'
import { logError } from '../base/log-error.ts'
import { Refusal } from '../base/refusal.ts'
import { addBeforeQueue, settle } from './threads.ts'

/** Who answers when: one run for each chat at a time, and the messages that wait behind it. */
export class Runs {
  readonly #services: RunServices & { agents: Agent[] }
  readonly #live = new Map<string, LiveTurn>()
  readonly #oneAtATime = createTaskQueue()
  readonly #noted = new Set<Promise<void>>()
  #closed = false

  constructor(services: RunServices & { agents: Agent[] }) {
    this.#services = services
  }

  list(): { runId: string; threadId: string; agentId: string; startedAt: string }[] {
    return [...this.#live.values()].map(({ run }) => ({
      runId: run.id,
      threadId: run.threadId,
      agentId: run.agentId,
      startedAt: run.startedAt,
    }))
  }

  /** The live run of a chat. */
  get(threadId: string): LiveTurn {
    const live = this.#live.get(threadId)
    if (!live) throw new Refusal(409, 'already_answered', 'This request no longer waits for an answer.')
    return live
  }

  /** Stores a message and lets the agent answer it, or keeps it until the run before it has ended. */
  async send(threadId: string, input: SendMessageInput, accepted?: () => void): Promise<MessageRecord> {
    const { threads, projects, agents } = this.#services
    const { thread, messages } = threads.get(threadId)
    const project = thread.projectId ? projects.get(thread.projectId) : undefined
    const agentId = input.agentId ?? thread.agentId
    const agent = agents.find(({ info }) => info.id === agentId)
    if (!agent?.info.installed) {
      throw new Refusal(409, 'agent_not_installed', `The agent ${agent?.info.displayName ?? agentId} is not installed.`)
    }
    if (thread.runtimeMode === 'supervised' && !agent.info.supportsSupervised) {
      throw new Refusal(409, 'approval_not_supported', 'agent cannot run supervised')
    }
    const attachments = await Promise.all(
      input.attachments.map(async (file) => (project && isAbsolute(file.path) ? this.#copy(project.id, file) : file)),
    )
    // Two messages sent at the same moment would else both find nobody answering.
    return this.#oneAtATime(async () => {
      if (this.#live.has(threadId) && !input.queue) {
        throw new Refusal(409, 'run_active', 'an agent run is already active')
      }
      Object.assign(thread, { agentId, model: input.model ?? thread.model })
      const waits = this.#live.has(threadId) || messages.some(({ status }) => status === 'queued')
      // It is stored with its run: after a crash the chat tells that nobody has answered.
      const run = waits ? undefined : newRun(threadId, agentId)
      const message = await threads.add(
        {
          threadId,
          role: 'user',
          contentMd: input.content,
          parts: [
            ...(input.workspaceContext
              ? [{ type: 'workspace_context' as const, context: input.workspaceContext }]
              : []),
            { type: 'text', text: input.content },
            ...attachments.map((file) => ({ type: 'image' as const, ...file })),
          ],
          runId: null,
          ...(waits && { status: 'queued' as const }),
        },
        run,
      )
      accepted?.()
      if (run) this.#start(message, run)
      else await this.#next(threadId)
      if (project) this.#note(projects.noteAgent(project, agentId))
      return message
    })
  }

  /** Nobody waits for what is only noted: a tool may be saving in the project for a while. */
  #note(noting: Promise<void>): void {
    const noted = noting.catch(logError).finally(() => this.#noted.delete(noted))
    this.#noted.add(noted)
  }

  /** Takes back a message that still waits. */
  async withdraw(threadId: string, messageId: string): Promise<void> {
    const { messages } = this.#services.threads.get(threadId)
    const place = messages.findIndex(({ id }) => id === messageId)
    if (messages[place]?.status !== 'queued') {
      throw new Refusal(409, 'already_started', 'This message has already been sent to the agent.')
    }
    messages.splice(place, 1)
    await this.#services.threads.update(threadId, {})
  }

  /** Starts the oldest waiting message, unless a run is live. */
  async #next(threadId: string): Promise<void> {
    const conversation = this.#services.threads.find(threadId)
    if (!conversation) return // it has been deleted since
    const { thread, messages, runs } = conversation
    const place = messages.findIndex(({ status }) => status === 'queued')
    const message = messages[place]
    if (!message || this.#live.has(threadId) || this.#closed) return
    // It stands where it is sent: behind the answer that it has waited for.
    messages.splice(place, 1)
    delete message.status
    addBeforeQueue(messages, message)
    message.createdAt = timestamp()
    const run = newRun(threadId, thread.agentId)
    runs.push(run)
    this.#start(message, run)
    await this.#services.threads.update(threadId, {})
  }

  #start(message: MessageRecord, run: RunRecord): void {
    const { events, threads, agents } = this.#services
    const { threadId, agentId } = run
    const live = new LiveTurn(this.#services, threads.get(threadId), run)
    this.#live.set(threadId, live)
    events.emit({ topic: 'agent.started', runId: run.id, threadId, agentId })

    const agent = agents.find(({ info }) => info.id === agentId)
    const answered = (async () => {
      await agent?.run(live.turn(message))
      // Else the message would look as if nobody had read it.
      if (!live.reply) throw new Error(`${agent?.info.displayName ?? agentId} has ended without an answer.`)
    })()
    void answered
      .then(
        () => this.#end(live, 'completed'),
        (error: unknown) => {
          live.fail(messageOf(error))
          return this.#end(live, 'failed')
        },
      )
      .catch(logError)
  }

  /** Stops the live run at once, also when its agent takes its time. */
  async abort(threadId: string): Promise<void> {
    const live = this.#live.get(threadId)
    if (live) await this.#end(live, 'aborted')
  }

  /** Goes on with the messages that still waited when the core service ended. */
  async resume(): Promise<void> {
    const { threads } = this.#services
    await threads.load()
    await Promise.all(threads.list().map(({ id }) => this.#next(id)))
  }

  /** Stops all runs. What waits behind them is kept for the next start. */
  async stop(): Promise<void> {
    this.#closed = true
    await Promise.all([...this.#live.keys()].map((threadId) => this.abort(threadId)))
    await Promise.all(this.#noted)
  }

  /** Ends a chat's work for good: what waits behind the live run is dropped. */
  async close(threadId: string): Promise<void> {
    const conversation = this.#services.threads.get(threadId)
    conversation.messages = conversation.messages.filter(({ status }) => !status)
    await this.abort(threadId)
  }

  /** Everybody may look at the finished answer before they hear that the run has ended. */
  async #end(live: LiveTurn, status: 'completed' | 'aborted' | 'failed'): Promise<void> {
    const { run, reply } = live
    const { threads, events, finishIt } = this.#services
    if (this.#live.get(run.threadId) !== live) return // it was stopped before
    live.abort() // an agent can go while a call of its is under way, or waits for the user
    if (reply) settle(reply, live.unsaved)
    Object.assign(run, { status, endedAt: timestamp() })
    this.#live.delete(run.threadId)
    finishIt.runEnded(run, reply?.contentMd)
    await threads.update(run.threadId, {}).catch(logError) // a full disk must not hold up the queue
    const about = { sessionId: run.agentSessionId ?? undefined, exitCode: run.exitCode ?? undefined }
    events.emit({ topic: 'agent.done', runId: run.id, threadId: run.threadId, status, ...about })
    await this.#next(run.threadId)
  }

  /** Files from elsewhere on this computer are copied into the project, where every reader of the message finds them. */
  async #copy(projectId: string, { path, mime }: Attachment): Promise<Attachment> {
    const project = this.#services.projects.get(projectId)
    const name = basename(path)
    const file = await open(path).catch(() => {
      throw new Refusal(400, 'attachment_missing', `The attached file "${name}" can't be read.`)
    })
    return { path: await project.store('attachments', name, file.createReadStream()), mime }
  }
}

const newRun = (threadId: string, agentId: AgentId): RunRecord => ({
  id: randomUUID(),
  threadId,
  agentId,
  agentSessionId: null,
  status: 'running',
  startedAt: timestamp(),
  endedAt: null,
  exitCode: null,
})
