import { messageOf } from '@orvenix/common/message-of'
import { PairingOffer, RemoteStatus, webPairLink } from '@orvenix/model/devices'
import type * as z from 'zod'
import { runningOwner } from '../base/home-owner.ts'

/**
 * Asks the core service that runs on one of these homes for a code, and gives the address that a browser on another
 * computer opens with it.
 */
export async function pairLink(homes: string[]): Promise<string> {
  const owner = homes.map(runningOwner).find(Boolean)
  if (!owner) throw new Error('Start the application first: no core service is running.')
  const ask = async <T>(method: string, path: string, schema: z.ZodType<T>): Promise<T> => {
    const headers = { authorization: `Bearer ${owner.token}` }
    const answer = await fetch(`http://127.0.0.1:${owner.port}${path}`, { method, headers }).catch((error: unknown) => {
      throw new Error(`The core service doesn’t answer: ${messageOf(error)}`, { cause: error })
    })
    return schema.parse(await answer.json())
  }
  const { enabled } = await ask('GET', '/v1/remote', RemoteStatus)
  if (!enabled) throw new Error('Allow phones to connect first: Settings, Remote access.')
  const link = webPairLink(await ask('POST', '/v1/devices/pair/start', PairingOffer))
  if (!link) throw new Error('This computer has no address on a network.')
  return link
}
