/*
 * Checks which messages the schemas take and which they refuse. Both tables put a single part into
 * the same base message: a valid one has to come back from parsing unchanged, an invalid one has
 * to raise exactly one issue. The last test does the same for what is sent.
 */
import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { MessageRecord, SendMessageInput } from './threads.ts'

const message = { id: 'm1', threadId: 't1', role: 'assistant', contentMd: '', parts: [], runId: null, createdAt: '' }
const approval = { type: 'approval', requestId: 'q1', tool: 'route_run', summary: 'Route', decision: 'pending' }
const context = { projectId: null, label: 'Home', details: '{}', capturedAt: '2026-05-04T12:30:00Z' }

test.each<[string, object]>([
  ['a tool call without input', { type: 'tool_use', id: 'c1', name: 'pcb_read' }],
  ['a result of null', { type: 'tool_result', id: 'c1', output: null, isError: true }],
  ['an open approval', approval],
  ['an open question', { type: 'question', requestId: 'q1', question: 'Which?', answer: null }],
  ['what was in view', { type: 'workspace_context', context }],
])('a message holds %s', (_part, part) => {
  // Comparing the parsed part with the given one also catches a schema that drops a key, such as
  // the null `output`, or fills in a value.
  expect(MessageRecord.parse({ ...message, parts: [part] }).parts).toEqual([part])
})

test.each<[string, object]>([
  ['a question without the answer key', { type: 'question', requestId: 'q1', question: 'Which?' }],
  ['an approval without a decision', { ...approval, decision: undefined }],
  ['a view that names an empty project', { type: 'workspace_context', context: { ...context, projectId: '' } }],
  [
    'a view without a time zone',
    { type: 'workspace_context', context: { ...context, capturedAt: '2026-05-04T12:30:00' } },
  ],
])('%s is refused', (_case, part) => {
  // The rest of the message is valid, so the one issue comes from the part.
  expect(issues(MessageRecord, { ...message, parts: [part] })).toHaveLength(1)
})

test('a message is sent with text, and without attachments by default', () => {
  expect(SendMessageInput.parse({ content: 'Route it' })).toEqual({ content: 'Route it', attachments: [] })
  expect(issues(SendMessageInput, { content: '' })).toHaveLength(1)
})
