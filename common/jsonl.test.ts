/*
 * Checks that unreadable lines vanish without affecting their neighbours.
 */
import { expect, test } from 'vitest'
import { parseJsonl } from './jsonl.ts'

test('blank and broken lines are left out', () => {
  expect(parseJsonl('{"frame":0}\r\n\n  \n[1]\n{"frame":')).toEqual([{ frame: 0 }, [1]])
})
