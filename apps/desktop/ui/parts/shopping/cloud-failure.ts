import { messageOf } from '@orvenix/common/message-of'
import { CoreHttpError } from '../../../data/connection/http-error.ts'

/** Whether the account has been signed out: then the screen asks to sign in, rather than telling of a failure. */
export const isCloudSignedOut = (failure: unknown): boolean =>
  failure instanceof CoreHttpError && failure.status === 401 && failure.code === 'cloud_signed_out'

/** What the core service refuses comes explained. */
export const cloudErrorMessage = (failure: unknown): string => messageOf(failure)
