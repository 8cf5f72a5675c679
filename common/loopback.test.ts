import { expect, test } from 'vitest'
import { isLoopback } from './loopback.ts'

test.each([
  ['http://LOCALHOST:47831', true],
  ['https://127.0.0.1/core', true],
  ['http://[::1]', true],
  ['http://localhost.example:80', false],
  ['http://localhost:80@example.com', false],
  ['http://10.0.0.2', false],
  ['ws://localhost', false],
])('%s is on this computer: %s', (url, expected) => expect(isLoopback(url)).toBe(expected))
