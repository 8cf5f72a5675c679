/*
 * Checks that `EventHub` lets a reader resume after an event id, ends the stream of one who falls
 * too far behind, and isn't held up by a client that reads nothing. The first two tests use a hub
 * directly, the last a running core service over HTTP.
 */
import { connect } from 'node:net'
import { expect } from 'vitest'
import { test } from '../../../../tests/running-core.ts'
import { EventHub } from './events.ts'

const change = (path: string) => ({ topic: 'project.changed' as const, projectId: 'p', paths: [path] })

/** Reads the ids and paths of the events that are there, up to the given one. */
async function readTo(last: string, stream: ReadableStream<Uint8Array>) {
  let text = ''
  for await (const chunk of stream) {
    text += Buffer.from(chunk).toString()
    // The quotes match the whole path in the JSON, and leaving the loop cancels the stream.
    if (text.includes(`"${last}"`)) break
  }
  return [...text.matchAll(/^id: (.+)\ndata: (.+)\n$/gm)].map(([, id = '', data = '']) => {
    const { paths } = JSON.parse(data) as { paths?: string[] }
    return { id, path: paths?.[0] }
  })
}

test('a reader goes on after the last event that he has seen, and misses none', async () => {
  const events = new EventHub()
  events.emit(change('before'))
  const first = events.stream(['project.*'])
  events.emit(change('a'))
  // This topic doesn't match `project.*`, so it must be missing from what is read.
  events.emit({ topic: 'core.shutdown', reason: 'not asked for' })
  events.emit(change('b'))
  const seen = await readTo('b', first)
  expect(seen.map(({ path }) => path)).toEqual(['a', 'b'])

  events.emit(change('c'))
  const again = events.stream(['project.*'], seen[0]?.id)
  // A new hub has never given out this id, and must still open a stream for it.
  const afterRestart = new EventHub().stream([], seen[0]?.id)
  expect((await readTo('c', again)).map(({ path }) => path)).toEqual(['b', 'c'])
  await afterRestart.cancel()
})

test('a reader who has fallen behind what is kept is cut off, so that he fetches everything anew', async () => {
  const events = new EventHub()
  const slow = events.stream([]).getReader()
  await slow.read()
  // About 20 MB pile up while nobody reads.
  for (let count = 0; count < 20; count++) events.emit(change('x'.repeat(1_000_000)))
  expect(await slow.read()).toEqual({ done: true, value: undefined })
})

test('a client that never reads its stream delays nobody', async ({ core }) => {
  const headers = { authorization: `Bearer ${core.token}` }
  const ask = (path: string, init: RequestInit = {}) => fetch(core.url + path, { ...init, headers })
  const deaf = connect(Number(new URL(core.url).port), '127.0.0.1')
  deaf.write(`GET /events?token=${core.token} HTTP/1.1\r\nhost: localhost\r\n\r\n`)
  deaf.pause()
  const title = 'x'.repeat(500_000)
  const thread = await ask('/threads', { method: 'POST', body: JSON.stringify({ agentId: 'claude' }) })
  const { id } = (await thread.json()) as { id: string }
  for (let count = 0; count < 60; count++) {
    // Each change is awaited, so a service that waited for the deaf client would hang here.
    await ask(`/threads/${id}`, { method: 'PATCH', body: JSON.stringify({ title: title + count }) })
  }
  expect((await ask('/health')).status).toBe(200)
  deaf.destroy()
})
