import { expect, test } from 'vitest'
import { messageOf } from './message-of.ts'

test.for([
  [new Error('This board has no outline.'), 'This board has no outline.'],
  ['cancelled', 'cancelled'],
  [new Error('ENOSPC: no space left on device, write'), 'No space is left on the disk.'],
  [
    new Error("Cannot find module '/opt/core/tasks-3u.js' imported from /opt/core/worker.js"),
    'Tallvine may have been updated. Quit it and start it again to go on.',
  ],
])('%s is told as "%s"', ([error, told]) => {
  expect(messageOf(error)).toBe(told)
})
