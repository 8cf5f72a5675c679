import { createHash } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { rm } from 'node:fs/promises'
import { finished, pipeline } from 'node:stream/promises'

export interface DownloadOptions {
  signal?: AbortSignal
  /** The rights of the file, by default those of any new file. */
  mode?: number
  /** Hears the number of bytes received so far. What it throws ends the download. */
  onReceived?: (received: number) => void
}

/**
 * Writes the body of a reply to a new file and returns the SHA-256 digest of what came. It never holds more than a few
 * pieces in memory. A download that fails or is cancelled leaves no file.
 */
export async function saveDownload(
  body: AsyncIterable<Uint8Array>,
  file: string,
  { signal, mode, onReceived }: DownloadOptions = {},
): Promise<string> {
  const hash = createHash('sha256')
  let received = 0
  async function* watch(chunks: AsyncIterable<Uint8Array>) {
    for await (const chunk of chunks) {
      hash.update(chunk)
      received += chunk.length
      onReceived?.(received)
      yield chunk
    }
  }
  await rm(file, { force: true }) // an old file would keep its own rights
  const output = createWriteStream(file, { mode, flush: true })
  try {
    await pipeline(body, watch, output, { signal })
  } catch (error) {
    await finished(output).catch(() => {}) // it may only now be opened, and the file made
    await rm(file, { force: true })
    // All that Node says of a connection that was cut.
    if (error instanceof TypeError && error.message === 'terminated') {
      throw new Error('The download was cut off. Try again.', { cause: error })
    }
    throw error
  }
  return hash.digest('hex')
}

/** Far more than any list of downloads needs. */
const LARGEST_LIST = 2 ** 20

/** What a server tells of its downloads. One that sends without end is refused, before that fills the memory. */
export async function readDownloadList({ body }: Response): Promise<unknown> {
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of body ?? []) {
    size += chunk.length
    if (size > LARGEST_LIST) throw new Error('The server’s list of downloads is too large.')
    chunks.push(chunk)
  }
  return JSON.parse(Buffer.concat(chunks).toString())
}
