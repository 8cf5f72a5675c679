/*
 * Checks the pure functions that judge, describe, fold and match jobs, without rendering anything.
 * Most cases are rows of a table, built from one job factory whose defaults describe a finished
 * job.
 */
import type { ToolManifestEntry } from '@orvenix/model/tools'
import { expect, test } from 'vitest'
import type { ProjectJobRow } from '../../../data/accessors/jobs.ts'
import { activityArtifacts, activityGroups, activityNeedsAttention, activityOutcome } from './activity.ts'

/**
 * The id equals the kind, so jobs of one kind share an id here; the functions under test don't
 * read it. `json` lands inside `result`, and `more` comes last, so it can replace the whole
 * result.
 */
const job = (kind: string, json: unknown = null, more: Partial<ProjectJobRow> = {}): ProjectJobRow => ({
  id: kind,
  kind,
  projectId: 'p',
  status: 'done',
  progress: null,
  note: null,
  result: { json },
  error: null,
  startedAt: null,
  endedAt: null,
  ...more,
})
const failed = (error: string | null) => job('render_board', null, { status: 'failed', error })
const PLAIN = 'Run finished. Review its recorded result.'
const report = (found: string) => `Saved report: ${found}. Review coverage and freshness in Checks.`

// Each row gives a name, a job, whether it needs attention and the line told. An error count of
// 1.5 is no valid count, so with 0 warnings the report raises nothing and falls back to the plain
// text. The long error shows both cuts: the second line goes, then 300 characters become 180.
test.each<[string, ProjectJobRow, boolean, string]>([
  ['warnings', job('verify_drc', { counts: { errors: 0, warnings: 2 } }), true, report('0 errors · 2 warnings')],
  ['one of each', job('tool:verify_erc', { counts: { errors: 1, warnings: 1 } }), true, report('1 error · 1 warning')],
  ['a broken report', job('verify_drc', { counts: { errors: 1.5, warnings: 0 } }), false, PLAIN],
  ['no result', job('verify_drc', [], { result: 'lost' }), false, PLAIN],
  [
    'a partial parts list',
    job('bom_read', { lines: Array.from({ length: 12 }), complete: false }),
    true,
    '12 BOM lines read · incomplete source coverage',
  ],
  ['a long error', failed(`${'x'.repeat(300)}\nat line 3`), true, 'x'.repeat(180)],
  ['an error without words', failed(null), true, 'Task failed. Open details for the recorded error.'],
  [
    'a refusal',
    job('render_board', null, { result: { isError: true } }),
    true,
    'Run finished with reported concerns. Review the result.',
  ],
])('%s: whether it needs attention, and what is told', (_case, row, attention, outcome) => {
  expect([activityNeedsAttention(row), activityOutcome(row)]).toEqual([attention, outcome])
})

// The first three reads fold into one group. `route_run` isn't among the reading tools, so it
// stands alone and parts the next read from them. `other` names a board and so gets a different
// key. The two partial reads need attention, which keeps even equal neighbours apart: 3, 1, 1, 1,
// 1, 1.
test('only neighbours that have read the same without a finding fold', () => {
  const tools = [{ name: 'bom_read', annotations: { readOnlyHint: true } }] as ToolManifestEntry[]
  const read = job('bom_read')
  const other = job('bom_read', { _board: { projectId: 'p', sourceId: 'left', manifestSha256: 'a'.repeat(64) } })
  const partial = job('bom_read', { complete: false })
  const jobs = [read, read, read, job('route_run'), read, other, partial, partial]
  expect(activityGroups(jobs, tools).map((group) => group.length)).toEqual([3, 1, 1, 1, 1, 1])
})

// Columns are the case, the project's folder, the result's json and the paths expected.
// `/lamp/../a.svg` loses its root and becomes `../a.svg`, which isn't in the file list. In the
// third row the number 2 is dropped as no string, and `b.svg` as no known file.
test.each<[string, string, unknown, string[]]>([
  ['an absolute path', '/home/ada/lamp/', { path: '/home/ada/lamp/renders/board.png' }, ['renders/board.png']],
  ['drives, whatever the case', 'C:\\Ada\\Lamp', { files: ['c:/ada/lamp/renders\\board.png'] }, ['renders/board.png']],
  ['each file once', '/lamp', { path: 'a.svg', files: { one: 'a.svg', two: 2, gone: 'b.svg' } }, ['a.svg']],
  ['outside the project', '/lamp', { path: '/lamp/../a.svg', poster: '/home/a.svg' }, []],
  ['another project', '/lamp', { path: 'a.svg', projectId: 'q' }, []],
])('files that a result names: %s', (_case, folder, json, expected) => {
  const files = [{ path: 'renders/board.png' }, { path: 'a.svg' }]
  expect(activityArtifacts(job('render_board', json), 'p', folder, files)).toEqual(expected)
})
