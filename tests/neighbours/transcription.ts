import { once } from 'node:events'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'

/** A transcription service that knows one key, and hears the same in every recording. */
export async function startTranscription(key: string, heard: string) {
  const asked: { path?: string; form: FormData }[] = []
  const server: Server = createServer((request, response) => {
    void (async () => {
      const chunks: Uint8Array[] = []
      for await (const chunk of request as AsyncIterable<Uint8Array>) chunks.push(chunk)
      const headers = { 'content-type': request.headers['content-type'] ?? '' }
      asked.push({ path: request.url, form: await new Response(Buffer.concat(chunks), { headers }).formData() })
      const allowed = request.headers.authorization === `Bearer ${key}`
      response.writeHead(allowed ? 200 : 401, { 'content-type': 'application/json' })
      response.end(JSON.stringify(allowed ? { text: heard } : { error: { message: 'Incorrect API key' } }))
    })()
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    asked,
    stop: () => void server.close(),
  }
}
