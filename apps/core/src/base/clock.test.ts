/*
 * Checks that `orAborted` passes on a result or an error, gives way to the signal's reason, and
 * removes its listener.
 */
import { getEventListeners } from 'node:events'
import { expect, test } from 'vitest'
import { orAborted } from './clock.ts'

test('a signal ends a wait with its reason, and no wait leaves a listener behind', async () => {
  const stop = new AbortController()
  expect(await orAborted(stop.signal, Promise.resolve('done'))).toBe('done')
  await expect(orAborted(stop.signal, Promise.reject(new Error('failed')))).rejects.toThrow('failed')
  expect(getEventListeners(stop.signal, 'abort')).toEqual([])

  const waiting = orAborted(stop.signal, new Promise(() => {}))
  stop.abort(new Error('stopped'))
  await expect(waiting).rejects.toThrow('stopped')
  // The signal has already fired here, and its reason wins even over work that is done.
  await expect(orAborted(stop.signal, Promise.resolve('done'))).rejects.toThrow('stopped')
})
