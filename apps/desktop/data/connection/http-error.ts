import { messageOf } from '@orvenix/common/message-of'
import { errorMessage, errorPayload } from './error-help.ts'

/** The core service answered, but refused or failed. */
export class CoreHttpError extends Error {
  override readonly name = 'CoreHttpError'
  readonly status: number
  /** What the call was about: the route with its query, or the project's file. */
  readonly path: string
  /** The answer's own text. */
  readonly rawMessage: string
  /** For programs, such as "cloud_signed_out". */
  readonly code?: string

  constructor(status: number, path: string, rawMessage: string) {
    super(errorMessage(rawMessage, { status }))
    this.status = status
    this.path = path
    this.rawMessage = rawMessage
    this.code = errorPayload(rawMessage).code
  }
}

/** The core service gave no answer: it isn't running, or the way to it is interrupted. */
export class NoAnswerError extends Error {
  readonly rawMessage: string

  constructor(cause: unknown) {
    super(errorMessage(cause), { cause })
    this.rawMessage = messageOf(cause)
  }
}

/**
 * Whether something can't be shown because it couldn't be read. What was answered before stays in sight while the core
 * service gives no answer, for that passes; any other failure counts at once.
 */
export const isUnreadable = ({ data, error }: { data: unknown; error: Error | null }): boolean =>
  error !== null && !(data !== undefined && error instanceof NoAnswerError)

/** What the core service or its tool says is wrong; undefined when neither has said anything. */
export function knownReason(error: Error | null): string | undefined {
  if (error instanceof CoreHttpError) return errorPayload(error).message
  return error?.constructor === Error ? error.message : undefined // others are of the page's own making
}

/** Others have saved the file that was to be replaced, also when another program did so at the very moment of writing. */
export const hasChangedMeanwhile = (error: unknown): boolean =>
  error instanceof CoreHttpError && (error.status === 412 || error.code === 'file_changed')

export const isMissing = (error: unknown): boolean => error instanceof CoreHttpError && error.status === 404

/** What is being read; null when there is no such thing. */
export async function existing<T>(reading: Promise<T>): Promise<T | null> {
  try {
    return await reading
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
}
