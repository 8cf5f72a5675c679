import { messageOf } from '@orvenix/common/message-of'
import * as z from 'zod'
import { Refusal } from './refusal.ts'

/** The record that a file of a project holds as JSON. Somebody may have damaged it by hand, so the refusal names it. */
export function recordIn<T>(path: string, data: Uint8Array, schema: z.ZodType<T>): T {
  try {
    return schema.parse(JSON.parse(new TextDecoder().decode(data)))
  } catch (error) {
    const reason = error instanceof z.ZodError ? z.prettifyError(error) : messageOf(error)
    throw new Refusal(422, 'invalid_file', `${path} can't be read: ${reason}`)
  }
}

/** The same where a damaged file counts as none. */
export function soundRecord<T>(data: Uint8Array, schema: z.ZodType<T>): T | undefined {
  try {
    return schema.safeParse(JSON.parse(new TextDecoder().decode(data))).data
  } catch {
    return undefined
  }
}
