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
  const [start = '', ...rest] = text.split(new RegExp(`${mark}\\d+`))
  function* pieces() {
    yield start
    for (const [index, after] of rest.entries()) {
      const file = files[index]!
      for (let at = 0; at < file.length; at += PIECE) yield file.toString('base64', at, at + PIECE)
      yield after
    }
  }
  const body = Readable.toWeb(Readable.from(pieces(), { objectMode: false })) as ReadableStream
  return new Response(body, { headers: { 'content-type': 'application/json' } })
}
