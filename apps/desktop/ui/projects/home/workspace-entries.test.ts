/*
 * Tests the pure functions behind home with small records made by hand: the order of entries,
 * their titles, the search, and the count of work in each project. No store or component takes
 * part.
 */
import type { Job } from '@orvenix/model/jobs'
import type { ProjectSummary } from '@orvenix/model/projects'
import type { ThreadRecord } from '@orvenix/model/threads'
import { expect, test } from 'vitest'
import type { LiveJob, LiveRun } from '../../../data/connection/runs-store.ts'
import { matchingEntries, runningTasks, workspaceEntries } from './workspace-entries.ts'

const project = (id: string, name: string, more: Partial<ProjectSummary> = {}): ProjectSummary => ({
  id,
  name,
  path: `/home/ada/${name}`,
  createdAt: '',
  updatedAt: '',
  ...more,
})
const thread = (id: string, projectId: string, title = '') =>
  ({ id, projectId, title, archived: false, createdAt: '', updatedAt: '' }) as ThreadRecord

const titles = (entries: readonly { title: string }[]) => entries.map(({ title }) => title)

test('what was opened last comes first, then the others by name', () => {
  const projects = [project('10', 'Board 10'), project('2', 'Board 2'), project('a', 'Amp'), project('l', 'Lamp')]
  // No project has the id 'deleted', so it must vanish without a gap. Lamp and Board 10 keep the
  // order of the recent ids; Amp and Board 2 follow by name.
  const entries = workspaceEntries(projects, [], ['l', 'deleted', '10'])
  expect(titles(entries)).toEqual(['Lamp', 'Board 10', 'Amp', 'Board 2'])
})

test('an idea without a name is shown and found by its conversation, a project also by its folder', () => {
  const idea = (id: string) => project(id, 'Untitled idea', { isDraft: true, path: `/ideas/${id}` })
  const projects = [idea('i1'), idea('i2'), project('p', 'Charger', { path: '/home/ada/USB/charger' })]
  // 'New chat' doesn't serve as a title, so the first idea stays untitled, while the second takes
  // 'A desk lamp'. The project keeps its own name whatever its thread is called.
  const threads = [thread('t1', 'i1', 'New chat'), thread('t2', 'i2', 'A desk lamp'), thread('t3', 'p', 'Lamp')]
  const entries = workspaceEntries(projects, threads, [])
  // The order goes by the project's name, not the title shown. Both ideas are named 'Untitled
  // idea', so they follow Charger and stay as they were given.
  expect(titles(entries)).toEqual(['Charger', 'Untitled idea', 'A desk lamp'])
  // Case and outer spaces don't matter. Charger stays out although its thread is titled Lamp,
  // since threads aren't searched.
  expect(titles(matchingEntries(entries, ' LAMP '))).toEqual(['A desk lamp'])
  expect(titles(matchingEntries(entries, 'usb'))).toEqual(['Charger'])
})

test('jobs and agents at work are counted together, each job once', () => {
  const saved = [
    { id: 'j1', projectId: 'p', status: 'running' },
    { id: 'j2', projectId: 'p', status: 'done' },
  ] as Job[]
  const live = (jobId: string, projectId: string, endpoint = 'here'): LiveJob => ({
    jobId,
    projectId,
    endpoint,
    kind: 'drc',
    status: 'running',
    startedAt: 0,
  })
  const jobs = { j1: live('j1', 'p'), j2: live('j2', 'p'), j3: live('j3', 'p'), j4: live('j4', 'q', 'elsewhere') }
  const runs = { t1: {} as LiveRun }
  // Three for p: j1 once although it is both saved and live, j3, and the agent in t1. j2 is
  // already saved as done, j4 runs at another endpoint and t2 has no run, so q and r are absent.
  expect([...runningTasks(saved, jobs, 'here', [thread('t1', 'p'), thread('t2', 'r')], runs)]).toEqual([['p', 3]])
})
