import { expect, test } from 'vitest'
import { createSharedTask, createTaskQueue } from './tasks.ts'

test('queued tasks run one after another, also behind one that failed', async () => {
  const log: string[] = []
  const enqueue = createTaskQueue()
  const task =
    (name: string, fails = false) =>
    async () => {
      log.push(`${name} begins`)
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
  const joined = [share(async () => 'first'), share(async () => 'never started')]
  expect(await Promise.all(joined)).toEqual(['first', 'first'])
  await expect(
    share(() => {
      throw new Error('failed at once')
    }),
  ).rejects.toThrow('failed at once')
  expect(await share(async () => 'second')).toBe('second')
})
