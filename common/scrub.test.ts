import { expect, test } from 'vitest'
import { scrubBreadcrumb, scrubEvent } from './scrub.ts'

test.each([
  ['GET http://127.0.0.1:4020/files?token=abc&name=a', 'GET http://127.0.0.1:4020/files?token=[Filtered]&name=a'],
  ['sent "Bearer abc.def+/=" twice', 'sent "Bearer [Filtered]" twice'],
  ['Incorrect key sk-proj-a1_b2-c3d4, password=hunter2;', 'Incorrect key sk-[Filtered], password=[Filtered];'],
  ['Cannot read /home/ada/lamp/orvenix.json', 'Cannot read [project]/orvenix.json'],
  ['in C:\\Users\\ada\\circuit.routed.tsx:12', 'in [project]/circuit.routed.tsx:12'],
  ['in lamp/orvenix.json', 'in lamp/orvenix.json'],
  ["open '/home/ada/Orvenix Projects/Acme secret/orvenix.json'", "open '[project]/orvenix.json'"],
  ['open D:\\Customers\\Acme secret\\Acme 2.kicad_pcb:12', 'open [project]/*.kicad_pcb:12'],
  [
    "mkdir 'C:\\Users\\Ada Holm\\Orvenix Projects\\Acme\\a.md'",
    "mkdir 'C:\\Users\\[user]\\Orvenix Projects\\[project]\\a.md'",
  ],
  ['open /Users/ada/.config/orvenix/core.json', 'open /Users/[user]/.config/orvenix/core.json'],
])('%s', (message, scrubbed) => {
  expect(scrubEvent({ message, exception: { values: [{ value: message }] } })).toEqual({
    message: scrubbed,
    exception: { values: [{ value: scrubbed }] },
  })
})

test('secrets leave every part of a report', () => {
  const event = {
    request: {
      url: 'http://127.0.0.1/#apikey=abc',
      headers: { Cookie: 'abc', Referer: '/a?token=abc' },
      cookies: 'abc',
      data: 'abc',
      query_string: 'abc',
    },
    extra: { filePath: 'abc', authorName: 'abc', count: { list: [{ Password: 'abc', left: 'Bearer abc' }] } },
    breadcrumbs: [
      { category: 'fetch', data: { url: 'http://127.0.0.1/events?since=4&token=abc' } },
      { category: 'fetch', data: { url: 'http://127.0.0.1/a?token=abc', request_headers: { a: 'abc' } } },
    ],
    level: 'error',
  }
  expect(scrubEvent(event)).toEqual({
    request: { url: 'http://127.0.0.1/#apikey=[Filtered]', headers: { Referer: '/a?token=[Filtered]' } },
    extra: { count: { list: [{ Password: '[Filtered]', left: 'Bearer [Filtered]' }] } },
    breadcrumbs: [{ category: 'fetch', data: { url: 'http://127.0.0.1/a?token=[Filtered]' } }],
    level: 'error',
  })
  expect(scrubBreadcrumb({ message: 'open /ws?token=abc' })).toBeNull()
})
