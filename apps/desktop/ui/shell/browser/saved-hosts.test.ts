import { expect, test } from 'vitest'
import { readSavedHosts, type SavedHost, withActive, withHost, withoutHost, writeSavedHosts } from './saved-hosts.ts'

const computer = (host: string, deviceToken = 't'): SavedHost => ({
  host,
  deviceToken,
  coreName: host,
  coreId: null,
  deviceId: '',
  pairedAt: '',
})
const read = (text: string | null) => readSavedHosts({ getItem: () => text })
const EMPTY = { v: 1, active: null, hosts: [] }

test.each([null, '', '{', 'null', '[1]', '{"hosts":{}}'])('%j is an empty list', (text) =>
  expect(read(text)).toEqual(EMPTY),
)

test('a storage that may not be read is an empty list', () => {
  const closed = () => {
    throw new Error('denied')
  }
  expect(readSavedHosts({ getItem: closed })).toEqual(EMPTY)
})

test('what can be used of a damaged list is kept', () => {
  const { deviceToken: _, ...withoutToken } = computer('b')
  const hosts = [{ host: 'a', deviceToken: 't', coreName: 'a', coreId: 7, more: 1 }, withoutToken, null]
  expect(read(JSON.stringify({ v: 2, active: 'b', hosts }))).toEqual({ v: 1, active: null, hosts: [computer('a')] })
})

test('the computer that was paired last is first and connected, and the next follows when it goes', () => {
  const both = withHost(withHost(read(null), computer('a')), computer('b'))
  const again = withHost(both, computer('a', 'new'))
  expect(again).toEqual({ v: 1, active: 'a', hosts: [computer('a', 'new'), computer('b')] })
  expect(withActive(again, 'c')).toEqual(again)
  expect(withoutHost(again, 'b').active).toBe('a')
  expect(withoutHost(again, 'a')).toEqual({ v: 1, active: 'b', hosts: [computer('b')] })
  expect(withoutHost(withoutHost(again, 'a'), 'b')).toEqual(EMPTY)

  let stored = ''
  writeSavedHosts({ setItem: (_key, text) => (stored = text) }, again)
  expect(read(stored)).toEqual(again)
})
