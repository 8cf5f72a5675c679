/*
 * Checks how tool calls are summed up and how the plan is found, on messages built with shared
 * helpers. Each row of the table gives the parts of one message and the summary expected of them.
 * toMatchObject compares only the fields that a row names, so the others may change unnoticed.
 */
import type { MessagePart } from '@orvenix/model/message-parts'
import { expect, test } from 'vitest'
import { call, message, result } from '../../../../../tests/messages.ts'
import { planOf, type RunWorkSummary, summarizeRunWork } from './run-work.ts'

const START = Date.parse('2027-01-01T10:00:00.000Z')

// In the first row both names come down to route_run, which makes two attempts. Only call 1 has a
// result, so the state is running while completed tells of call 1. In the last row, "constructor"
// must find no label and fall back to the general wording.
test.each<[string, MessagePart[], Partial<RunWorkSummary>]>([
  [
    'one tool, with and without the server before its name',
    [call('1', 'mcp__orvenix__route_run'), result('1', 'done'), call('2', 'route_run')],
    {
      stage: 'Routing the board',
      state: 'running',
      attempts: 2,
      completed: 'Routing the board: finished; result recorded',
    },
  ],
  [
    'a tool behind another one',
    [call('1', 'verify_drc'), call('2', 'functions.capability_call', { name: 'verify_drc' }), result('2', {})],
    { stage: 'Checking the saved board', state: 'completed', attempts: 2 },
  ],
  [
    'a tool that refuses without failing',
    [call('1', 'pcb_place'), result('1'), call('2', 'pcb_place'), result('2', { ok: false })],
    {
      state: 'blocked',
      completed: 'Placing components: reported a concern',
      next: expect.stringMatching(/^Review the recorded error/) as string,
    },
  ],
  [
    'a tool of somebody else, called like a member of every object',
    [call('1', 'constructor'), result('1', 'x', true)],
    { stage: 'Working on the next recorded step', completed: 'Latest operation: reported a concern' },
  ],
])('the work of a run: %s', (_case, parts, summary) => {
  // One millisecond before START, so summarizeRunWork passes over its call.
  const earlier = message([call('0', 'render_glb')], { createdAt: '2027-01-01T09:59:59.999Z' })
  const work = summarizeRunWork([earlier, message(parts)], START)
  expect(work).toMatchObject(summary)
})

test('a run that has called nothing has no summary', () => {
  expect(summarizeRunWork([message('Hello')], START)).toBeNull()
})

// The plan call comes last and has a result, yet the state is running: plan calls are left out,
// which makes the open pcb_place call the latest.
test('what an agent is going to do is told as its plan, and is no step', () => {
  const plan = { content: [{ type: 'text', text: '● Look\n○ Move R1' }] }
  const messages = [message([call('1', 'pcb_place'), call('2', 'plan'), result('2', plan)])]
  expect(planOf(messages, 'r')).toBe('● Look\n○ Move R1')
  expect(planOf(messages, 'another')).toBe('')
  expect(summarizeRunWork(messages, START)).toMatchObject({ stage: 'Placing components', state: 'running' })
})
