import type { MessageRecord } from '@orvenix/model/threads'
import { expect, test } from 'vitest'
import { applyChange, keepStreamed } from './message-changes.ts'
import { appendDelta, ensureMessage } from './messages.ts'

/** The answer of a run when it has this text. Each word of it has come with one event, unless nobody counts. */
function answer(text: string, counts = true): MessageRecord {
  const [begun] = ensureMessage([], 'm', 't', 'r') as [MessageRecord]
  const said = text ? appendDelta(begun, 'text', text) : begun
  return { ...said, createdAt: '', ...(counts && { revision: text.split(' ').length - 1 }) }
}

const says = (messages: MessageRecord[], revision: number, word: string) =>
  messages.map((message) =>
    applyChange(message, { revision, apply: (changed) => appendDelta(changed, 'text', `${word} `) }),
  )

test('an answer that was read neither repeats nor lacks what its events tell', () => {
  // It has overtaken the events of its last two words.
  let shown = keepStreamed([answer('The board has ')], [answer('The ')], 'r')
  shown = says(shown, 2, 'board')
  shown = says(shown, 3, 'has')
  shown = says(shown, 4, 'twenty')
  expect(shown).toEqual([answer('The board has twenty ')])
  // It was read before the last word was written.
  expect(keepStreamed([answer('The board has ')], shown, 'r')).toEqual(shown)
  expect(keepStreamed([], shown, 'r')).toEqual(shown)
})

test('a page that joins a run halfway shows no hole', () => {
  const old = [answer('The ')]
  expect(says(says(old, 4, 'twenty'), 5, 'parts')).toEqual(old)
  expect(keepStreamed([answer('The board has ')], old, 'r')).toEqual([answer('The board has twenty parts ')])
})

test('without counted events, the longer text is the later one', () => {
  const shown = [answer('The board has ', false)]
  expect(keepStreamed([answer('The board ', false)], shown, 'r')).toEqual(shown)
  expect(keepStreamed([answer('The board has twenty ', false)], shown, 'r')).toEqual([
    answer('The board has twenty ', false),
  ])
})
