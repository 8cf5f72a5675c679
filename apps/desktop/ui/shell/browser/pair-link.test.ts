import { expect, test } from 'vitest'
import { PairingRefusedError } from '../../../data/connection/pairing.ts'
import { browserTarget } from './browser-target.ts'
import { browserLabel, describeClaimFailure, parsePairLink } from './pair-link.ts'

test.each([
  ['http:', '?host=http://10.0.0.2:47820', '#token=abc', 'http://10.0.0.2:47820 abc'],
  ['https:', '?host=https%3A%2F%2FDesk.Example%3A443%2Fx%3Fy%23z', '#token=%20abc%20', 'https://desk.example abc'],
  ['http:', '', '#token=abc', 'missing-host'],
  ['http:', '?host=desk:47820', '#token=abc', 'invalid-host'],
  ['http:', '?host=desk', '#token=abc', 'invalid-host'],
  ['http:', '?host=http://ada:secret@desk', '#token=abc', 'invalid-host'],
  ['https:', '?host=http://desk', '#token=abc', 'insecure-host'],
  ['http:', '?host=http://desk', '', 'missing-token'],
  ['http:', '?host=http://desk', '#token=%20', 'missing-token'],
])('on a page over %s the link %s%s gives %s', (pageProtocol, search, hash, expected) => {
  const link = parsePairLink({ search, hash, pageProtocol })
  expect(link.ok ? `${link.host} ${link.token}` : link.reason).toBe(expected)
})

const saved = { host: 'http://desk', deviceToken: 't', coreName: 'desk', coreId: null, deviceId: '', pairedAt: '' }
test.each([
  ['/pair?host=x', 'pair'],
  ['/pair//#token=x', 'pair'],
  ['/pair', 'none'],
  ['/?core=http://127.0.0.1:1&token=t', 'query'],
  ['/?core=http://127.0.0.1:1', 'saved'],
  ['/', 'saved'],
])('%s shows "%s"', (address, kind) => {
  expect(browserTarget(new URL(address, 'http://desk') as unknown as Location, saved).kind).toBe(kind)
})

const WEBKIT = 'AppleWebKit/605.1.15 (KHTML, like Gecko)'
test.each([
  [`Mozilla/5.0 (Windows NT 10.0) ${WEBKIT} Chrome/140.0 Safari/537.36 Edg/140.0`, 'Edge on Windows'],
  [`Mozilla/5.0 (Linux; Android 16) ${WEBKIT} Chrome/140.0 Mobile Safari/537.36`, 'Chrome on Android'],
  [`Mozilla/5.0 (iPhone; CPU iPhone OS 19 like Mac OS X) ${WEBKIT} Version/19 Safari/604.1`, 'Safari on iPhone'],
  ['curl', 'Browser'],
])('%s is called %s', (agent, label) => expect(browserLabel(agent)).toBe(label))

test.each([
  [new PairingRefusedError('This code is wrong.', 401), 'did not accept this code'],
  [new PairingRefusedError('The disk is full.', 500), 'The computer refused: The disk is full.'],
  [new Error('Failed to fetch'), 'Could not reach http://desk from this page (Failed to fetch).'],
])('%s is explained', (error, text) => expect(describeClaimFailure(error, 'http://desk')).toContain(text))
