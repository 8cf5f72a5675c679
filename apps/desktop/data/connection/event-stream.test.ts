/*
 * Plays the part of the browser's event source with plain objects, so that fake timers and chosen
 * `readyState` values decide when a stream opens, breaks or falls silent. Each source that the
 * subscription makes goes into `sources`, and topics and statuses go into the one list `seen`,
 * which lets a test check their order. The last test checks the waiting times by themselves,
 * without a subscription.
 */
import { expect, test, vi } from 'vitest'
import { reconnectDelay, type SseSource, subscribeSse } from './event-stream.ts'

/** A subscription whose sources are played by the test. */
function subscription() {
  const sources: (SseSource & { url: string })[] = []
  const seen: unknown[] = []
  const stream = subscribeSse({
    buildUrl: () => 'http://core/events?topics=a',
    factory(url) {
      const source = { url, readyState: 0, onopen: null, onmessage: null, onerror: null, close: vi.fn<() => void>() }
      sources.push(source)
      return source
    },
    onEvent: (event) => seen.push(event.topic),
    onStatus: (status, attempt) => seen.push(`${status} ${attempt}`),
    random: () => 0,
  })
  const current = () => sources.at(-1) as SseSource & { readyState: number; url: string }
  const fail = (readyState: number) => {
    current().readyState = readyState
    current().onerror?.()
  }
  const send = (data: string, lastEventId = '') => current().onmessage?.({ data, lastEventId })
  return { stream, seen, current, fail, send, sources }
}

test('goes on behind the last event, also one that it could not read', () => {
  vi.useFakeTimers()
  const { seen, current, fail, send, sources } = subscription()
  current().onopen?.()
  send('{"topic":"agent.done"}', '7')
  send('broken', '8 ä')
  // The empty id leaves `8 ä` in force, and the reconnection below asks for what follows it.
  send('{"no":"topic"}')
  fail(2)
  // With chance at 0 nothing is taken off the first wait of 1000 ms.
  vi.advanceTimersByTime(999)
  expect(sources).toHaveLength(1)
  vi.advanceTimersByTime(1)
  expect(current().url).toBe('http://core/events?topics=a&lastEventId=8%20%C3%A4')
  fail(2)
  current().onopen?.()
  expect(seen).toEqual(['open 0', 'agent.done', 'reconnecting 1', 'reconnecting 2', 'open 0'])
})

test('leaves a source alone that retries by itself, and is silent once it is closed', () => {
  vi.useFakeTimers()
  const { stream, seen, fail, sources } = subscription()
  expect(stream.status).toBe('connecting')
  fail(0)
  vi.runAllTimers()
  expect(sources).toHaveLength(1)
  fail(2)
  stream.close()
  fail(2)
  vi.runAllTimers()
  expect(sources).toHaveLength(1)
  expect(seen).toEqual(['reconnecting 0', 'reconnecting 1', 'closed 1'])
})

test('misses a core service that gives signs and then none, and no other', () => {
  vi.useFakeTimers()
  const { seen, current, send, sources } = subscription()
  current().onopen?.()
  send('{"topic":"agent.done"}')
  // No sign has come yet, so even an hour of silence starts no reconnection.
  vi.advanceTimersByTime(3_600_000)
  send('{}')
  vi.advanceTimersByTime(39_000)
  send('{"topic":"agent.done"}')
  vi.advanceTimersByTime(39_000)
  expect(sources).toHaveLength(1)
  // At 40,000 ms of silence the source is given up, and 1000 ms later the next one is made: 41,000
  // in all, which is 39,000 + 2000.
  vi.advanceTimersByTime(2000)
  expect(sources).toHaveLength(2)
  expect(seen).toEqual(['open 0', 'agent.done', 'agent.done', 'reconnecting 1'])
})

test('waits longer with each attempt, and chance takes away up to half', () => {
  expect([0, 1, 2, 4, 5, 9].map((attempt) => reconnectDelay(attempt))).toEqual([1000, 1000, 2000, 8000, 15_000, 15_000])
  // The fifth wait is cut from 16,000 to 15,000; a chance of 0.5 takes away a quarter, and 7
  // counts as 1.
  expect([0, 0.5, 1, 7].map((chance) => reconnectDelay(5, 1000, 15_000, () => chance))).toEqual([
    15_000, 11_250, 7500, 7500,
  ])
})
