import { messageOf } from '@orvenix/common/message-of'
import { ZodError } from 'zod'
import { errorPayload } from '../../data/connection/error-help.ts'
import { CoreHttpError } from '../../data/connection/http-error.ts'

/** What a failure around cases and assemblies says to the user. */
export function enclosureErrorMessage(error: unknown): string {
  if (error instanceof ZodError) {
    const [issue] = error.issues
    return `Check ${issue?.path.join(' → ') || 'enclosure settings'}: ${issue?.message || 'enter a valid value'}`
  }
  const message = answeredMessage(error) ?? messageOf(error)
  return message.includes('PCB bridge unreachable')
    ? 'The PCB editing service is not connected. Connect the Tallvine PCB backend before editing the board. Your saved PCB was preserved.'
    : message
}

/** The core service's own words, when its answer holds some. */
function answeredMessage(error: unknown): string | undefined {
  if (!(error instanceof CoreHttpError)) return undefined
  const { message, raw } = errorPayload(error.rawMessage)
  return message === raw ? undefined : message
}
