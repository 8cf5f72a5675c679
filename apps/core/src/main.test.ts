import { expect } from 'vitest'
import { test } from '../../../tests/core.ts'

test('answers a page from its file address, and asks for the token on all routes but /health', async ({ core }) => {
  const ask = (path: string, headers = {}) => fetch(core.url + path, { headers: { origin: 'null', ...headers } })
  const answers = await Promise.all([
    ask('/health'),
    ask('/settings'),
    ask('/settings', { authorization: `Bearer ${core.token}` }),
    ask('/settings', { authorization: `Bearer ${core.token.slice(1)}` }),
    ask(`/settings?token=${core.token}`),
    ask('/events?token=wrong'),
  ])
  expect(answers.map((answer) => answer.status)).toEqual([200, 401, 200, 401, 401, 401])
  for (const answer of answers) expect(answer.headers.get('access-control-allow-origin')).toBe('null')

  const website = await fetch(`${core.url}/health`, { headers: { origin: 'https://example.com' } })
  expect(website.headers.has('access-control-allow-origin')).toBe(false)
})
