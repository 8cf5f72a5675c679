import { expect, onTestFinished, test, vi } from 'vitest'
import { openWindow } from '../../../../tests/page-window.ts'

/** Drafts by the name "lamp" on a device, as any number of windows open them. */
function device() {
  const name = crypto.randomUUID()
  onTestFinished(() => void indexedDB.deleteDatabase(name))
  return async function open({ hasLocks = true } = {}) {
    const { window, load, crash } = openWindow()
    onTestFinished(crash)
    if (!hasLocks) Object.defineProperty(window.navigator, 'locks', { value: undefined })
    const { createDeviceDatabase } = await load<typeof import('./device-db.ts')>(
      new URL('device-db.ts', import.meta.url),
    )
    const { createUnsavedCopies } = await load<typeof import('./unsaved-copies.ts')>(
      new URL('unsaved-copies.ts', import.meta.url),
    )
    const messages = { unavailable: 'Unavailable', busy: 'Busy', interrupted: 'Interrupted' }
    const storage = createDeviceDatabase({ name, store: 'drafts', messages })
    const older = (value: unknown) => ({ begunBeside: [null], keptAt: 0, value })
    const copies = createUnsavedCopies({ storage, older, plainStorage: () => window.localStorage })
    const copy = copies('lamp')
    const told: string[] = []
    copy.onStatus = (status) => told.push(status)
    return {
      ...copy,
      window,
      storage,
      crash,
      told,
      keepNow: async (value: string, ...begunBeside: (string | null)[]) => {
        copy.keep(() => value, begunBeside)
        expect(await copy.flush()).toBe(true)
      },
      /** What this window finds, and whether it is what comes next; then the work goes on here. */
      async goOn(saved: string | null = null) {
        const found = await copy.find(saved)
        if (!found) return null
        copy.takeOver(found)
        copy.keep(() => found.value, [saved])
        await copy.flush()
        return [found.value, found.isCurrent]
      },
    }
  }
}

test('of two windows that crash, both find their work, and neither is given what another is working on', async () => {
  const open = device()
  const [one, other, third] = [await open(), await open(), await open()]
  await one.keepNow('one', null)
  await other.keepNow('other', null)
  await third.keepNow('third', null)
  one.crash()
  other.crash()
  const [next, last] = [await open(), await open()]
  const found = await Promise.all([next.goOn(), last.goOn()])
  expect(found.map(String).toSorted()).toEqual(['one,true', 'other,true'])
  expect(await (await open()).find(null)).toBeNull()
  expect(await third.storage.keys()).toHaveLength(3)
})

test('edits are kept while one goes on editing, until nothing is unsaved', async () => {
  const open = device()
  const first = await open()
  let edits = 0
  const editing = setInterval(() => first.keep(() => ++edits), 20)
  await vi.waitUntil(() => first.told.includes('kept') || edits > 50)
  clearInterval(editing)
  expect(edits).toBeLessThan(50)
  first.keep(() => 'just being written')
  void first.flush()
  expect(await first.end()).toBe(true)
  expect(await first.storage.keys()).toEqual([])
  expect(first.told.at(-1)).toBe('ended')
})

test('what was begun beside the file as it is comes first; what is turned down is gone', async () => {
  const open = device()
  const [older, newer] = [await open(), await open()]
  await newer.keepNow('beside the second', null, 'first', 'second')
  await older.keepNow('beside the first', null, 'first')
  older.crash()
  newer.crash()
  const next = await open()
  expect(await next.goOn('second')).toEqual(['beside the second', true])
  await next.end()
  const left = await next.find('second')
  expect(left).toMatchObject({ value: 'beside the first', isCurrent: false })
  expect(await next.remove(left!)).toBe(true)
  next.crash()
  expect(await (await open()).find('first')).toBeNull()
})

test('copies of earlier versions are found once, wherever they lay', async () => {
  const open = device()
  const before = await open()
  localStorage.setItem('lamp', 'in the plain storage')
  await before.storage.write(`lamp ${crypto.randomUUID()}`, 'in the database')
  before.crash()
  const [one, other] = [await open(), await open()]
  const found = [await one.goOn(), await other.goOn()]
  expect(found.map(String).toSorted()).toEqual(['in the database,true', 'in the plain storage,true'])
  expect([localStorage.getItem('lamp'), await (await open()).find(null)]).toEqual([null, null])
})

test('unsaved edits stay safe where windows can’t tell that others are open', async () => {
  const open = device()
  const one = await open({ hasLocks: false })
  await one.keepNow('still being edited', null)
  const other = await open({ hasLocks: false })
  await other.goOn()
  await other.end()
  await expect.poll(() => one.storage.keys()).toHaveLength(1)
})

test('when nothing can be kept the user is told, and asked before the page goes', async () => {
  const { window, keep, flush, told, keepNow } = await device()()
  const isAsked = () => !window.dispatchEvent(new window.Event('beforeunload', { cancelable: true }))
  const transaction = vi.spyOn(window.IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  keep(() => 'newer')
  expect(await flush()).toBe(false)
  expect([told.at(-1), isAsked()]).toEqual(['failed', true])
  transaction.mockRestore()
  await keepNow('newest')
  expect([told.at(-1), isAsked()]).toEqual(['kept', false])
})
