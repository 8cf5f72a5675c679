/*
 * Checks how saved jobs and live ones become one sorted list, which board a row belongs to, and
 * which active jobs hold up a board's model and video. The builders give a saved and a live job
 * the same id and project, so they merge into one row unless a case overrides a field.
 */
import type { Job } from '@orvenix/model/jobs'
import { expect, test } from 'vitest'
import { activeModelOutputJobs, projectJobBoard, projectJobs, type ProjectJobRow } from './jobs.ts'
import type { LiveJob } from '../connection/runs-store.ts'

const HERE = 'http://core'
const board = { sourceId: 'sensor', manifestSha256: 'a'.repeat(64) }

const savedJob = (job: Partial<Job>): Job => ({
  id: 'j',
  kind: 'verify_drc',
  projectId: 'p',
  status: 'running',
  progress: null,
  note: null,
  error: null,
  startedAt: '2027-01-01T10:00:00.000Z',
  endedAt: null,
  ...job,
})
/**
 * Begins one second after the saved job, so the start time of a row tells which of the two it came
 * from.
 */
const liveJob = (job: Partial<LiveJob>): LiveJob => ({
  jobId: 'j',
  endpoint: HERE,
  kind: 'verify_drc',
  status: 'running',
  startedAt: Date.parse('2027-01-01T10:00:01Z'),
  projectId: 'p',
  ...job,
})
const rows = (saved: Job[], live: LiveJob[]) =>
  projectJobs('p', saved, Object.fromEntries(live.map((job) => [job.jobId, job])), HERE)

test.each<[string, Partial<Job> | null, Partial<LiveJob>, Partial<ProjectJobRow>]>([
  [
    'what is saved as ended stays ended',
    { status: 'done', note: 'ok' },
    { note: '4 %' },
    { status: 'done', progress: 1, note: 'ok' },
  ],
  [
    'what is live is newer than what was saved',
    { progress: 0.1, note: 'a' },
    { progress: 0.4, note: 'b' },
    { progress: 0.4, note: 'b' },
  ],
  ['progress stays within its bounds', null, { progress: 1.7 }, { progress: 1 }],
  ['progress that is no number is unknown', null, { progress: Number.NaN }, { progress: null }],
  [
    'a job that is not saved yet shows when it began',
    null,
    {},
    { startedAt: '2027-01-01T10:00:01.000Z', endedAt: null },
  ],
  [
    'a job without a project belongs to its saved record',
    {},
    { projectId: undefined, note: 'b' },
    { projectId: 'p', note: 'b' },
  ],
])('%s', (_rule, saved, live, expected) => {
  // The array must match in length too: a saved and a live job with one id give exactly one row.
  expect(rows(saved ? [savedJob(saved)] : [], [liveJob(live)])).toMatchObject([expected])
})

test('the jobs of other core services and projects stay out', () => {
  // Each entry breaks one condition. The last has no project and no saved record to take it from,
  // so it is dropped as well.
  const others = [{ endpoint: 'http://other' }, { projectId: 'other' }, { projectId: undefined }]
  expect(others.flatMap((job) => rows([], [liveJob(job)]))).toEqual([])
})

test('active jobs come first, then the one that ended last', () => {
  const ended = (id: string, minute: number) =>
    savedJob({ id, status: 'done', endedAt: `2027-01-01T10:0${minute}:00.000Z` })
  // "a" and "b" ended in the same minute and are passed in reverse, so only the comparison of ids
  // can put "a" first.
  const jobs = rows([ended('old', 1), ended('b', 2), ended('a', 2), savedJob({ id: 'now' })], [])
  expect(jobs.map((job) => job.id)).toEqual(['now', 'a', 'b', 'old'])
})

test.each<[string, Partial<ProjectJobRow>, typeof board | null]>([
  ['its own', { board }, board],
  ['the one of its result', { result: { json: { _board: { projectId: 'p', ...board } } } }, board],
  ['none when the result is of another project', { result: { _board: { projectId: 'other', ...board } } }, null],
  ['none when nothing names one', {}, null],
])('the board of a job is %s', (_rule, job, expected) => {
  expect(projectJobBoard({ ...savedJob({}), ...job })).toEqual(expected)
})

test('a board waits for its own model and for that of the whole project', () => {
  // Same `sourceId` as `board` but another manifest: the model still counts, as only the source is
  // compared.
  const model = {
    ...savedJob({ id: 'model', kind: 'render_glb' }),
    board: { ...board, manifestSha256: 'b'.repeat(64) },
  }
  const video = savedJob({ id: 'video', kind: 'video' })
  const jobs = [savedJob({ kind: 'render_board' }), model, video]
  expect(activeModelOutputJobs(jobs, board)).toEqual({ model, video })
  // Without a board, a job that names one no longer matches, while the video, which names none,
  // stays.
  expect(activeModelOutputJobs(jobs)).toEqual({ model: undefined, video })
})
