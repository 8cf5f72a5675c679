/*
 * Exercises the device database against the global indexedDB. Each test works in a database with a
 * random name, so values from one can't show up in another. A second page is played either by
 * another createDeviceDatabase on the same name or by plain indexedDB calls, which compete with
 * the first connection for the database.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { createDeviceDatabase } from './device-db.ts'

const messages = { unavailable: 'Unavailable', busy: 'Busy', interrupted: 'Interrupted' }

function testDatabase() {
  const name = crypto.randomUUID()
  // By then a connection may still be open; it closes itself on versionchange, so the deletion can
  // go ahead.
  onTestFinished(() => void indexedDB.deleteDatabase(name))
  const create = () => createDeviceDatabase({ name, store: 'drafts', messages })
  return { name, create, drafts: create() }
}

test('values are there for the next page, files with them', async () => {
  const { drafts, create } = testDatabase()
  expect(await drafts.read('lamp')).toBeUndefined()
  await drafts.write('lamp', { scene: 'old' })
  await drafts.write('lamp', { scene: 'board', source: new Blob(['ink']) })
  await drafts.write('timer', 1)
  await drafts.remove('timer')
  // Removing a key that is already gone has to resolve too.
  await drafts.remove('timer')

  // Has a connection of its own, so what it reads comes from the database.
  const next = create()
  const lamp = (await next.read('lamp')) as { scene: string; source: Blob }
  expect([lamp.scene, await lamp.source.text()]).toEqual(['board', 'ink'])
  expect(await next.read('timer')).toBeUndefined()
})

test('a value that cannot be stored fails and leaves the earlier one', async () => {
  const { drafts } = testDatabase()
  await drafts.write('lamp', 'saved')
  // Cloning a function throws inside put, before anything replaces 'saved'.
  await expect(drafts.write('lamp', () => {})).rejects.toThrow('could not be cloned')
  expect(await drafts.read('lamp')).toBe('saved')
})

test('another page gets the database when it needs it alone, and it is opened again afterwards', async () => {
  const { name, drafts } = testDatabase()
  await drafts.write('lamp', 'saved')
  const blocked = vi.fn<() => void>()
  await new Promise((resolve) => {
    const request = indexedDB.deleteDatabase(name)
    request.onblocked = blocked
    request.onsuccess = resolve
  })
  // Would have been called had the connection stayed open after versionchange.
  expect(blocked).not.toHaveBeenCalled()
  expect(await drafts.read('lamp')).toBeUndefined()
})

test('a database that another page holds is busy, and works once it has let go', async () => {
  const { name, drafts } = testDatabase()
  // Opened without an upgrade handler, so version 1 has no store, and without a versionchange
  // handler, so it stays open until closed by hand.
  const holder = await new Promise<IDBDatabase>((resolve) => {
    const request = indexedDB.open(name, 1)
    request.onsuccess = () => resolve(request.result)
  })
  // Only a newer version has to wait for others, and it finds a database without the store, as the first one does.
  const open = indexedDB.open.bind(indexedDB)
  const spy = vi.spyOn(indexedDB, 'open').mockImplementation((database) => open(database, 2))
  onTestFinished(() => spy.mockRestore())
  await expect(drafts.write('lamp', 'lost')).rejects.toThrow('Busy')
  holder.close()
  // The failed connection was forgotten, so this write opens anew.
  await drafts.write('lamp', 'kept')
  expect(await drafts.read('lamp')).toBe('kept')
})
