import type { MessageRecord } from '@orvenix/model/threads'
import { expect, test } from 'vitest'
import * as z from 'zod'
import { defineTool } from '../../tools/tool.ts'
import { earlierWords } from './earlier-words.ts'

const tool = (name: string, more: { readOnly?: true } = {}) =>
  defineTool({
    name,
    toolset: 'pcb',
    title: name,
    description: name,
    args: z.object({ size: z.string() }),
    answer: z.object({}),
    summary: ({ size }) => `Make it ${size}`,
    ...more,
    run: async () => ({}),
  })

const message = (role: 'user' | 'assistant', contentMd: string, parts: MessageRecord['parts'] = []): MessageRecord => ({
  id: contentMd,
  threadId: 't',
  role,
  contentMd,
  parts,
  runId: null,
  createdAt: '',
})

test('an agent that joins a chat hears what tools have changed, also without a word', () => {
  const call = (id: string, name: string, isError = false): MessageRecord['parts'] => [
    { type: 'tool_use', id, name, input: { size: `${id} mm` } },
    { type: 'tool_result', id, output: {}, isError },
  ]
  const done = [...call('60', 'resize'), ...call('50', 'resize', true), ...call('40', 'look')]
  const messages = [message('user', 'A lamp'), message('assistant', '', done)]
  expect(earlierWords(messages, [tool('resize'), tool('look', { readOnly: true })])).toBe(
    'Earlier in this chat:\n\nUser: A lamp\n\nAgent: (Done with tools: resize, Make it 60 mm)',
  )
})
