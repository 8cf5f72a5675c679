/*
 * Opens an HTTP server on the loopback address and turns each request into one JSON answer. A
 * request is admitted first, then its body is read, and then it goes to `handleBridgeRequest`.
 * What that returns is sent with status 200; a thrown `BridgeError` brings its own status, and any
 * other error becomes a logged 500. Nothing is kept between requests, and the token is fetched
 * from `deps` each time, so a new one takes effect at once.
 */
import { timingSafeEqual } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { isLoopback } from '@orvenix/common/loopback'
import { type BridgeDeps, BridgeError, obj } from './protocol.ts'
import { handleBridgeRequest } from './routes.ts'

const MAX_BODY_BYTES = 1024 * 1024

export interface BridgeServer {
  url: string
  /** Drops every connection. */
  close(): Promise<void>
}

/** Answers programs on this computer that know the core service's token. */
export async function startBridgeServer(deps: BridgeDeps, log: (line: string) => void): Promise<BridgeServer> {
  const server = createServer((request, response) => {
    answer(request, deps).then(
      (body) => sendJson(response, 200, body),
      (error: Error) => {
        const refused = error instanceof BridgeError
        if (!refused) log(`bridge error: ${error.message}`)
        sendJson(response, refused ? error.status : 500, { error: error.message })
      },
    )
  })
  server.keepAliveTimeout = 5_000
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async close() {
      if (!server.listening) return
      // The wait is set up before closing so that the event can't be missed. Connections kept
      // alive would delay it, so they are dropped. A further call finds the server no longer
      // listening and returns at once.
      const closed = once(server, 'close')
      server.close()
      server.closeAllConnections()
      await closed
    },
  }
}

async function answer(request: IncomingMessage, deps: BridgeDeps): Promise<unknown> {
  // Comes before the body is read, so that a stranger's data isn't collected.
  admit(request.socket.remoteAddress, request.headers, deps.token())
  const method = (request.method ?? 'GET').toUpperCase()
  const { pathname, searchParams } = new URL(request.url ?? '/', 'http://127.0.0.1')
  const body = method === 'POST' ? obj(await readBody(request)) : {}
  return handleBridgeRequest({ method, path: pathname, query: searchParams, body }, deps)
}

/** Refuses other computers, pages of other sites, and whoever doesn't know the token. */
export function admit(
  peer: string | undefined,
  { origin, authorization }: { origin?: string; authorization?: string },
  token: string | null,
): void {
  if (!peer || !/^(::1$|(::ffff:)?127\.)/.test(peer)) throw new BridgeError(403, 'loopback only')
  // Programs that aren't browsers usually send no origin, so a missing one passes; the text "null"
  // doesn't.
  if (origin && !isLoopback(origin)) throw new BridgeError(403, 'foreign origin')
  const shown = /^bearer\s+(.+)$/i.exec(authorization?.trim() ?? '')?.[1]
  // While there is no token, everybody is refused, whatever they send.
  if (!token || !shown || !sameText(shown, token)) throw new BridgeError(401, 'unauthorized')
}

/** Takes as long for a nearly right text as for any other of its length. */
function sameText(a: string, b: string): boolean {
  const [one, other] = [Buffer.from(a), Buffer.from(b)]
  // `timingSafeEqual` throws when the lengths differ, so they are compared first.
  return one.length === other.length && timingSafeEqual(one, other)
}

async function readBody(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = []
  let size = 0
  await new Promise<void>((resolve, reject) => {
    request.on('data', (chunk: Buffer) => {
      size += chunk.length
      // What still comes is read and dropped: the caller hears the refusal only when it has sent everything.
      if (size > MAX_BODY_BYTES) reject(new BridgeError(413, 'body too large'))
      else chunks.push(chunk)
    })
    request.once('end', resolve)
    request.once('error', reject)
  })
  const text = Buffer.concat(chunks).toString()
  // An empty or blank body counts as none, which leaves it to the route to say what is required.
  if (!text.trim()) return undefined
  try {
    return JSON.parse(text)
  } catch {
    throw new BridgeError(400, 'body must be JSON')
  }
}

function sendJson(response: ServerResponse, status: number, body: unknown): void {
  const text = JSON.stringify(body)
  response.writeHead(status, {
    'content-type': 'application/json; charset=utf-8',
    'content-length': Buffer.byteLength(text),
    'cache-control': 'no-store',
  })
  response.end(text)
}
