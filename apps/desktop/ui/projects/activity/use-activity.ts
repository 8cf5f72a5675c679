/*
 * Joins the project's saved and live jobs into one list, splits it by state, and adds the
 * conversations in which an agent runs. The resulting object feeds the choice of the first filter,
 * so both read the same counts.
 */
import { jobIsActive } from '@orvenix/model/jobs'
import { useMemo } from 'react'
import { projectJobs, useJobs } from '../../../data/accessors/jobs.ts'
import { useProjectAssistantRuns } from '../../../data/accessors/project-threads.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { useRunsStore } from '../../../data/connection/runs-store.ts'
import { activityNeedsAttention } from './activity.ts'

export type ActivityFilter = 'active' | 'attention' | 'recent'

/** What is at work in the project, and what was. */
export function useActivity(projectId: string) {
  const { baseUrl: endpoint } = useCore()
  const saved = useJobs(true, projectId)
  const live = useRunsStore((runs) => runs.jobs)
  const { runs: conversations } = useProjectAssistantRuns(projectId)
  const jobs = useMemo(() => {
    const all = projectJobs(projectId, saved.data ?? [], live, endpoint)
    const recent = all.filter((job) => !jobIsActive(job))
    // A job that isn't active is in recent, and also in attention if it needs the user. An active
    // job is in neither, even if it would pass that test.
    return { active: all.filter(jobIsActive), attention: recent.filter(activityNeedsAttention), recent }
  }, [projectId, saved.data, live, endpoint])
  // With 2 active jobs and 1 conversation this is 3. Conversations count too, so one running chat
  // is enough to begin with 'active'.
  return { endpoint, saved, jobs, conversations, busy: jobs.active.length + conversations.length }
}

export type Activity = ReturnType<typeof useActivity>

/** What is of most interest while the user has chosen nothing. */
export const firstFilter = ({ busy, jobs }: Activity): ActivityFilter =>
  busy > 0 ? 'active' : jobs.attention.length > 0 ? 'attention' : 'recent'
