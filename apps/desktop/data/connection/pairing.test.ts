/*
 * Runs the pairing claim against `fetch` functions handed in as an option, so that nothing goes
 * over the network. One checks the request before it answers, one returns a refusal, and one stays
 * silent until its signal aborts.
 */
import { expect, test } from 'vitest'
import { claimPairing } from './pairing.ts'

const options = { label: 'Firefox', platform: 'web' as const }

test('a claim takes no token along and gives one back', async () => {
  const device = { id: 'd', label: 'Firefox', platform: 'web', createdAt: '2027-01-01T00:00:00Z', lastSeenAt: null }
  const answer = { deviceToken: 'secret', device, core: { name: 'Desk', version: '1.0.0', platform: 'linux' } }
  const claimed = claimPairing('http://desk:47832/', 'code', {
    ...options,
    async fetch(url, init) {
      // The base URL ends in a slash, which is cut off before the path is appended.
      expect(url).toBe('http://desk:47832/v1/devices/pair/claim')
      expect(init).toMatchObject({ method: 'POST', headers: { 'content-type': 'application/json' } })
      expect(init?.body).toBe('{"pairingToken":"code","label":"Firefox","platform":"web"}')
      return Response.json(answer)
    },
  })
  expect(await claimed).toEqual(answer)
})

// The reason is `error` itself or its `message`; a body that isn't JSON leaves only the status to
// tell.
test.each([
  [Response.json({ error: 'This code has expired.' }, { status: 401 }), 'This code has expired.'],
  [Response.json({ error: { code: 'x', message: 'Wrong.' } }, { status: 401 }), 'Wrong.'],
  [new Response('<html>', { status: 401 }), 'pairing failed (401)'],
])('a refusal keeps its reason', async (response, message) => {
  const claim = claimPairing('http://desk', 'code', { ...options, fetch: async () => response })
  await expect(claim).rejects.toMatchObject({ name: 'PairingRefusedError', status: 401, message })
})

test('a computer that does not answer is given up', async () => {
  // Only the abort settles this promise: were the signal not passed on, the test would hang.
  const fetch = (_url: unknown, init?: RequestInit) =>
    new Promise<Response>((_resolve, reject) => {
      init?.signal?.addEventListener('abort', () => reject(init.signal?.reason as Error))
    })
  await expect(claimPairing('http://desk', 'code', { ...options, fetch, timeoutMs: 5 })).rejects.toMatchObject({
    name: 'AbortError',
  })
})
