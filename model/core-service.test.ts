/*
 * Parses what the core service says of itself and the states of a sign-in, to pin down which
 * fields have defaults, which may be missing and which are required.
 */
import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { CoreHealth, DaemonHandshake } from './core-service.ts'
import { AuthState, DeviceCodeResponse } from './sign-in.ts'

const build = { version: '1.0.0', pid: 42, channel: 'public', authMode: 'local' }

test('a handshake names the loopback address by default and needs a real token', () => {
  // Sixteen characters are just enough for a token; the case below drops one.
  const handshake = { ...build, port: 4000, token: 'a'.repeat(16), startedAt: '' }
  expect(DaemonHandshake.parse(handshake)).toEqual({ ...handshake, host: '127.0.0.1' })
  expect(issues(DaemonHandshake, { ...handshake, token: 'a'.repeat(15) })).toEqual([
    'token: Use at least 16 characters',
  ])
})

test('an older core service says nothing of its relay, but always who it is', () => {
  const health = { ...build, ok: true, uptimeMs: 0.5, mcpSessions: 0, coreId: 'c1' }
  // The schema doesn't declare `parentPid`, so parsing drops it.
  expect(CoreHealth.parse({ ...health, parentPid: 1 })).toEqual(health)
  // The single issue is the missing `coreId`; the absent relay raises none.
  expect(issues(CoreHealth, { ...health, coreId: undefined })).toHaveLength(1)
})

test('a sign-in may be pending without its codes, and polls every 5 seconds unless told otherwise', () => {
  expect(issues(AuthState, { mode: 'tallvine', status: 'pending' })).toEqual([])
  const codes = { device_code: 'd', user_code: 'u', verification_uri: 'v', verification_uri_complete: 'w' }
  // No interval is given here, so the schema supplies it.
  expect(DeviceCodeResponse.parse({ ...codes, expires_in: 600 }).interval).toBe(5)
})
