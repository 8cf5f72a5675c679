/*
 * Works against a running core, because the result depends on how a record's retries and the
 * core's check of each write's digest play together.
 */
import { expect } from 'vitest'
import { test } from '../../../../tests/running-core.ts'
import { CoreClient } from '../connection/client.ts'
import { projectRecord } from './project-record.ts'

interface Count {
  count: number
}

test('what windows save in a record at the same time is all in it, and a damaged one stays as it is', async ({
  core,
}) => {
  // Two host names for one core stand for two windows: queues are kept by base URL, so these
  // clients don't share one, and their writes can collide.
  const clients = ['127.0.0.1', 'localhost'].map(
    (host) => new CoreClient({ baseUrl: core.url.replace('127.0.0.1', host), token: core.token }),
  )
  const [client] = clients as [CoreClient]
  const { id } = await client.createProject('Counted')
  const windows = clients.map((each) => projectRecord(each, id, 'count.json', (text) => JSON.parse(text) as Count))
  const [here] = windows as [(typeof windows)[0]]
  expect(await here.read()).toBeNull()
  // Two windows add one five times each, which gives 10 only if every refused write is read and
  // counted anew.
  await Promise.all(
    windows.flatMap((window) =>
      Array.from({ length: 5 }, () => window.change((saved) => ({ count: (saved?.count ?? 0) + 1 }))),
    ),
  )
  expect(await here.read()).toEqual({ count: 10 })

  await client.writeFile(id, 'count.json', '{"count"')
  await expect(here.change(() => ({ count: 0 }))).rejects.toThrow(SyntaxError)
  expect(await client.readFile(id, 'count.json')).toBe('{"count"')

  // null claims that there is no file yet, a digest that there is one with that content; an untrue
  // claim is answered with 412.
  await expect(client.writeFile(id, 'count.json', '{}', null)).rejects.toMatchObject({ status: 412 })
  await expect(client.writeFile(id, 'none.json', '{}', '0'.repeat(64))).rejects.toMatchObject({ status: 412 })

  // Whatever else keeps it from being saved is told as it is, not as a change of others.
  await client.writeFile(id, 'folder/file.txt', '')
  const inTheWay = projectRecord(client, id, 'folder', (text) => JSON.parse(text) as Count)
  await expect(inTheWay.change(() => ({ count: 0 }))).rejects.toThrow('"folder" is a folder.')
})
