/*
 * Moves the clock on by a second at each reading, so that any time limit on highlighting would run
 * out at once.
 */
import { expect, test, vi } from 'vitest'
import { highlight } from './highlighter.ts'

test('code has its colours on a slow machine too, and only endless lines have none', async () => {
  let now = Date.now()
  vi.spyOn(Date, 'now').mockImplementation(() => (now += 1000))
  expect(await highlight('const a = 1', 'ts')).toContain('>const</span>')
  // With the ten characters before the digits the line has 20,010, just over the limit of 20,000.
  expect(await highlight(`const a = ${'1'.repeat(20_000)}`, 'ts')).not.toContain('>const</span>')
})
