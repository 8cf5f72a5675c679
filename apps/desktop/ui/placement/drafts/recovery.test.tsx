/*
 * Runs recovery copies against the browser's own storage, locks and channels, with failures put in
 * by spies. Most tests write through one recovery and read through another on the same key, which
 * plays the page opened next. `keep` only hands over a text, so tests await `flush` or poll before
 * they read. Random keys keep the copies of one test out of another's.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { importBoard } from '../geometry/board/import-board.ts'
import { placementHistory } from '../workspace/history.ts'
import { readAutosave, removeAutosave, saveAutosave } from './autosave.ts'
import { ownCopy, TAKEN_COPIES } from './device-copies.ts'
import { guardDrafts, placementDrafts } from './kept-drafts.ts'
import { createRecovery } from './recovery.ts'

const SAVED = 'Recovery copy saved on this device'

// Also when a test fails before it restores the spies itself, as they sit on prototypes that the
// other tests use.
afterEach(() => vi.restoreAllMocks())

/**
 * `next` starts another recovery on the same key without ending this one, so nothing is tidied up
 * in between. `isTold` looks at the latest status only.
 */
function started(key = crypto.randomUUID()) {
  const told: string[] = []
  const recovery = createRecovery(key, (status) => told.push(status))
  const isTold = (status: string) => vi.waitUntil(() => told.at(-1) === status)
  return { ...recovery, isTold, /** As after a crash. */ next: () => started(key) }
}

test('edits are there for the next page, also while one goes on editing', async () => {
  const { keep, next } = started()
  let edits = 0
  const editing = setInterval(() => {
    const edit = `edit ${++edits}`
    keep(() => [edit])
  }, 20)
  // The interval is still running here, so a copy that waited for a pause in editing would never
  // show up.
  await vi.waitUntil(async () => (await next().read()) !== null)
  clearInterval(editing)
  const last = `edit ${edits}`
  await expect.poll(() => next().read()).toBe(last)
})

test('of a long text, what has changed since the last copy is in the next one', async () => {
  const { keep, flush, next } = started()
  const pieces = Array.from({ length: 120 }, (_, index) => `${index} `)
  for (const changed of [pieces, pieces.with(70, 'moved '), pieces.slice(0, 101)]) {
    keep(() => changed)
    await flush()
    expect(await next().read()).toBe(changed.join(''))
  }
})

test('a copy ends with the last unsaved edit, also one that is just being written', async () => {
  const { keep, flush, end, next } = started()
  keep(() => ['older'])
  // Not awaited, so that `end` arrives while the write may still be under way.
  void flush()
  await end(true)
  expect(await next().read()).toBeNull()
})

test('a copy that could not be opened stays until something newer is safe', async () => {
  const { keep, flush, next } = started()
  keep(() => ['the only copy'])
  await flush()
  const later = next()
  later.skip()
  // After `skip`, ending with false has to leave the unread copy in place; only true, below, takes
  // it away.
  await later.end(false)
  expect(await next().read()).toBe('the only copy')
  await later.end(true)
  expect(await next().read()).toBeNull()
})

test('another window leaves alone what this one is working on, and takes what it leaves behind', async () => {
  const key = crypto.randomUUID()
  const { keep, flush, end, next } = started(key)
  const copy = `${key} ${crypto.randomUUID()}`
  await saveAutosave(copy, ['theirs'])
  let close = () => {}
  // Web Locks aren't reentrant, so a request from this same page can play the other window. The
  // outer promise resolves once the lock is granted, and the lock is held until `close` settles
  // the inner one.
  await new Promise<void>((resolve) => {
    const open = () => {
      resolve()
      return new Promise<void>((end) => (close = end))
    }
    void navigator.locks.request(copy, open)
  })
  keep(() => ['mine'])
  await flush()
  expect(await next().read()).toBe('mine')
  await end(true)
  // Their copy is still stored, but its lock is taken: claiming it gives up after 300 ms, and
  // nothing is found.
  expect(await next().read()).toBeNull()

  close()
  const later = next()
  expect(await later.read()).toBe('theirs')
  later.keep(() => ['taken over'])
  await later.flush()
  // The copy taken over goes only once its text is kept under this window's own name.
  expect(await readAutosave(copy)).toBeNull()
  expect(await next().read()).toBe('taken over')
})

test('unsaved edits stay safe where windows can’t tell that others are open', async () => {
  guardDrafts()
  const { state, key } = placementDrafts.get('http://core', { projectId: 'p', path: 'board.kicad_pcb', sha256: 'a' })
  const copy = ownCopy(key)
  // `savedRevision` is still -1, so a history makes the draft dirty, and the store's subscriber
  // has it copied.
  state.setState({ history: placementHistory(importBoard('(kicad_pcb (footprint R))')) })
  await vi.waitUntil(() => readAutosave(copy))
  await removeAutosave(copy)
  new BroadcastChannel(TAKEN_COPIES).postMessage(copy)
  await expect.poll(() => readAutosave(copy)).not.toBeNull()
  state.setState({ savedRevision: 0 })
})

test('where the database is blocked or full the smaller storage stands in, and then the user is told', async () => {
  const { keep, flush, isTold, next } = started()
  // Ten million characters are more than plain storage usually takes, so this gets there only in
  // compressed form.
  const text = 'placement '.repeat(1_000_000)
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('Blocked', 'SecurityError')
  })
  // A connection that is already open never calls `open` again, so its transactions have to fail
  // too.
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  keep(() => [text])
  await flush()
  await isTold(SAVED)
  expect(await next().read()).toBe(text)

  // The plain and the compressed attempt both go through `setItem`, so now neither is left.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  keep(() => ['newer'])
  await flush()
  await isTold('Recovery unavailable — save or download your session')
  vi.restoreAllMocks()
  keep(() => ['newest'])
  await flush()
  // Plain storage is read before the database, so this also shows that the long text left there
  // was removed by the successful write.
  expect(await next().read()).toBe('newest')
})
