import { Readable } from 'node:stream'
import type { HttpBindings } from '@hono/node-server'
import type { Context } from 'hono'
import * as z from 'zod'
import { Refusal } from './refusal.ts'

export type Env = { Bindings: Partial<HttpBindings> | undefined }

const MiB = 2 ** 20
export const FILE_LIMIT = 128 * MiB
export const PICTURE_LIMIT = 12 * MiB
export const AUDIO_LIMIT = 25 * MiB
const JSON_LIMIT = 8 * MiB
/** For those who needn't show who they are: a thousand requests at once take no memory to speak of. */
export const STRANGERS_LIMIT = 4096

/** The request's JSON body, checked and completed by the schema. No body at all reads as `{}`. */
export async function jsonBody<T>(c: Context<Env>, schema: z.ZodType<T>, limit = JSON_LIMIT): Promise<T> {
  return jsonText((await wholeBody(c, limit)).toString(), schema)
}

/** The same for a text that has come in another way, such as in a form. */
export const jsonText = <T>(text: string, schema: z.ZodType<T>): T => checked(parseJson(text), schema)

/** The fields of a plain form, which anybody may send. */
export async function formFields(c: Context<Env>): Promise<Record<string, string>> {
  return Object.fromEntries(new URLSearchParams((await wholeBody(c, STRANGERS_LIMIT)).toString()))
}

/** The file that a form sends under this name. */
export async function formFile(c: Context<Env>, name: string, limit: number): Promise<File> {
  const file = (await formParts(c, limit))[name]
  if (file instanceof File) return file
  throw new Refusal(400, 'invalid_args', `The form has no file "${name}".`)
}

/** The files and texts of a form. */
export async function formParts(c: Context<Env>, limit: number): Promise<Record<string, File | string>> {
  const headers = { 'content-type': c.req.header('content-type') ?? '' }
  const form = await new Response(new Uint8Array(await wholeBody(c, limit)), { headers }).formData().catch(() => null)
  return Object.fromEntries(form ?? [])
}

async function wholeBody(c: Context<Env>, limit: number): Promise<Buffer> {
  const chunks: Uint8Array[] = []
  for await (const chunk of bodyOf(c, limit)) chunks.push(chunk)
  return Buffer.concat(chunks)
}

/** The value as the schema completes it; a caller's mistake is named field by field. */
export function checked<T>(value: unknown, schema: z.ZodType<T>): T {
  const result = schema.safeParse(value)
  if (result.success) return result.data
  throw new Refusal(400, 'invalid_args', z.prettifyError(result.error))
}

/** The bytes of the request's body as they arrive. More than `limit` of them are refused, if possible before the first. */
export async function* bodyOf(c: Context<Env>, limit: number): AsyncGenerator<Uint8Array> {
  const most = limit < MiB ? `${limit / 1024} KiB` : `${limit / MiB} MiB`
  const tooLarge = () => new Refusal(413, 'too_large', `This is larger than the limit of ${most}.`)
  if (Number(c.req.header('content-length')) > limit) throw tooLarge()
  const body = c.env?.incoming ?? (c.req.raw.body && Readable.fromWeb(c.req.raw.body as never))
  if (!body) return
  let size = 0
  // Destroying a request that is refused half-way would close the connection before the sentence gets through.
  for await (const chunk of body.iterator({ destroyOnReturn: false }) as AsyncIterable<Uint8Array>) {
    size += chunk.length
    if (size > limit) throw tooLarge()
    yield chunk
  }
}

function parseJson(text: string): unknown {
  try {
    return text === '' ? {} : JSON.parse(text)
  } catch {
    throw new Refusal(400, 'invalid_args', 'The body of the request is no JSON text.')
  }
}
