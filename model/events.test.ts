/*
 * Feeds single events to the union, where the topic selects which fields are checked.
 */
import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { CoreEvent } from './events.ts'

// A field that may be null must still be given, as `projectId` shows, while JSON fields such as
// `result` and `input` may be left out. Progress includes 1 itself.
test.each<[string, object, boolean]>([
  ['job.progress', { jobId: 'j' }, true],
  ['job.progress', { jobId: 'j', progress: 1 }, true],
  ['job.progress', { jobId: 'j', progress: 1.01 }, false],
  ['job.done', { jobId: 'j' }, true],
  ['thread.created', { threadId: 't', projectId: null }, true],
  ['thread.created', { threadId: 't' }, false],
  ['agent.tool_use', { runId: 'r', messageId: 'm', id: 'c', name: 'pcb_read' }, true],
  ['agent.delta', { runId: 'r', messageId: 'm', part: 'tool', delta: '' }, false],
  ['agent.unknown', {}, false],
])('%s with %j: %s', (topic, fields, valid) => {
  expect(issues(CoreEvent, { ts: 1, topic, ...fields }).length === 0).toBe(valid)
})

test('every event has its time', () => {
  expect(issues(CoreEvent, { topic: 'job.cancelled', jobId: 'j' })).toHaveLength(1)
})
