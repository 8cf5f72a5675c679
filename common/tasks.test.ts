/*
 * Checks when the three helpers start and end their tasks, which results alone would not show. The
 * tasks write to a log or count themselves, and timers or a promise held open let them overlap
 * wherever the helper allows it.
 */
import { expect, test } from 'vitest'
import { createSharedTask, createTaskQueue, mapWithLimit } from './tasks.ts'

test('queued tasks run one after another, also behind one that failed', async () => {
  const log: string[] = []
  const enqueue = createTaskQueue()
  const task =
    (name: string, fails = false) =>
    async () => {
      log.push(`${name} begins`)
      // Without this pause, tasks started side by side would leave the same log as queued ones.
      await new Promise((resolve) => setTimeout(resolve))
      log.push(`${name} ends`)
      if (fails) throw new Error(name)
      return name
    }
  const results = await Promise.allSettled([enqueue(task('first', true)), enqueue(task('second'))])
  expect(log).toEqual(['first begins', 'first ends', 'second begins', 'second ends'])
  expect(results).toEqual([
    { status: 'rejected', reason: new Error('first') },
    { status: 'fulfilled', value: 'second' },
  ])
})

test('a call joins the running task, and the next one after its end starts anew', async () => {
  const share = createSharedTask<string>()
  // Both calls come before the first task can end, so the second one joins it.
  const joined = [share(async () => 'first'), share(async () => 'never started')]
  expect(await Promise.all(joined)).toEqual(['first', 'first'])
  // This task throws before it returns a promise. The call must still reject, and free the place
  // for the next task.
  await expect(
    share(() => {
      throw new Error('failed at once')
    }),
  ).rejects.toThrow('failed at once')
  expect(await share(async () => 'second')).toBe('second')
})

test('a limited number of tasks run at a time, and their results keep the order of the items', async () => {
  let running = 0
  let most = 0
  const double = async (item: number) => {
    most = Math.max(most, ++running)
    // Later items take less time, so item 2 ends before item 1 and the results arrive out of
    // order.
    await new Promise((resolve) => setTimeout(resolve, 5 - item))
    running--
    return item * 2
  }
  expect(await mapWithLimit([1, 2, 3, 4, 5], 2, double)).toEqual([2, 4, 6, 8, 10])
  expect(most).toBe(2)
  expect(await mapWithLimit([], 2, double)).toEqual([])
})

test('after a failed task none begins, and those under way may end first', async () => {
  const log: string[] = []
  let goOn = () => {}
  const afterBad = new Promise<void>((resolve) => (goOn = resolve))
  const task = async (item: string) => {
    if (item === 'slow') await afterBad
    log.push(item)
    if (item !== 'bad') return
    // The timer lets 'slow' go on only after the failure has been noted; its worker must then stop
    // instead of taking 'never'.
    setTimeout(goOn)
    throw new Error(item)
  }
  await expect(mapWithLimit(['slow', 'bad', 'never'], 2, task)).rejects.toThrow('bad')
  expect(log).toEqual(['bad', 'slow'])
})
