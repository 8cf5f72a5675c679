/*
 * Covers what passes between a core service and its paired devices: push tokens and registrations,
 * batches of notifications, pairing claims and endpoint addresses. The two sample tokens serve
 * several tests, and the phone's one is reused in the messages of a batch. Many cases sit right at
 * a limit, or one step beyond it.
 */
import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import {
  endpointBaseUrl,
  PairClaim,
  PairClaimResult,
  PushBatch,
  PushRegistration,
  pushTokenKindOf,
  RemoteStatus,
} from './devices.ts'

/**
 * Exactly 64 hexadecimal digits, in both cases.
 */
const apns = '0aF'.padEnd(64, '9')
/**
 * Both halves have their minimum length, so cutting one character leaves 19 before the colon and
 * the token fits neither service.
 */
const fcm = `${'a'.repeat(20)}:${'B'.repeat(40)}`

test.each([
  [apns, 'apns'],
  [fcm, 'fcm'],
  [apns.slice(1), null],
  [fcm.slice(1), null],
])('the push token %s belongs to %s', (token, kind) => expect(pushTokenKindOf(token)).toBe(kind))

test('a registration says which service its token belongs to', () => {
  const prefs = { onDone: true, onFailed: true, onNeedsInput: true, onJobs: false }
  const phone = { pushToken: fcm, platform: 'android' }
  // Without preferences, an empty object goes through their schema and gets each default; the
  // unknown key `later` is dropped.
  expect(PushRegistration.parse({ ...phone, later: 1 })).toEqual({ ...phone, tokenKind: 'fcm', prefs })
  // A stated kind wins over the token's form, so even "new" is accepted.
  expect(PushRegistration.parse({ ...phone, pushToken: 'new', tokenKind: 'fcm', prefs: { onJobs: true } })).toEqual({
    ...phone,
    pushToken: 'new',
    tokenKind: 'fcm',
    prefs: { ...prefs, onJobs: true },
  })
  expect(issues(PushRegistration, { ...phone, pushToken: 'new' })).toEqual([
    'pushToken: pushToken must be an APNs or FCM token',
  ])
})

const message = {
  to: fcm,
  tokenKind: 'fcm',
  title: 'Done',
  body: 'The board is routed.',
  data: { v: 1, kind: 'run.done', coreId: 'c', coreName: 'Desk' },
}

test.each<[string, object[], boolean]>([
  ['20 messages', Array.from({ length: 20 }, () => message), true],
  ['21 messages', Array.from({ length: 21 }, () => message), false],
  ['none', [], false],
  ['a title that is too long', [{ ...message, title: 'a'.repeat(81) }], false],
  ['a message that lives longer than a day', [{ ...message, ttl: 86_401 }], false],
])('a batch with %s', (_case, messages, valid) => expect(PushBatch.safeParse({ messages }).success).toBe(valid))

test('a claim without a platform comes from another device; the core service may be an older one', () => {
  expect(PairClaim.parse({ pairingToken: 't', label: 'Phone' })).toHaveProperty('platform', 'other')
  expect(issues(PairClaim, { pairingToken: 't', label: 'a'.repeat(81) })).toHaveLength(1)
  const device = { id: 'd', label: 'Phone', platform: 'ios', createdAt: '2026-05-04T12:30:00Z', lastSeenAt: null }
  const core = { name: 'Desk', version: '1.0.0', platform: 'linux' }
  // Neither `via` nor `coreId` is given, and both may be missing.
  expect(issues(PairClaimResult, { deviceToken: 't', device, core })).toEqual([])
  expect(issues(RemoteStatus, { enabled: false, setting: {}, endpoints: [] })).toEqual([])
})

// Only HTTPS on 443 loses its port; HTTP keeps even 80. A colon in the host marks an IPv6 address,
// which needs brackets, and a missing scheme means HTTP.
test.each([
  [{ host: 'desk.net.test', port: 443, scheme: 'https' }, 'https://desk.net.test'],
  [{ host: 'desk.net.test', port: 8443, scheme: 'https' }, 'https://desk.net.test:8443'],
  [{ host: '10.0.0.1', port: 80, scheme: 'http' }, 'http://10.0.0.1:80'],
  [{ host: 'fd7a::1', port: 47820 }, 'http://[fd7a::1]:47820'],
] as const)('the address of %j is %s', (endpoint, address) => expect(endpointBaseUrl(endpoint)).toBe(address))
