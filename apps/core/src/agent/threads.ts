import { randomUUID } from 'node:crypto'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { RuntimeMode } from '@orvenix/model/agents'
import type {
  CreateThreadInput,
  MessageRecord,
  RunRecord,
  ThreadRecord,
  UpdateThreadInput,
} from '@orvenix/model/threads'
import { newestFirst, timestamp } from '../base/clock.ts'
import type { EventHub } from '../base/events.ts'
import { logError } from '../base/log-error.ts'
import { isPartFile, removeLeftover } from '../projects/part-file.ts'
import { Refusal } from '../base/refusal.ts'
import { ChatFile, type Conversation } from './chat-file.ts'

const NEW_TITLE = 'New chat'
const TITLE_LENGTH = 60
const SAVE_SOON_MS = 500
const HITS_PER_PAGE = 20

interface Saving {
  file: ChatFile
  running: Promise<void>
  next?: Promise<void>
  soon?: NodeJS.Timeout | undefined
}

/** All chats. They are in memory once loaded; every change is announced and written to the chat's own file. */
export class Threads {
  readonly #folder: string
  readonly #events: EventHub
  readonly #conversations = new Map<string, Conversation>()
  readonly #saves = new Map<string, Saving>()
  #loaded?: Promise<void>

  constructor(home: string, events: EventHub) {
    this.#folder = join(home, 'threads')
    this.#events = events
  }

