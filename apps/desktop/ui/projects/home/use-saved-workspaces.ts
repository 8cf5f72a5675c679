/*
 * Brings together from queries and stores what home shows: the entries in their order, the work in
 * each project, the requests that wait for the user, and the state of loading. Order and running
 * work come from the pure functions of workspace-entries, computed again only when their inputs
 * change; the waiting requests are added up here.
 */
import { useMemo } from 'react'
import { useJobs } from '../../../data/accessors/jobs.ts'
import { recentProjectsKey } from '../../../data/accessors/project-threads.ts'
import { useProjects } from '../../../data/accessors/projects.ts'
import { useCoreIdentity } from '../../../data/accessors/service.ts'
import { useThreads } from '../../../data/accessors/threads.ts'
import { useWaitingThreads } from '../../../data/accessors/waiting.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { useRunsStore } from '../../../data/connection/runs-store.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { runningTasks, workspaceEntries } from './workspace-entries.ts'

/**
 * Shared on purpose: a new empty array on each render would count as a changed dependency and
 * defeat both useMemo calls.
 */
const NONE: never[] = []

/** All projects and ideas of the core service, and what is at work in them. */
export function useSavedWorkspaces() {
  const { baseUrl } = useCore()
  const { data: projects, isPending, isError, refetch } = useProjects()
  const { data: threads = NONE } = useThreads()
  const { data: coreId } = useCoreIdentity()
  const { data: jobs = NONE, isError: hidesTasks } = useJobs()
  const liveJobs = useRunsStore((store) => store.jobs)
  const runs = useRunsStore((store) => store.runsByThread)
  const recent = useUiStore((ui) => ui.recentProjectsByEndpoint[recentProjectsKey(coreId, baseUrl)]) ?? NONE

  const entries = useMemo(() => workspaceEntries(projects ?? NONE, threads, recent), [projects, threads, recent])
  const running = useMemo(
    () => runningTasks(jobs, liveJobs, baseUrl, threads, runs),
    [jobs, liveJobs, baseUrl, threads, runs],
  )
  const waitingThreads = useWaitingThreads()
  const waiting = new Map<string, number>()
  // Two threads of one project with 1 and 2 requests give 3. Threads that aren't in the list or
  // have no project are passed over.
  for (const { threadId, count } of waitingThreads) {
    const projectId = threads.find(({ id }) => id === threadId)?.projectId
    if (projectId) waiting.set(projectId, (waiting.get(projectId) ?? 0) + count)
  }
  // A failure is told only while there are no projects to show, so a failed refresh leaves those
  // already loaded in place.
  const state = {
    loading: isPending && 'Loading projects…',
    failed: isError && !projects && { title: 'Could not load projects', onRetry: () => void refetch() },
  }
  return { entries, running, waiting, state, hidesTasks }
}
