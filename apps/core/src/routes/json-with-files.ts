import { randomUUID } from 'node:crypto'
import { Readable } from 'node:stream'

/** Without a rest in Base64. */
const PIECE = 3 * 2 ** 16

/**
 * Answers with a record that holds files as Base64. As one text, tens of megabytes would keep everybody else waiting: so they
 * are sent piece by piece.
 */
export function jsonWithFiles(make: (textOf: (file: Buffer) => string) => object): Response {
  const files: Buffer[] = []
  const mark = randomUUID()
  const text = JSON.stringify(make((file) => `${mark}${files.push(file)}`))
  // In turns a text and the number of the file after it: what was made first needn't stand first in the record.
  const parts = text.split(new RegExp(`${mark}(\\d+)`))
  function* pieces() {
    for (const [index, part] of parts.entries()) {
      const file = index % 2 === 1 ? files[Number(part) - 1] : undefined
      if (!file) yield part
      else for (let at = 0; at < file.length; at += PIECE) yield file.toString('base64', at, at + PIECE)
    }
  }
  const body = Readable.toWeb(Readable.from(pieces(), { objectMode: false })) as ReadableStream
  return new Response(body, { headers: { 'content-type': 'application/json' } })
}
