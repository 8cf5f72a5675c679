import type { CoreEndpoint, RemoteStatus, TailscaleState } from '@orvenix/model/devices'
import type { EndpointKind } from '@orvenix/model/endpoints'
import type { RemoteSettings } from '@orvenix/model/settings'
import { expect, test } from 'vitest'
import { durationLabel, relative } from './durations.ts'
import { canBecomeDefault, endpointLabel, preferableKinds, unreachableReason } from './endpoint-labels.ts'
import { relayHostLabel, relayPresentation } from './relay.ts'
import { portIn, tailscaleDetail } from './remote-labels.ts'

const MINUTE = 60_000
const endpoint = (kind: EndpointKind, rest: Partial<CoreEndpoint> = {}): CoreEndpoint => ({
  kind,
  host: '100.64.0.7',
  port: 47820,
  iface: 'eth0',
  default: false,
  ...rest,
})

test.each<[string, Partial<CoreEndpoint>]>([
  ['https://desk.example', { scheme: 'https', host: 'desk.example', port: 443 }],
  ['https://[fd00::1]:8443', { scheme: 'https', host: 'fd00::1', port: 8443 }],
  ['desk:47820', { hostname: 'desk' }],
  ['100.64.0.7:47820', {}],
])('an address reads %s', (label, rest) => expect(endpointLabel(endpoint('other', rest))).toBe(label))

test.each<[string, EndpointKind[], string]>([
  ['127.0.0.1', ['loopback', 'tailscale-https'], 'none'],
  ['LOCALHOST', ['loopback'], 'bound to LOCALHOST'],
  ['0.0.0.0', [], 'No network address found'],
  ['0.0.0.0', ['loopback'], 'only address on offer is loopback'],
  ['0.0.0.0', ['loopback', 'lan'], 'none'],
])('why phones can’t reach %s with %j: %s', (host, kinds, reason) => {
  const endpoints = kinds.map((kind) => endpoint(kind))
  expect(unreachableReason({ host }, endpoints) ?? 'none').toContain(reason)
})

test('this machine’s own address can’t be preferred; what was chosen stays among the kinds', () => {
  const endpoints = [endpoint('lan', { default: true }), endpoint('loopback'), endpoint('tailscale')]
  expect(preferableKinds(endpoints, null)).toEqual(['tailscale', 'lan'])
  expect(preferableKinds([], 'tailscale')).toEqual(['tailscale'])
  expect(endpoints.map((each) => canBecomeDefault(each, null))).toEqual([false, false, true])
  expect(canBecomeDefault(endpoint('tailscale'), 'tailscale')).toBe(false)
})

const now = Date.parse('2027-01-01T12:00:00Z')
const connected = { connected: true, url: 'wss://eu.tallvine.example/dial' }
test.each<[RemoteStatus['relay'], Partial<RemoteSettings>, string, string, string | undefined]>([
  [undefined, { relay: 'off' }, 'unsupported', 'There is none here', undefined],
  [connected, { relay: 'off' }, 'off', 'Off.', 'auto'],
  [null, { relay: 'auto' }, 'connecting', 'Waiting for a tallvine.example sign-in', 'off'],
  [null, {}, 'off', 'Not configured.', undefined],
  [{ ...connected, since: '2027-01-01T10:30:00Z' }, { relay: 'auto' }, 'connected', 'anywhere · up 1h 30m.', 'off'],
  [{ ...connected, since: '2027-01-01T13:00:00Z' }, {}, 'connected', 'anywhere.', undefined],
  [{ connected: false, url: '', lastError: 'refused' }, {}, 'connecting', 'Not connected · refused', undefined],
  [{ connected: false, url: '' }, {}, 'connecting', 'Not connected · Connecting…', undefined],
])('the relay %j with %j', (relay, setting, state, detail, next) => {
  const shown = relayPresentation(relay, setting, now)
  expect([shown.state, shown.detail, shown.action?.next]).toEqual([state, expect.stringContaining(detail), next])
})

test.each([
  [null, 'tallvine.example'],
  ['wss://EU.tallvine.example/dial', 'tallvine.example'],
  ['https://[fd00::1]:443/x', 'fd00::1'],
  ['ws://relay.example.org:80', 'relay.example.org'],
  ['my relay', 'my relay'],
])('the relay at %s is called %s', (url, label) => expect(relayHostLabel(url)).toBe(label))

test('times are told in whole units', () => {
  const lengths = [MINUTE - 1, MINUTE, 60 * MINUTE, 90 * MINUTE, 24 * 60 * MINUTE]
  expect(lengths.map(durationLabel)).toEqual(['<1m', '1m', '1h', '1h 30m', '1d'])
  const ago = (ms: number) => relative(new Date(now - ms).toISOString(), now)
  expect([-MINUTE, ...lengths].map(ago)).toEqual(['just now', 'just now', '1m ago', '1h ago', '1h ago', '1d ago'])
  expect(relative(null)).toBe('never')
})

test.each([
  ['80', 80],
  [' 65535 ', 65_535],
  ['65536', null],
  ['1.5', null],
  ['', null],
])('the port in "%s" is %s', (text, port) => expect(portIn(text)).toBe(port))

test.each<[string, Partial<TailscaleState> | null]>([
  ['not installed', null],
  ['is not connected', { dnsName: null }],
  ['MagicDNS is off', { dnsName: null, ip: '100.64.0.7' }],
  ['https://desk.example — reachable', { serve: { port: 443 } }],
  ['https://desk.example:8443 — reachable', { serve: { port: 8443 } }],
  ['certificates feature looks off', { httpsEnabled: false }],
  ['so phones reach desk.example over HTTPS', {}],
])('Tailscale: "%s"', (text, state) => {
  const tailscale = state && { ip: null, dnsName: 'desk.example', httpsEnabled: true, serve: null, ...state }
  expect(tailscaleDetail(tailscale)).toContain(text)
})