  /** Has to have ended before anything else is asked. */
  load(): Promise<void> {
    return (this.#loaded ??= this.#read())
  }

  /** The one changed last first. */
  list({ query = '', projectId }: { query?: string; projectId?: string } = {}): ThreadRecord[] {
    const words = query.trim().toLowerCase()
    return [...this.#conversations.values()]
      .map(({ thread }) => thread)
      .filter((thread) => thread.title.toLowerCase().includes(words) && (!projectId || thread.projectId === projectId))
      .toSorted(newestFirst)
  }

  find(id: string): Conversation | undefined {
    return this.#conversations.get(id)
  }

  get(id: string): Conversation {
    const conversation = this.find(id)
    if (!conversation) throw new Refusal(404, 'thread_not_found', 'There is no such chat.')
    return conversation
  }

  async create(input: CreateThreadInput, runtimeMode: RuntimeMode): Promise<ThreadRecord> {
    const parent = input.parentThreadId ? this.find(input.parentThreadId) : undefined
    if (input.parentThreadId && !parent) {
      throw new Refusal(404, 'parent_thread_not_found', 'The chat to branch from no longer exists.')
    }
    const id = randomUUID()
    const time = timestamp()
    const thread: ThreadRecord = {
      id,
      projectId: input.projectId ?? null,
      folderId: null,
      title: input.title || NEW_TITLE,
      pinned: false,
      archived: false,
      agentId: input.agentId,
      model: input.model || null,
      parentThreadId: input.parentThreadId ?? null,
      branchFromMessageId: input.branchFromMessageId ?? null,
      runtimeMode: input.runtimeMode ?? parent?.thread.runtimeMode ?? runtimeMode,
      createdAt: time,
      updatedAt: time,
    }
    this.#conversations.set(id, { thread, ...(parent ? branchOf(parent, thread) : { messages: [], runs: [] }) })
    try {
      await this.save(id)
    } catch (error) {
      this.#conversations.delete(id) // nobody has heard of it
      this.#saves.delete(id)
      throw error
    }
    this.#events.emit({ topic: 'thread.created', threadId: id, projectId: thread.projectId })
    return thread
  }

  async update(id: string, change: UpdateThreadInput): Promise<ThreadRecord> {
    const { thread } = this.get(id)
    Object.assign(thread, change, { updatedAt: timestamp() })
    await this.save(id)
    this.#events.emit({ topic: 'thread.updated', threadId: id, title: change.title })
    return thread
  }

  async remove(id: string): Promise<void> {
    this.get(id)
    this.#conversations.delete(id)
    await this.save(id)
    this.#events.emit({ topic: 'thread.deleted', threadId: id })
  }

  /** The chats of a removed project go on without one. */
  async leaveProject(projectId: string): Promise<void> {
    for (const thread of this.list({ projectId })) {
      thread.projectId = null
      await this.save(thread.id)
      this.#events.emit({ topic: 'thread.updated', threadId: thread.id })
    }
  }

  /** Adds a message, and the run that is to answer it; the first one of a chat without a title gives it one. */
  async add(message: Omit<MessageRecord, 'id' | 'createdAt'>, run?: RunRecord): Promise<MessageRecord> {
    const { thread, messages, runs } = this.get(message.threadId)
    const added = { id: randomUUID(), ...message, createdAt: timestamp() }
    const title = messages.length === 0 && thread.title === NEW_TITLE ? titleOf(message.contentMd) : ''
    messages.push(added)
    // Whoever goes on with the chat tells by this time what the agent has heard: its own message, too.
    if (run) runs.push(Object.assign(run, { startedAt: added.createdAt }))
    try {
      await this.update(thread.id, title ? { title } : {})
    } catch (error) {
      // Whoever sent it is told that it failed, and will send it again.
      messages.splice(messages.indexOf(added), 1)
      if (run) runs.splice(runs.indexOf(run), 1)
      throw error
    }
    return added
  }

  /** Chats whose title, and messages whose text, hold the words. Titles come with the first page only. */
  search(query: string, offset: number) {
    const words = query.trim().toLowerCase()
    const threads = this.list()
    const end = offset + HITS_PER_PAGE
    const hits = []
    for (const hit of this.#hitsIn(threads, words)) if (hits.push(hit) > end) break // one more tells that there are more
    return {
      titles: offset === 0 ? threads.filter(({ title }) => title.toLowerCase().includes(words)) : [],
      messages: hits.slice(offset, end),
      nextOffset: end < hits.length ? end : undefined,
    }
  }

  *#hitsIn(threads: ThreadRecord[], words: string) {
    const [first = ''] = /[\p{L}\p{N}]+/u.exec(words) ?? [] // marks stand between words, hardly within one
    for (const thread of threads) {
      for (const message of this.get(thread.id).messages) {
        const hasQuestion = message.parts.some(({ type }) => type === 'question')
        if (!hasQuestion && !message.contentMd.toLowerCase().includes(first)) continue
        const text = textOf(message)
        const at = text.toLowerCase().indexOf(words)
        if (at >= 0) yield { thread, message, snippet: snippetAt(text, at) }
      }
    }
  }

  /** Resolves once the chat is on the disk as it is now. Calls that come while it is being written share the next write. */
  save(id: string): Promise<void> {
    const save = this.#saves.get(id) ?? { file: new ChatFile(this.#folder, id), running: Promise.resolve() }
    this.#saves.set(id, save)
    clearTimeout(save.soon)
    save.soon = undefined
    save.next ??= save.running
      .catch(() => {}) // its callers know
      .then(() => {
        save.next = undefined
        const conversation = this.find(id)
        return (save.running = conversation ? save.file.write(conversation) : save.file.remove())
      })
    return save.next
  }

  /** For text that is still growing. */
  saveSoon(id: string): void {
    const save = this.#saves.get(id)
    if (save) save.soon ??= setTimeout(() => void this.save(id).catch(logError), SAVE_SOON_MS)
  }

  /** Writes down whatever isn't yet, and leaves one file for each chat. */
  async flush(): Promise<void> {
    const saves = [...this.#saves].map(async ([id, { file, running, next, soon }]) => {
      await (soon ? this.save(id) : (next ?? running).catch(() => this.save(id)))
      const conversation = this.find(id)
      if (conversation) await file.tidy(conversation)
    })
    for (const save of await Promise.allSettled(saves)) if (save.status === 'rejected') logError(save.reason)
  }

  async #read(): Promise<void> {
    const names = await readdir(this.#folder).catch(() => [])
    for (const name of names) {
      const file = join(this.#folder, name)
      if (isPartFile(name)) await removeLeftover(file)
      if (!name.endsWith('.json')) continue
      try {
        const saved = new ChatFile(this.#folder, name.slice(0, -'.json'.length))
        const { chat, savedAt } = await saved.read()
        const interrupted = chat.runs.filter(({ status }) => status === 'running')
        if (interrupted.length > 0) endRuns(interrupted, chat.messages, savedAt)
        this.#conversations.set(chat.thread.id, chat)
        this.#saves.set(chat.thread.id, { file: saved, running: Promise.resolve() })
      } catch (error) {
        console.error(`The chat in ${file} can't be read. ${String(error)}`)
      }
    }
  }
}

/**
 * Settles what no run will settle any more: calls without a result, open approvals and questions. Only of calls that have
 * saved nothing it is known that they weren't done.
 */
export function settle(message: MessageRecord, unsaved: ReadonlySet<string> = new Set()): void {
  const ended = new Set(message.parts.map((part) => (part.type === 'tool_result' ? part.id : '')))
  for (const part of message.parts) {
    if (part.type === 'approval' && part.decision === 'pending') part.decision = 'deny'
    if (part.type === 'question') part.answer ??= ''
    if (part.type === 'tool_use' && !ended.has(part.id)) {
      const output = unsaved.has(part.id) ? 'Stopped before it was done.' : 'Stopped. Look whether it was done.'
      message.parts.push({ type: 'tool_result', id: part.id, output, isError: true })
    }
  }
}

/** The message that a run writes into, while it is still empty. */
export const newReply = ({ id: runId, threadId }: RunRecord): MessageRecord => ({
  id: randomUUID(),
  threadId,
  role: 'assistant',
  contentMd: '',
  parts: [],
  runId,
  createdAt: timestamp(),
})

/** What is said now stands before the messages that wait for it. */
export function addBeforeQueue(messages: MessageRecord[], message: MessageRecord): void {
  messages.splice(messages.findLastIndex(({ status }) => status !== 'queued') + 1, 0, message)
}

/**
 * The core service ended in the middle of these runs, soon after it last wrote down the chat. Their answers say so, else
 * nobody would know why they stop.
 */
function endRuns(interrupted: RunRecord[], messages: MessageRecord[], written: Date): void {
  const lastSeen = written.toISOString()
  for (const run of interrupted) {
    Object.assign(run, { status: 'failed', endedAt: lastSeen > run.startedAt ? lastSeen : run.startedAt })
    let reply = messages.find(({ runId, role }) => runId === run.id && role === 'assistant')
    if (!reply) {
      reply = newReply(run)
      addBeforeQueue(messages, reply)
    }
    settle(reply)
    const text = '⚠ Error: The core service ended before this was done.'
    reply.parts.push({ type: 'text', text })
    reply.contentMd += `${reply.contentMd && '\n\n'}${text}`
  }
}

/** What a branch takes over: everything said up to the message at which it leaves, with the runs that said it. */
function branchOf(parent: Conversation, { id: threadId, branchFromMessageId }: ThreadRecord) {
  // Whoever branches may name a message that has been taken back meanwhile, or none: then everything is taken over.
  const last = parent.messages.findIndex(({ id }) => id === branchFromMessageId)
  const said = last < 0 ? parent.messages : parent.messages.slice(0, last + 1)
  const messages = structuredClone(said).filter(({ status }) => !status)
  for (const message of messages) {
    Object.assign(message, { id: randomUUID(), threadId })
    settle(message)
  }
  const runs = parent.runs
    .filter((run) => run.endedAt && messages.some(({ runId }) => runId === run.id))
    .map((run) => ({ ...run, threadId, agentSessionId: null })) // the session goes on with the parent
  return { messages, runs }
}

function titleOf(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim()
  return line.length <= TITLE_LENGTH
    ? line
    : `${line.slice(0, line.lastIndexOf(' ', TITLE_LENGTH) + 1 || TITLE_LENGTH).trim()}…`
}

/** The message as it is read on the screen. What is said before and after a tool's work stands without a gap in `contentMd`. */
function textOf({ parts, contentMd }: MessageRecord): string {
  const said = parts.flatMap((part) => {
    if (part.type === 'question') return [part.question, part.answer ?? '']
    return part.type === 'text' ? part.text : []
  })
  return withoutMarks(said.join('\n\n') || contentMd)
}

/** Without what only tells how Markdown looks, and with the words of a link alone. */
const withoutMarks = (text: string): string =>
  text
    .replace(/!?\[([^\]\n]{0,500})\]\((?:<[^>\n]{0,2000}>|[^)\n]{0,2000})\)/g, '$1')
    .replace(/^ {0,3}#{1,6} /gm, '')
    .replace(/(?<=\S)\*(?!\w)|(?<!\w)\*(?=\S)|`/g, '') // but not in "2 * 3"
    .replace(/\s+/g, ' ')

function snippetAt(text: string, at: number): string {
  const from = Math.max(0, at - 40)
  const to = at + 120
  const line = text.slice(from, to).trim()
  return `${from > 0 ? '…' : ''}${line}${to < text.length ? '…' : ''}`
}
