/*
 * Checks the one-line summary of a Finish it session and the milestone states shown for it. Each
 * case lays a few changed fields over one running base session, so a row names only what matters
 * to it.
 */
import type { FinishItMilestone, FinishItSession } from '@orvenix/model/finish-it'
import { expect, test } from 'vitest'
import { finishItDisplayedMilestoneStatus, finishItSummary } from './finish-it-progress.ts'

/**
 * With no milestones and no current one, this session by itself gives the plain status label,
 * which the row with an empty change relies on.
 */
const session: FinishItSession = {
  id: 's1',
  projectId: 'lamp',
  threadId: 't1',
  runId: 'r1',
  status: 'running',
  currentMilestone: null,
  milestones: [],
  commits: [],
  error: null,
  startedAt: '2031-07-04T10:00:00Z',
  endedAt: null,
}
/**
 * Despite its name it builds a milestone in whichever state is passed; done is only the default.
 */
const done = (id: FinishItMilestone['id'], status: FinishItMilestone['status'] = 'done'): FinishItMilestone => ({
  id,
  label: id,
  status,
})

// The first entry is both the test's name and the expected text. Several rows pin down precedence:
// stopping wins although its one milestone is done, and the final checks win over the current
// milestone. "Route copper" comes from the model's label table, as that session has no milestones.
test.each<[string, Partial<FinishItSession>]>([
  ['Waiting for the agent to stop…', { status: 'stopping', milestones: [done('verify')] }],
  ['All board checks complete.', { status: 'completed', currentMilestone: 'review' }],
  ['2 left for you', { status: 'completed', milestones: [{ ...done('review', 'skipped'), note: '2 left for you' }] }],
  ['Finishing final checks…', { milestones: [done('route', 'skipped'), done('verify')], currentMilestone: 'review' }],
  ['No room for U3.', { status: 'failed', error: 'No room for U3.', currentMilestone: 'build' }],
  [
    '12 of 40 nets',
    { currentMilestone: 'route', milestones: [{ ...done('route', 'running'), note: '12 of 40 nets' }] },
  ],
  ['Route copper', { status: 'failed', currentMilestone: 'route' }],
  ['Finish it failed', { status: 'failed' }],
  ['Finishing the board', {}],
])('%s', (summary, change) => expect(finishItSummary({ ...session, ...change })).toBe(summary))

test('a finished board that has changed is no longer called checked', () => {
  expect(finishItSummary({ ...session, status: 'completed' }, true)).toBe(
    'The design or its checks have changed since.',
  )
})

test('during the final checks the board is being verified again', () => {
  const milestones = [done('route'), done('verify')]
  const shown = (change: Partial<FinishItSession>) =>
    milestones.map((milestone) => finishItDisplayedMilestoneStatus({ ...session, milestones, ...change }, milestone))
  // Both milestones are done and the session is running, so only verify is turned back to running.
  // Once completed, the stored states show through.
  expect(shown({})).toEqual(['done', 'running'])
  expect(shown({ status: 'completed' })).toEqual(['done', 'done'])
})
