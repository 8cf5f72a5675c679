import { PairClaim, TailscaleServeInput } from '@orvenix/model/devices'
import { Hono } from 'hono'
import type { Core } from '../core.ts'
import { type Env, jsonBody, STRANGERS_LIMIT } from '../base/request.ts'

/** For who sits at the computer: which devices may come in, and by which way. */
export const deviceRoutes = ({
  devices,
  remote,
  signIn,
  visitors,
}: Pick<Core, 'devices' | 'remote' | 'signIn' | 'visitors'>) =>
  new Hono<Env>()
    .get('/v1/devices', (c) => c.json(devices.list()))
    .post('/v1/devices/pair/start', async (c) => c.json(devices.offer(await remote.endpoints())))
    .post('/v1/devices/pair/cancel', (c) => {
      devices.withdrawOffer()
      return c.body(null, 204)
    })
    .delete('/v1/devices/:id', (c) => {
      // In its browser the account's own pages may be open, where people are invited. Which browser that is nobody knows.
      visitors.forgetOwn() // first: should it fail, the device is still there to be shut out
      devices.revoke(c.req.param('id'))
      signIn.renewBrowserKey()
      return c.body(null, 204)
    })
    .get('/v1/remote', async (c) => c.json(await remote.status()))
    .post('/v1/remote/tailscale-serve', async (c) => {
      const { enabled } = await jsonBody(c, TailscaleServeInput)
      return c.json(await remote.serveThroughTailscale(enabled))
    })

/** The one answer from elsewhere that needs no token, but the code that the computer shows. */
export const pairingRoutes = ({ devices }: Pick<Core, 'devices'>) =>
  new Hono<Env>().post('/v1/devices/pair/claim', async (c) =>
    c.json(devices.claim(await jsonBody(c, PairClaim, STRANGERS_LIMIT))),
  )
