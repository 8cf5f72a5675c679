import { isPartMissing, messageOf } from '@orvenix/common/message-of'

/** Writes a failure to the log. Its last line says what happened: the host shows that one when this program ends. */
export function logError(error: unknown): void {
  // What the system refuses, such as room on a full disk, is no fault of this program: its stack helps nobody.
  if (error instanceof Error && (!('code' in error) || isPartMissing(error.message))) console.error(error)
  console.error(messageOf(error))
}
