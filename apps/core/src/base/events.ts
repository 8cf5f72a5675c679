import type { CoreEvent } from '@orvenix/model/events'
import { now } from './clock.ts'

const KEPT = 8 * 2 ** 20
/** Readers miss it. It is a message, since browsers keep comments to themselves, but none about anything. */
const HEARTBEAT = 'data: {}\n\n'
const HEARTBEAT_MS = 15_000
/** After a break. Browsers would wait for three seconds. */
const RETRY_MS = 1000
const CHUNK = 64 * 1024

type Without<Event, Key extends PropertyKey> = Event extends unknown ? Omit<Event, Key> : never

/** An event as it is reported. Its time is that of its sending. */
export type NewEvent<Key extends PropertyKey = never> = Without<CoreEvent, Key | 'ts'>

interface KeptEvent {
  topic: string
  /** The event as the stream carries it, with its id. */
  text: string
}

/**
 * Everything that the core service reports, in memory only. Readers share the kept events and hold nothing but their
 * place among them, so one that never reads costs nothing and delays nobody.
 */
export class EventHub {
  readonly #start = now()
  #events: KeptEvent[] = []
  /** The number of the oldest kept event. */
  #first = 0
  #size = 0
  #wake = () => {}
  #arrival = this.#nextArrival()

  emit(event: NewEvent): void {
    const id = `${this.#start}-${this.#first + this.#events.length}`
    const text = `id: ${id}\ndata: ${JSON.stringify({ ...event, ts: now() })}\n\n`
    this.#events.push({ topic: event.topic, text })
    this.#size += text.length
    while (this.#size > KEPT && this.#events.length > 1) {
      this.#size -= this.#events.shift()?.text.length ?? 0
      this.#first++
    }
    this.#wake()
    this.#arrival = this.#nextArrival()
  }

  /**
   * The stream of the events on these topics ("agent.*" names a family, none at all every topic), from the one after
   * `lastId` on. An id that isn't kept any more, or comes from before a restart, goes on from now.
   */
  stream(topics: string[], lastId?: string): ReadableStream<Uint8Array> {
    const encoder = new TextEncoder()
    let next = this.#place(lastId)
    let beat: NodeJS.Timeout
    return new ReadableStream(
      {
        // The first bytes tell the reader that the stream is open.
        start: (controller) => controller.enqueue(encoder.encode(`retry: ${RETRY_MS}\n\n`)),
        pull: async (controller) => {
          for (;;) {
            // A reader this far behind has lost events: it has to open the stream and fetch everything again.
            if (next < this.#first) return controller.close()
            let text = ''
            for (; next < this.#first + this.#events.length && text.length < CHUNK; next++) {
              const event = this.#events[next - this.#first]
              if (event && concerns(event.topic, topics)) text += event.text
            }
            if (text !== '') return controller.enqueue(encoder.encode(text))
            const silence = new Promise<string>((resolve) => {
              beat = setTimeout(resolve, HEARTBEAT_MS, HEARTBEAT).unref()
            })
            const sign = await Promise.race([this.#arrival, silence])
            clearTimeout(beat)
            if (sign) return controller.enqueue(encoder.encode(sign))
          }
        },
        cancel: () => clearTimeout(beat),
      },
      { highWaterMark: 0 },
    )
  }

  #place(lastId = ''): number {
    const end = this.#first + this.#events.length
    const [start, number] = lastId.split('-').map(Number)
    const next = Number(number) + 1
    return start === this.#start && next >= this.#first && next <= end ? next : end
  }

  #nextArrival(): Promise<void> {
    return new Promise((resolve) => {
      this.#wake = resolve
    })
  }
}

function concerns(topic: string, patterns: string[]): boolean {
  return (
    patterns.length === 0 ||
    patterns.some((pattern) => (pattern.endsWith('*') ? topic.startsWith(pattern.slice(0, -1)) : topic === pattern))
  )
}
