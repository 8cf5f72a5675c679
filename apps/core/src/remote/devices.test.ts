/*
 * Lets devices pair and then use the app from outside, over two ways into one core: app.ask and
 * app.read speak as the computer itself, elsewhere as another one through the remote app. An offer
 * is started on the first way and claimed on the second, and the device token from the claim goes
 * along as bearer with what the device asks next. Where a connection or a port matters, a test
 * listens on a real one. The last test checks only the order of addresses.
 */
import { execFileSync } from 'node:child_process'
import { readdir } from 'node:fs/promises'
import { request } from 'node:http'
import { PairClaim, type PairClaimResult, type PairingOffer } from '@orvenix/model/devices'
import { expect, onTestFinished, vi } from 'vitest'
import { test, type TestApp } from '../../../../tests/served-routes.ts'
import { createRemoteApp, listen } from '../server.ts'
import { endpointsOf } from './endpoints.ts'

/** Asks as another computer does. */
function elsewhere({ core }: TestApp) {
  // Made on the same core as the app, so an offer or a removal made there counts here at once.
  // Without a token the header is still sent, with nothing after Bearer; an origin is sent only
  // when given.
  const remote = createRemoteApp(core)
  return (
    path: string,
    { token = '', method = 'GET', json = undefined as unknown, host = 'localhost:47820', origin = '' } = {},
  ) =>
    remote.request(path, {
      method,
      body: json === undefined ? undefined : JSON.stringify(json),
      headers: { host, authorization: `Bearer ${token}`, ...(origin && { origin }) },
    })
}

test('a device gets in with the code that is shown, once, until it is shut out', async ({ app }) => {
  const ask = elsewhere(app)
  const offer = () => app.read('/v1/devices/pair/start', { method: 'POST' }) as Promise<PairingOffer>
  const claim = (pairingToken: string) =>
    ask('/v1/devices/pair/claim', { method: 'POST', json: { pairingToken, label: 'Phone' } })

  const emit = vi.spyOn(app.core.events, 'emit')
  const first = await offer()
  for (let tries = 0; tries < 5; tries++) expect((await claim('AAAA-AAAA')).status).toBe(401)
  // The right token fails as well: five wrong guesses have ended the offer itself, which the event
  // tells with that offer's expiresAt.
  expect((await claim(first.pairingToken)).status).toBe(401) // guessed too often
  expect(emit).toHaveBeenCalledWith({ topic: 'device.offer_ended', expiresAt: first.expiresAt })

  const { code, pairingToken } = await offer()
  // Typed as people do: a code ABCDEFGH would go out as "abcd EFGH" and must still match.
  const paired = await claim(`${code.slice(0, 4).toLowerCase()} ${code.slice(4)}`)
  const { deviceToken, device } = (await paired.json()) as PairClaimResult
  // Code and pairing token belong to one offer, so a claim with the one uses up the other.
  expect((await claim(pairingToken)).status).toBe(401) // used up
  await app.ask('/v1/devices/pair/cancel', { method: 'POST' })

  expect((await ask('/projects', { token: deviceToken })).status).toBe(200)
  expect(await (await ask('/v1/devices/me', { token: deviceToken })).json()).toMatchObject({ label: 'Phone' })
  // The core's own token doesn't count from outside: 401, as for an unknown one. The 403 below are
  // for a device that is known but may not do this.
  expect((await ask('/projects', { token: app.core.token })).status).toBe(401)
  expect((await ask('/v1/devices', { token: deviceToken })).status).toBe(403)
  expect((await ask('/shutdown', { token: deviceToken, method: 'POST' })).status).toBe(403)
  const set = async (json: object) => (await ask('/settings', { token: deviceToken, method: 'PATCH', json })).status
  expect(await set({ ngspicePath: null })).toBe(200)
  expect(await set({ remote: { enabled: true, host: '0.0.0.0' } })).toBe(403)
  // A valid token doesn't help where the request names a foreign host or comes from a foreign
  // page.
  expect((await ask('/projects', { token: deviceToken, host: 'evil.example' })).status).toBe(421)
  expect((await ask('/projects', { token: deviceToken, origin: 'https://evil.example' })).status).toBe(403)
  // Without its first letter, so that both "token" and "deviceToken" would be found.
  expect(JSON.stringify(await app.read('/v1/devices'))).not.toContain('oken')

  const events = (await ask('/events', { token: deviceToken })).body!.getReader()
  // Waits for the first piece, so the stream is surely open when the device is removed; the next
  // read must then find its end.
  await events.read()
  await app.ask(`/v1/devices/${device.id}`, { method: 'DELETE' })
  expect((await events.read()).done).toBe(true)
  expect((await ask('/projects', { token: deviceToken })).status).toBe(401)
})

