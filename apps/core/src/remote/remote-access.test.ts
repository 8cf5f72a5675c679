/*
 * Takes a RemoteAccess through a whole life on real ports: refused at the start, opened, moved,
 * failing to move, and closed. Each step builds on the listener that the one before has left, so
 * their order matters.
 */
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { RemoteSettings, Settings } from '@orvenix/model/settings'
import { Hono } from 'hono'
import { expect, test, vi } from 'vitest'
import { RemoteAccess } from './remote-access.ts'

/** A port of this computer that something else has. */
async function takenPort() {
  // Port 0 lets the system choose a free one.
  const other = createServer().listen(0, '127.0.0.1')
  await once(other, 'listening')
  return { port: (other.address() as AddressInfo).port, leave: () => once(other.close(), 'close') }
}

test('a port that is taken is refused, and devices keep the one that they know', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Both are held at the same time, so the two ports differ.
  const [first, second] = [await takenPort(), await takenPort()]
  const at = (port: number) => RemoteSettings.parse({ enabled: true, host: '127.0.0.1', port })
  let remote = at(first.port)
  // The getter reads `remote` on each call, so reassigning the variable changes the stored
  // setting.
  const access = new RemoteAccess({ settings: { get: () => Settings.parse({ remote }), set: () => {} } })
  const answers = (port: number) =>
    fetch(`http://127.0.0.1:${port}/`).then(
      (response) => response.text(),
      () => 'nobody',
    )

  await access.serve(new Hono().get('/', (c) => c.text('here')) as never)
  expect(await access.status()).toMatchObject({ enabled: false, error: expect.stringContaining(`port ${first.port}`) })
  await first.leave()
  await access.follow(remote)
  expect((await access.status()).error).toBeUndefined()
  expect(access.address()).toBe(`http://127.0.0.1:${first.port}`)

  // The ports differ, so the old listener stays open until the new one has succeeded.
  await expect(access.follow(at(second.port))).rejects.toThrow('another program does')
  expect(await answers(first.port)).toBe('here')
  await second.leave()
  await access.follow((remote = at(second.port)))
  expect([await answers(second.port), await answers(first.port)]).toEqual(['here', 'nobody'])

  // Here the port stays the same, so the old listener closes before the attempt and is opened
  // again after it fails.
  await expect(access.follow({ ...remote, host: '203.0.113.9' })).rejects.toThrow('no such address')
  await expect.poll(() => answers(second.port)).toBe('here') // the connection of before has ended

  await access.follow({ ...remote, enabled: false })
  expect(await answers(second.port)).toBe('nobody')
  expect(access.address()).toBeUndefined()
})
