import { record } from '@orvenix/common/record'
import type { CoreEvent } from '@orvenix/model/events'

/** "connecting" only until the stream first opens or breaks. */
export type SseStatus = 'connecting' | 'open' | 'reconnecting' | 'closed'

/** What is used of a browser's `EventSource`. */
export interface SseSource {
  readonly readyState: number
  onopen: (() => void) | null
  onmessage: ((message: { data: string; lastEventId: string }) => void) | null
  onerror: (() => void) | null
  close(): void
}

/** The `readyState` of a source that has given up. One that retries by itself is connecting. */
export const EVENT_SOURCE_CLOSED = 2

export interface SseOptions {
  buildUrl: (lastEventId: string | undefined) => string
  factory: (url: string) => SseSource
  onEvent: (event: CoreEvent, lastEventId: string) => void
  onStatus?: (status: SseStatus, attempt: number) => void
  random?: () => number
  baseDelayMs?: number
  maxDelayMs?: number
}

export interface SseSubscription {
  close(): void
  readonly lastEventId: string | undefined
  readonly status: SseStatus
  /** The reconnections since the stream was last open, without those that the browser makes by itself. */
  readonly attempt: number
}

/** A core service gives a sign every 15 s where nothing happens. One that hangs doesn't, nor does a network that has gone. */
const MOST_SILENCE_MS = 40_000

/** Follows an event stream until it is closed: after a break it goes on behind the last event that it has seen. */
export function subscribeSse(options: SseOptions): SseSubscription {
  let source: SseSource | undefined
  let retry: ReturnType<typeof setTimeout> | undefined
  let silence: ReturnType<typeof setTimeout> | undefined
  /** Others than this application's own may be silent for long. */
  let givesSigns = false
  let lastEventId: string | undefined
  let status: SseStatus = 'connecting'
  let attempt = 0

  const report = (next: SseStatus) => {
    status = next
    options.onStatus?.(status, attempt)
  }
  const connect = () => {
    const current = options.factory(appendLastEventId(options.buildUrl(lastEventId), lastEventId))
    source = current
    const reopen = () => {
      current.close()
      attempt++
      retry = setTimeout(
        connect,
        reconnectDelay(attempt, options.baseDelayMs, options.maxDelayMs, options.random ?? Math.random),
      )
      report('reconnecting')
    }
    const waitForSign = () => {
      clearTimeout(silence)
      if (givesSigns) silence = setTimeout(reopen, MOST_SILENCE_MS)
    }
    waitForSign()
    current.onopen = () => {
      waitForSign()
      attempt = 0
      report('open')
    }
    current.onmessage = (message) => {
      // Before anything else: an event that is dropped now would be dropped again after every break.
      if (message.lastEventId) lastEventId = message.lastEventId
      const event = parseCoreEvent(message.data)
      if (event) options.onEvent(event, message.lastEventId)
      else givesSigns = true
      waitForSign()
    }
    current.onerror = () => {
      clearTimeout(silence)
      if (status === 'closed') return
      if (current.readyState === EVENT_SOURCE_CLOSED) reopen()
      else report('reconnecting')
    }
  }
  connect()

  return {
    close() {
      clearTimeout(retry)
      clearTimeout(silence)
      source?.close()
      report('closed')
    },
    get lastEventId() {
      return lastEventId
    },
    get status() {
      return status
    },
    get attempt() {
      return attempt
    },
  }
}

/** Doubles with each attempt. Chance takes up to half of it away, so that all pages don't return in the same moment. */
export function reconnectDelay(attempt: number, base = 1000, max = 15_000, random?: () => number): number {
  const delay = Math.min(max, base * 2 ** Math.max(0, attempt - 1))
  return random ? Math.round(delay * (1 - 0.5 * Math.min(1, Math.max(0, random())))) : delay
}

export function appendLastEventId(url: string, lastEventId: string | undefined): string {
  return lastEventId ? `${url}${url.includes('?') ? '&' : '?'}lastEventId=${encodeURIComponent(lastEventId)}` : url
}

/** Only the topic is looked at: a newer core service may send events that this page doesn't know. */
export function parseCoreEvent(data: string): CoreEvent | null {
  try {
    const event = record(JSON.parse(data))
    return typeof event?.topic === 'string' ? (event as unknown as CoreEvent) : null
  } catch {
    return null
  }
}
