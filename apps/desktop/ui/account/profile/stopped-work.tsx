/*
 * Warns which agents and jobs a restart of the core service would end, from the runs store and the
 * names the service gives.
 */
import { jobIsActive } from '@orvenix/model/jobs'
import { useDoctor } from '../../../data/accessors/service.ts'
import { useThreads } from '../../../data/accessors/threads.ts'
import { useRunsStore } from '../../../data/connection/runs-store.ts'

/** Says what ends when the core service starts anew; nothing while all is quiet. */
export function StoppedWork() {
  const runs = useRunsStore((store) => store.runsByThread)
  const hasJobs = useRunsStore((store) => Object.values(store.jobs).some(jobIsActive))
  const { data: threads = [] } = useThreads()
  const { data: doctor } = useDoctor()
  // Names may not be loaded yet: an unknown agent becomes "the agent", and an unknown thread is
  // left out.
  const agents = Object.values(runs).map(({ agentId, threadId }) => {
    const name = doctor?.agents.find(({ id }) => id === agentId)?.displayName ?? 'the agent'
    const title = threads.find(({ id }) => id === threadId)?.title
    return title ? `${name} in “${title}”` : name
  })
  // With active jobs but no runs, the joined list is empty and the general wording takes its
  // place.
  if (agents.length === 0 && !hasJobs) return null
  return (
    <p className="text-sm wrap-anywhere text-warning">
      This starts the core service anew, and stops {agents.join(' and ') || 'the work that is under way'}.
    </p>
  )
}
