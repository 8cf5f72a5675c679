import { type Changes, withChanges } from '@orvenix/common/changes'
import type { CoreEvent } from '@orvenix/model/events'
import { Settings } from '@orvenix/model/settings'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { nullHost } from '../../../bridge/contract/app-host.ts'
import { RemoteBadge, RemoteSection } from './remote-section.tsx'

const DEVICE = { id: 'd', label: 'Phone', platform: 'ios', createdAt: '2027-01-01T00:00:00Z', lastSeenAt: null }
const lan = { host: '192.168.1.5', port: 47820, kind: 'lan', iface: 'eth0', default: true }
const offerEnd = new Date(Date.now() + 180_000).toISOString()
const tailscale = { ...lan, host: '100.64.0.7', kind: 'tailscale', default: false }

/** A core service whose remote access is on, with one paired phone. */
function openComputer(host = nullHost) {
  let settings = Settings.parse({ remote: { enabled: true, relayUrl: 'wss://relay.example' } })
  const changes: unknown[] = []
  const core = coreThat((request, body) => {
    if (request === 'PATCH /settings') {
      const change = body as Changes<Settings>
      changes.push(change)
      if (change.remote?.port === 80) {
        return Response.json({ error: { code: 'port_closed', message: 'Port 80 is taken.' } }, { status: 409 })
      }
      settings = withChanges(settings, change)
    }
    const { enabled, host, port } = settings.remote
    if (request.endsWith('/settings')) return settings
    if (request === 'GET /v1/remote') {
      return { enabled, host, port, setting: settings.remote, endpoints: [lan, tailscale], relay: null }
    }
    if (request === 'GET /v1/devices') return [DEVICE]
    if (request === 'DELETE /v1/devices/d') return Response.json({ error: 'The disk is full.' }, { status: 500 })
    if (request === 'POST /v1/devices/pair/start') {
      return {
        pairingToken: 't',
        code: 'ABCD-EFGH',
        expiresAt: offerEnd,
        endpoints: [lan],
        url: 'orvenix://pair',
        coreName: 'Desk',
      }
    }
    return null
  }, host)
  return { ...core, changes }
}

const button = (name: string) => page.getByRole('button', { name, exact: true })

test('each change is sent at once and alone, and a refused one says why', async () => {
  const { changes, options } = openComputer()
  await render(<RemoteSection />, options)
  const port = page.getByRole('textbox', { name: 'Port' })
  await expect.element(port).toHaveValue('47820')
  expect(await seriousProblems()).toEqual([])

  await userEvent.fill(port, '65536')
  await userEvent.tab()
  await expect.element(port).toHaveValue('47820')
  await userEvent.fill(port, '80')
  await userEvent.tab()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Port 80 is taken.')
  await expect.element(port).toHaveValue('47820')

  await button('+1 more').click()
  await button('Make default').click()
  await expect.element(page.getByRole('combobox')).toHaveValue('tailscale')
  await page.getByRole('checkbox', { name: 'Allow phones to connect' }).click()
  await expect.element(button('Pair a device')).toBeDisabled()
  expect(changes).toEqual([
    { remote: { port: 80 } },
    { remote: { preferredEndpointKind: 'tailscale' } },
    { remote: { enabled: false } },
  ])

  await button('Revoke Phone').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('The disk is full.')
})

test('nothing is said of how this computer is reached until that is known', async () => {
  const { options } = coreThat((request) => {
    if (request === 'GET /v1/remote') return Response.json({ error: 'The disk is full.' }, { status: 500 })
    return request.endsWith('/settings') ? Settings.parse({ remote: { enabled: true } }) : []
  })
  const { container } = await render(
    <>
      <RemoteBadge />
      <RemoteSection />
    </>,
    options,
  )
  await expect.element(page.getByRole('alert')).toHaveTextContent('The disk is full.')
  expect(container.textContent).not.toMatch(/^off|No network address|There is none here/)
})

test('a code is shown until a device has come in with it', async () => {
  const copyText = vi.fn<(text: string) => Promise<void>>(async () => {})
  const { client, requests, options } = openComputer({ ...nullHost, copyText })
  let tell = (_event: CoreEvent) => {}
  vi.spyOn(client, 'subscribe').mockImplementation((topics, onEvent) => {
    expect(topics).toEqual(['device.*'])
    tell = onEvent
    return { close() {}, lastEventId: undefined, status: 'open', attempt: 0 }
  })
  await render(<RemoteSection />, options)
  await button('Pair a device').click()
  await expect.element(page.getByText('ABCD-EFGH')).toBeVisible()
  await expect.element(page.getByRole('img', { name: 'Pairing QR code' })).toBeVisible()
  expect(await seriousProblems()).toEqual([])
  await button('Copy web link').click()
  await expect.element(button('Copied')).toBeVisible()
  expect(copyText).toHaveBeenCalledWith('http://192.168.1.5:47820/pair?host=http%3A%2F%2F192.168.1.5%3A47820#token=t')

  tell({ topic: 'device.revoked', deviceId: 'x', ts: 1 })
  tell({ topic: 'device.offer_ended', expiresAt: '2027-01-01T00:00:00Z', ts: 1 }) // an earlier one
  await expect.element(page.getByText(/^Expires in/)).toBeVisible()
  tell({ topic: 'device.offer_ended', expiresAt: offerEnd, ts: 1 })
  await expect.element(page.getByText(/^This code no longer works/)).toBeVisible()
  tell({ topic: 'device.paired', deviceId: 'e', label: 'Tablet', ts: 2 })
  await expect.element(page.getByText('Tablet is paired')).toBeVisible()
  await button('Done').click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  await expect.poll(() => requests).toContain('POST /v1/devices/pair/cancel')
})
