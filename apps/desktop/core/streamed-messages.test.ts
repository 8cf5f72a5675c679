/*
 * Checks that keepStreamed joins fetched messages with what a live run wrote during the fetch,
 * leaving no hole and repeating nothing. The table spells messages as short texts, which message()
 * turns into parts, so that whole records are compared.
 */
import type { MessagePart } from '@orvenix/model/message-parts'
import type { MessageRecord } from '@orvenix/model/threads'
import { expect, test } from 'vitest'
import { keepStreamed } from './streamed-messages.ts'

/** A message of the live run: "(thinking)", "[call of a tool]" and text. */
function message(...texts: string[]): MessageRecord {
  const parts = texts.map((text): MessagePart => {
    const inner = text.slice(1, -1)
    if (text.startsWith('(')) return { type: 'thinking', text: inner }
    return text.startsWith('[') ? { type: 'tool_use', id: inner, name: 'pcb_inspect' } : { type: 'text', text }
  })
  // Only plain text counts here: "(Hm)", "[a]" and "It " give "It ".
  const contentMd = texts.filter((text) => !/^[([]/.test(text)).join('')
  return { id: 'm', threadId: 't', role: 'assistant', contentMd, parts, runId: 'r', createdAt: '' }
}

// What the page had of the answer when it began to read, what it has now, and what it has read.
test.each<[string, string[] | null, string[], string[], string[]]>([
  ['older than what arrived', ['It has '], ['It has 20 parts'], ['It has 20 '], ['It has 20 parts']],
  ['ahead of the events', ['It '], ['It has '], ['It has 20 '], ['It has ']],
  ['the beginning of the answer', null, ['has 20 '], ['It has '], ['It has 20 ']],
  ['without the latest thought', ['(Hm)'], ['(Hm)', '[a]', '(So'], ['(Hm)', '[a]'], ['(Hm)', '[a]', '(So']],
  [
    'what a page lacks that has joined halfway',
    ['One '],
    ['One ', '[b]', 'three, ', '(Hm)'],
    ['One ', '[a]', 'two, ', '[b]', 'thr'],
    ['One ', '[a]', 'two, ', '[b]', 'three, ', '(Hm)'],
  ],
])('messages that are %s make no hole', (_age, before, now, fetched, expected) => {
  // In the halfway row the fetched end "[b]", "thr" overlaps the arrived "[b]", "three, ", so only
  // "ee, " and the thought are added.
  const joined = keepStreamed([message(...fetched)], before && [message(...before)], [message(...now)], 'r')
  expect(joined).toEqual([message(...expected)])
})

test('what the page has missed before arrives with the messages', () => {
  // The same objects serve as before and now, so nothing counts as written during the fetch and
  // the fetched text stands.
  const known = [message('It ')]
  expect(keepStreamed([message('It has 20 ')], known, known, 'r')).toEqual([message('It has 20 ')])
})

test('a question that was answered while the messages were read stays answered', () => {
  const asked = (answer: string | null): MessageRecord[] => [
    { ...message('Hm. '), parts: [{ type: 'question', requestId: 'q', question: 'Which one?', answer }] },
  ]
  expect(keepStreamed(asked(null), asked(null), asked('U1'), 'r')).toEqual(asked('U1'))
  // Without a live run the fetched messages are returned as they are, even though the cache holds
  // an answer.
  expect(keepStreamed(asked(null), undefined, asked('U1'), undefined)).toEqual(asked(null))
})
