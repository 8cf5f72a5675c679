import { randomUUID } from 'node:crypto'
import { mkdir, open, readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { parseJsonl } from '@orvenix/common/jsonl'
import { moveOver } from '@orvenix/common/node/move-over'
import { MessageRecord, RunRecord, ThreadRecord } from '@orvenix/model/threads'
import * as z from 'zod'
import { writePartFile } from '../projects/part-file.ts'
import { applyChanges, catchUp, type Change, copyOf } from './record-changes.ts'

/** A chat with everything said in it. */
export const Conversation = z.object({
  thread: ThreadRecord,
  messages: z.array(MessageRecord),
  /** In the order of their start. */
  runs: z.array(RunRecord),
  /** The user has allowed its agents to run commands, each of which would else wait for approval. */
  mayRunCommands: z.boolean().optional(),
})
export type Conversation = z.infer<typeof Conversation>

/** Down to the fields of a message's parts. What agents and tools have put into these is never changed. */
const DEPTH = 5
/** In characters. Smaller lists of changes aren't worth writing the whole chat. */
const FEW = 1024 * 1024
const CHUNK = 256 * 1024

/**
 * A chat on the disk: the whole of it in one file, and what has changed since in a second one, with a line for each save.
 * Else a long chat would be written anew with every word of an answer. Both begin with the same name once the second belongs
 * to the first: after a crash between their changes, old ones aren't taken for new ones.
 */
export class ChatFile {
  readonly #whole: string
  readonly #changes: string
  readonly #folder: string
  /** What the files hold. Without it the next save writes the whole chat. */
  #saved?: { chat: Conversation; name: string }
  #size = { whole: 0, changes: 0 }

  constructor(folder: string, id: string) {
    this.#folder = folder
    this.#whole = join(folder, `${id}.json`)
    this.#changes = join(folder, `${id}.changes.jsonl`)
  }

  async read(): Promise<{ chat: Conversation; savedAt: Date }> {
    const text = await readFile(this.#whole, 'utf8')
    const stored = JSON.parse(text) as { name?: string }
    const lines = await readFile(this.#changes, 'utf8').catch(() => '')
    const [name, ...changes] = parseJsonl(lines)
    const isChanged = name !== undefined && name === stored.name
    if (isChanged) applyChanges(stored, changes.flat() as Change[])
    const chat = Conversation.parse(stored)
    // Nothing may be written behind old changes: they are passed over, and it would be with them.
    if (stored.name && lines === '') this.#saved = { chat: copyOf(chat, DEPTH), name: stored.name }
    this.#size = { whole: text.length, changes: lines.length }
    const { mtime } = await stat(isChanged ? this.#changes : this.#whole)
    return { chat, savedAt: mtime }
  }

  async write(chat: Conversation): Promise<void> {
    const saved = this.#saved
    if (!saved || this.#size.changes > Math.max(FEW, this.#size.whole)) return this.#writeWhole(chat)
    const changes = catchUp(saved.chat, chat, DEPTH)
    if (changes.length === 0) return
    const isFirst = this.#size.changes === 0
    const lines = `${isFirst ? `${JSON.stringify(saved.name)}\n` : ''}${JSON.stringify(changes)}\n`
    this.#saved = undefined // a line may be cut off
    const file = await open(this.#changes, isFirst ? 'w' : 'a', 0o600)
    try {
      await file.writeFile(lines)
      await file.datasync()
    } finally {
      await file.close()
    }
    this.#saved = saved
    this.#size.changes += lines.length
  }

  /** Leaves one file that holds all, which is read sooner. */
  async tidy(chat: Conversation): Promise<void> {
    if (this.#size.changes > 0) await this.#writeWhole(chat)
  }

  async remove(): Promise<void> {
    await rm(this.#changes, { force: true })
    await rm(this.#whole, { force: true })
  }

  async #writeWhole(chat: Conversation): Promise<void> {
    const saved = { chat: copyOf(chat, DEPTH), name: randomUUID() } // the chat may go on meanwhile
    let whole = 0
    const counted = function* () {
      for (const text of chunksOf(saved)) {
        whole += text.length
        yield text
      }
    }
    await mkdir(this.#folder, { recursive: true, mode: 0o700 })
    await moveOver(await writePartFile(this.#folder, counted()), this.#whole)
    this.#saved = saved
    this.#size = { whole, changes: 0 }
    await rm(this.#changes, { force: true })
  }
}

/** The file of a chat in pieces: others are answered between them. */
function* chunksOf({ chat: { thread, messages, ...rest }, name }: { chat: Conversation; name: string }) {
  let text = `{"thread":${JSON.stringify(thread)},"messages":[`
  for (const [index, message] of messages.entries()) {
    text += `${index > 0 ? ',' : ''}${JSON.stringify(message)}`
    if (text.length < CHUNK) continue
    yield text
    text = ''
  }
  yield `${text}],${JSON.stringify({ ...rest, name }).slice(1)}`
}
