import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { AcceptResult, BoardChecks } from './board-checks.ts'

test('the answer of an older core service, without history and review, is accepted', () => {
  const checks = {
    used: true,
    state: 'current',
    failing: ['A3', 'B1'],
    baselineFailing: [],
    regressions: [],
    mode: 'strict',
  }
  expect(BoardChecks.parse(checks)).toEqual(checks)
  expect(issues(BoardChecks, { ...checks, onboarding: null })).toEqual([])
  expect(issues(BoardChecks, { ...checks, baselineFailing: undefined })).toHaveLength(1)
})

test('a result without figures and evidence has empty ones', () => {
  const result = { code: 'A1', status: 'pass' }
  expect(AcceptResult.parse(result)).toEqual({ ...result, figures: {}, evidence: [] })
  expect(issues(AcceptResult, { ...result, figures: { clearance: 0.2, worst: 'U1', all: true } })).toEqual([])
  expect(issues(AcceptResult, { ...result, figures: { clearance: [0.2] } })).toHaveLength(1)
})
