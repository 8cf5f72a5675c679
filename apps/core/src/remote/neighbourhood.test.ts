/*
 * Checks which Host headers name this computer and which page origins count as near, against the
 * real host name and interfaces.
 */
import { hostname } from 'node:os'
import { expect, test } from 'vitest'
import { Neighbourhood } from './neighbourhood.ts'

const near = new Neighbourhood()

test.each([
  ['localhost:47820', true],
  ['127.0.0.1', true],
  [`${hostname().toUpperCase()}.local:47820`, true],
  ['rebound.example:47820', false],
  ['', false],
])('a request for "%s" is meant for this computer: %s', async (host, own) => {
  expect(await near.isOwnHost(host)).toBe(own)
})

// "192.168.7.7.website.example" only begins like a private address, and "null", which browsers
// send for opaque origins, doesn't parse as a URL.
test.each([
  ['http://192.168.7.7:47820', true],
  ['http://[fd00::5]:47820', true],
  ['http://bench:47820', true],
  ['https://website.example', false],
  ['http://8.8.8.8', false],
  ['http://192.168.7.7.website.example', false],
  ['null', false],
])('a page from %s may ask: %s', async (origin, may) => {
  expect(await near.isNearPage(origin)).toBe(may)
})
