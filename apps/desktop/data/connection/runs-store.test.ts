/*
 * Exercises the store of live runs and jobs, and the two functions that bring it back in line with
 * the core service. The tests share one module-wide store, so it is emptied before each of them.
 * The first two feed the store events in an awkward order and look at what remains. The last two
 * give the sync functions a made-up service answer and compare the store with it.
 */
import { beforeEach, expect, test } from 'vitest'
import { syncLiveJobs, syncLiveRuns } from './live-runs.ts'
import { type LiveRun, useRunsStore } from './runs-store.ts'

const run = (runId: string, threadId = 't'): LiveRun => ({ runId, threadId, agentId: 'claude', startedAt: 0 })
/**
 * Has to be called anew for each look: every change puts a new state object in place, so a kept
 * one would show old contents.
 */
const store = useRunsStore.getState
const liveIds = () => Object.values(store().runsByThread).map((live) => live.runId)

beforeEach(() => useRunsStore.setState({ runsByThread: {}, threadByRun: {}, jobs: {} }))

test('the late end of a run leaves the next one at work', () => {
  store().startRun(run('first'))
  store().setRunError('first', 'busy')
  store().startRun(run('second'))
  store().setRunUsage('second', { inputTokens: 5 })
  store().setRunUsage('second', { outputTokens: 7 })
  // By now the second run has taken the place of the first under thread t, so no entry has this id
  // and nothing is removed.
  store().endRun('first')
  expect(store().runsByThread).toEqual({ t: { ...run('second'), usage: { inputTokens: 5, outputTokens: 7 } } })
  expect(store().threadByRun).toEqual({ first: 't', second: 't' })
})

test('a job that has ended does not start again when its caller hears of it late', () => {
  const job = { jobId: 'j', endpoint: 'http://core', kind: 'verify_drc', status: 'running', startedAt: 0 } as const
  store().patchJob('j', { status: 'done' })
  expect(store().jobs).toEqual({})
  store().upsertJob(job)
  store().patchJob('j', { status: 'done', result: 1 })
  // The late copy still says running, but the stored status is done and wins. The project is
  // added, and the result stays because the copy has no such key.
  store().upsertJob({ ...job, projectId: 'p' })
  expect(store().jobs).toEqual({ j: { ...job, projectId: 'p', status: 'done', result: 1 } })
})

test('the live runs are those of the core service again', async () => {
  for (const live of [run('a', '1'), run('b', '2'), run('c', '3')]) store().startRun(live)
  const answer = [run('a', '1'), run('new', '2')].map((live) => ({ ...live, startedAt: '2027-01-01T00:00:00Z' }))
  // Runs b and c are gone from the answer, which gives threads 2 and 3; the run that is new in
  // thread 2 names it once more.
  expect(await syncLiveRuns({ liveRuns: async () => answer })).toEqual(['2', '3', '2'])
  expect(liveIds()).toEqual(['a', 'new'])
  // A service that can't be reached proves no run ended, so the store must stay as it is.
  expect(await syncLiveRuns({ liveRuns: () => Promise.reject(new Error('offline')) })).toEqual([])
  expect(liveIds()).toEqual(['a', 'new'])
})

test('jobs that ended unnoticed have ended', async () => {
  const baseUrl = 'http://core'
  const job = { endpoint: baseUrl, kind: 'render_glb', status: 'running', startedAt: 0 } as const
  for (const jobId of ['done', 'lost', 'running']) store().upsertJob({ ...job, jobId })
  // A job of another endpoint is absent from this service's list too, yet must keep running,
  // unlike the lost one, which becomes cancelled.
  store().upsertJob({ ...job, jobId: 'elsewhere', endpoint: 'http://other' })
  const saved = {
    kind: job.kind,
    projectId: null,
    progress: null,
    note: null,
    error: null,
    startedAt: '',
    endedAt: null,
  }
  const listJobs = async () => [
    { ...saved, id: 'done', status: 'done' as const, result: 1 },
    { ...saved, id: 'running', status: 'running' as const },
  ]
  await syncLiveJobs({ baseUrl, listJobs })
  const states = Object.entries(store().jobs).map(([id, { status, result }]) => [id, status, result])
  expect(states).toEqual([
    ['done', 'done', 1],
    ['lost', 'cancelled', undefined],
    ['running', 'running', undefined],
    ['elsewhere', 'running', undefined],
  ])
})
