/*
 * Runs inTime on fake timers against a look that stays pending until the test wakes it, so four
 * seconds of patience pass at once. The silent folders and the turns are state of the module that
 * outlives a test, so the tests use different folders and wake their drive before they end.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { inTime, isSilent } from './silent-drives.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

it('asks a drive that does not answer nothing more until it does', async () => {
  let wake = () => {}
  const answer = new Promise<void>((resolve) => (wake = resolve))
  const look = vi.fn<() => Promise<void>>(() => answer)
  // Caught at once, as the rejection comes while the timers advance, before anything awaits it.
  const refusal = inTime('/net/lamp', look).catch((error: unknown) => error)
  await vi.advanceTimersByTimeAsync(4000)
  expect(await refusal).toMatchObject({ message: 'The drive of /net/lamp doesn’t answer.' })
  expect(isSilent('/net/lamp')).toBe(true)
  await expect(inTime('/net/lamp', look)).rejects.toThrow('doesn’t answer')
  expect(look).toHaveBeenCalledTimes(1)
  expect(await inTime('/home/clock', () => Promise.resolve('here'))).toBe('here')

  wake()
  await vi.advanceTimersByTimeAsync(0)
  expect(isSilent('/net/lamp')).toBe(false)
  await inTime('/net/lamp', look)
  expect(look).toHaveBeenCalledTimes(2)
})

it('leaves threads for others, however many projects lie on a drive that does not answer', async () => {
  let wake = () => {}
  const answer = new Promise<void>((resolve) => (wake = resolve))
  const look = vi.fn<() => Promise<void>>(() => answer)
  const folders = Array.from({ length: 20 }, (_, index) => `/nas/projects/${index}`)
  const looks = Promise.allSettled(folders.map((folder) => inTime(folder, look)))
  await vi.advanceTimersByTimeAsync(4000)
  expect((await looks).every(({ status }) => status === 'rejected')).toBe(true)
  // All twenty share the turns of /nas/projects: eight looks start, twelve wait uncalled, and the
  // patience of all runs out together.
  expect(look).toHaveBeenCalledTimes(8)

  wake()
  await vi.advanceTimersByTimeAsync(0)
  expect(folders.filter(isSilent)).toEqual([])
})