test.skipIf(process.platform !== 'linux')(
  'a full disk shuts no device out, and lets none in',
  async ({ app, onTestFinished: after }) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const ask = elsewhere(app)
    const { pairingToken } = await app.read('/v1/devices/pair/start', { method: 'POST' })
    const claim = { method: 'POST', json: { pairingToken, label: 'Phone' } }
    const { deviceToken: token } = (await (await ask('/v1/devices/pair/claim', claim)).json()) as PairClaimResult
    const { remote } = app.core
    await remote.serve(createRemoteApp(app.core))
    after(() => remote.close())
    const { server, port } = await listen(createRemoteApp(app.core), 0)
    server.close() // so this one is free
    // The colon after the size sets only the soft limit. The hard one stays, so the process may
    // raise its own again afterwards.
    const allowFilesOf = (size: string) => execFileSync('prlimit', ['--pid', `${process.pid}`, `--fsize=${size}:`])
    allowFilesOf('0')
    try {
      expect((await ask('/projects', { token })).status).toBe(200)
      const json = { remote: { enabled: true, host: '127.0.0.1', port } }
      expect((await app.ask('/settings', { method: 'PATCH', json })).status).toBe(500)
      expect(await remote.status()).toMatchObject({ enabled: false })
    } finally {
      // The limit holds for the whole process, so it has to go even when an expectation fails, or
      // later writes would fail too.
      allowFilesOf('unlimited')
    }
  },
)

test('what a device is still sending when it is shut out is not saved', async ({ app }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { server, port } = await listen(createRemoteApp(app.core), 0)
  onTestFinished(() => void server.close())
  const { pairingToken } = (await app.read('/v1/devices/pair/start', { method: 'POST' })) as PairingOffer
  const { deviceToken, device } = app.core.devices.claim(PairClaim.parse({ pairingToken, label: 'Phone' }))
  const project = await app.client.createProject('Lamp')
  // A plain request, because its body has to be sent in two halves with the removal of the device
  // between them.
  const upload = request(`http://127.0.0.1:${port}/projects/${project.id}/files/notes.txt`, {
    method: 'PUT',
    headers: { authorization: `Bearer ${deviceToken}` },
  })
  // Being cut off may show as an error or as a response, and either will do. Without a listener,
  // the error would be thrown.
  const ended = new Promise((resolve) => upload.on('error', resolve).on('response', resolve))
  upload.write('half')
  // Only once the first half lies on the disk does the removal meet an upload that is under way.
  await vi.waitFor(async () => expect((await readdir(project.path)).join()).toContain('.part'))
  await app.ask(`/v1/devices/${device.id}`, { method: 'DELETE' })
  upload.end('whole')
  await ended
  await vi.waitFor(async () => expect((await readdir(project.path)).join()).not.toContain('.part'))
  expect(await readdir(project.path)).not.toContain('notes.txt')
})

test('whoever has no token yet can send little', async ({ app }) => {
  // Answered with 413 and not 401, so the size counts before the token is looked at.
  const json = { pairingToken: 'A'.repeat(5000), label: 'Phone' }
  expect((await elsewhere(app)('/v1/devices/pair/claim', { method: 'POST', json })).status).toBe(413)
})

test('the code on show ends after three minutes', async ({ app }) => {
  const { pairingToken } = (await app.read('/v1/devices/pair/start', { method: 'POST' })) as PairingOffer
  // The sum is worked out while the spy still calls the real clock; from then on the time stands
  // still 180,000 ms ahead.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3 * 60_000)
  const answer = await elsewhere(app)('/v1/devices/pair/claim', { method: 'POST', json: { pairingToken, label: 'X' } })
  vi.restoreAllMocks()
  expect(answer.status).toBe(401)
})

test('addresses are listed as devices should try them', () => {
  const at = (address: string, internal = false) => [{ address, internal, family: 'IPv4' } as never]
  const interfaces = { lo: at('127.0.0.1', true), eth0: at('192.168.1.5'), ts: at('100.101.1.2'), wan: at('8.1.1.1') }
  const tailscale = { ip: '100.101.1.2', dnsName: 'desk.tail.example', httpsEnabled: true, serve: { port: 443 } }
  const kinds = (listener: object) =>
    endpointsOf({ host: '0.0.0.0', port: 1, preferred: null, tailscale, ...listener }, interfaces).map(
      ({ kind }) => kind,
    )
  // Four interfaces give five entries, as the tailscale address is listed twice, first for HTTPS.
  // The preferred kind below moves to the front and leaves the others in their order.
  expect(kinds({})).toEqual(['tailscale-https', 'tailscale', 'lan', 'other', 'loopback'])
  expect(kinds({ preferred: 'lan', tailscale: null })).toEqual(['lan', 'tailscale', 'other', 'loopback'])
  expect(kinds({ host: '127.0.0.1', tailscale: null })).toEqual(['loopback'])
})
