import { counted } from '@orvenix/common/counted'
import * as z from 'zod'

/** Text of `min` to `max` UTF-16 units. (zod's own `.min` and `.max` count code points.) */
export const text = (min: number, max = Infinity) =>
  z.string().refine((value) => value.length >= min && value.length <= max, { error: lengthRule(min, max) })

function lengthRule(min: number, max: number): string {
  if (max === Infinity) return `Use at least ${counted(min, 'character')}`
  return min === 0 ? `Use at most ${max} characters` : `Use ${min} to ${max} characters`
}

export const someText = text(1)

/** An ISO 8601 time in UTC with seconds, such as "2026-05-04T12:30:00Z". */
export const dateTime = z.iso.datetime()

export const uuid = z.uuid()

/** An absolute address of any scheme. */
export const url = z.url()

/** Identifies sources, instances and connections of an assembly. Case matters. */
export const Id = z.string().regex(/^[A-Za-z0-9][A-Za-z0-9_-]{0,79}$/)

/** A SHA-256 digest in lower-case hexadecimal digits. */
export const Hash = z.string().regex(/^[a-f0-9]{64}$/)

/** A whole number of things. */
export const count = z.int().min(0)

/** Any JSON value, which may also be absent. (`z.json()` would walk through all of it.) */
export const anyJson = z.unknown().optional()

export const point = z.object({ x: z.number(), y: z.number() })
