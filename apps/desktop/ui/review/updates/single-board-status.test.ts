/*
 * Pins the label, the warning and the permission to keep for a drawing, and the label and warning
 * for a picture. Both tables feed hand-made checks straight into the pure functions, so no query
 * or component has to run.
 */
import { expect, test } from 'vitest'
import type { Check } from '../../../data/accessors/certain.ts'
import { drawingStanding, imageStanding } from './single-board-status.ts'

const is = <const Answer = never>(data?: Answer): Check<Answer> => ({ data, isFetching: false, isError: false })
/**
 * Keeps the earlier answer beside the flag. With it the first table proves that an old answer
 * still warns while it is asked again, but no longer lets the file be kept.
 */
const again = <const Answer>(data?: Answer): Check<Answer> => ({ ...is(data), isFetching: true })
const failed = <const Answer>(data?: Answer): Check<Answer> => ({ ...is(data), isError: true })

const ALL = { hasPcb: true, hasFile: true }

test.each([
  ['is not there', is(), { ...ALL, hasFile: false }, 'Not generated', false, false],
  ['is being looked at', again('source-changed'), ALL, 'Checking source…', true, false],
  ['could not be looked at', failed('source-changed'), ALL, 'Could not check source', true, false],
  ['is out of date', is('source-changed'), ALL, 'PCB source changed', true, true],
  ['has lost its PCB', is('source-changed'), { ...ALL, hasPcb: false }, 'PCB source missing', true, false],
  ['was edited by somebody', is('artifact-changed'), ALL, 'Preview file changed', true, false],
  ['is up to date', is('matches-source'), ALL, 'Preview matches saved PCB', false, false],
  ['has no receipt', is('untracked'), ALL, 'Source unverified', false, false],
] as const)('a drawing that %s', (_case, check, saved, status, warning, mayBeKept) => {
  expect(drawingStanding(check, saved)).toMatchObject({ status, warning, mayBeKept })
})

const changed = { state: 'input-changed', basis: 'pcb' } as const

// The order of the flags matters: the first row has its PCB, yet the unknown scope decides the
// text. In the third, data is undefined without an error, which reads as still checking and does
// not warn.
test.each([
  ['of an unknown number of boards', is(changed), false, true, 'Source check unavailable', true],
  ['without its PCB', is(changed), true, false, 'PCB source missing · Saved image', true],
  ['that was not asked about yet', is(), true, true, 'Checking recorded image inputs…', false],
  ['that is out of date', is(changed), true, true, 'PCB changed since export · Review output', true],
] as const)('a picture %s', (_case, check, scopeReady, hasPcb, status, warning) => {
  expect(imageStanding(check, scopeReady, hasPcb)).toEqual({ status, warning })
})
