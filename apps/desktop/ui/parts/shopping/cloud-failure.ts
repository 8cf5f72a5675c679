import { CLOUD_DOMAIN } from '@orvenix/common/addresses'
import { messageOf } from '@orvenix/common/message-of'
import { CoreHttpError } from '../../../data/connection/http-error.ts'

/** Whether the account has been signed out: then the screen asks to sign in, rather than telling of a failure. */
export const isCloudSignedOut = (failure: unknown): boolean =>
  failure instanceof CoreHttpError && failure.status === 401 && failure.code === 'cloud_signed_out'

/** What the core service refuses comes explained. */
export const cloudErrorMessage = (failure: unknown): string => messageOf(failure)

/** For a core service that has no way to the cloud at all, and doesn't say why. */
export const NO_CLOUD = `This build of Tallvine has no ${CLOUD_DOMAIN} client.`
