import type { SseSource } from '../apps/desktop/data/connection/event-stream.ts'

/** A browser's event source for tests in Node. It doesn't retry by itself: every break closes it. */
export function openEventSource(url: string): SseSource {
  const connection = new AbortController()
  const source = { readyState: 0, onopen: null, onmessage: null, onerror: null, close: () => connection.abort() } as {
    -readonly [Key in keyof SseSource]: SseSource[Key]
  }
  async function read() {
    const response = await fetch(url, { signal: connection.signal })
    source.readyState = 1
    source.onopen?.()
    let text = ''
    for await (const chunk of response.body?.pipeThrough(new TextDecoderStream()) ?? []) {
      const messages = (text + chunk).split('\n\n')
      text = messages.pop() ?? ''
      for (const message of messages) {
        const field = (name: string) => new RegExp(`^${name}: (.*)$`, 'm').exec(message)?.[1] ?? ''
        if (field('data')) source.onmessage?.({ data: field('data'), lastEventId: field('id') })
      }
    }
  }
  void read()
    .catch(() => {})
    .then(() => {
      if (connection.signal.aborted) return
      source.readyState = 2
      source.onerror?.()
    })
  return source
}
