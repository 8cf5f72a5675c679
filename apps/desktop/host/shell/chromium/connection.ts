import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

/** Sends a command to one page of the browser. */
export type PageCommands = <C extends keyof Commands>(
  command: C,
  params?: Commands[C]['paramsType'][0],
) => Promise<Commands[C]['returnType']>

interface Reply {
  id?: number
  result?: unknown
  error?: { message: string }
  method?: string
  params?: unknown
  sessionId?: string
}

/** Speaks the browser's debugging protocol over two pipes, which no other program can reach. */
export class BrowserConnection {
  /** Resolves when the browser has ended. */
  readonly closed: Promise<void>
  #output: Writable
  #events = new EventEmitter()
  #waiting = new Map<number, { resolve: (result: unknown) => void; reject: (error: Error) => void }>()
  #lastId = 0

  constructor(output: Writable, input: Readable) {
    this.#output = output
    output.on('error', () => {}) // writing to a browser that has just ended; `closed` tells of it
    input.on('error', () => {})
    readMessages(input, (text) => this.#receive(JSON.parse(text) as Reply))
    this.closed = new Promise((resolve) => input.once('close', resolve))
    void this.closed.then(() => {
      for (const { reject } of this.#waiting.values()) reject(new Error('The browser has ended.'))
      this.#waiting.clear()
    })
  }

  async send<C extends keyof Commands>(
    method: C,
    params?: Commands[C]['paramsType'][0],
    sessionId?: string,
  ): Promise<Commands[C]['returnType']> {
    if (this.#output.destroyed) throw new Error('The browser has ended.')
    const id = ++this.#lastId
    const result = new Promise((resolve, reject) => this.#waiting.set(id, { resolve, reject }))
    this.#output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    return result as Promise<Commands[C]['returnType']>
  }

  on<E extends keyof Events>(event: E, listener: (params: Events[E][0], sessionId?: string) => void): void {
    this.#events.on(event, listener)
  }

  #receive({ id, result, error, method, params, sessionId }: Reply): void {
    if (id === undefined) {
      if (method) this.#events.emit(method, params, sessionId)
      return
    }
    const waiting = this.#waiting.get(id)
    this.#waiting.delete(id)
    if (error) waiting?.reject(new Error(error.message))
    else waiting?.resolve(result)
  }
}

/** Messages end in a 0 byte. They are decoded whole, since a chunk may end in the middle of a character. */
function readMessages(input: Readable, receive: (text: string) => void): void {
  let parts: Buffer[] = []
  input.on('data', (chunk: Buffer) => {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const text = Buffer.concat([...parts, chunk.subarray(start, end)]).toString()
      parts = []
      start = end + 1
      receive(text)
    }
    if (start < chunk.length) parts.push(chunk.subarray(start))
  })
}
