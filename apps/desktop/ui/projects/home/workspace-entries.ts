/*
 * Turns projects, threads, jobs and runs into what home shows, without keeping any state. Entries
 * are built first, each with its title and its own threads, and the search then works on those
 * entries. Work is counted apart from them, by project id, so a caller joins the two by that id.
 */
import { compareNames } from '@orvenix/common/collate'
import { type Job, jobIsActive } from '@orvenix/model/jobs'
import type { ProjectSummary } from '@orvenix/model/projects'
import type { ThreadRecord } from '@orvenix/model/threads'
import { projectJobs } from '../../../data/accessors/jobs.ts'
import { draftWorkspaceTitle } from '../../../data/accessors/project-threads.ts'
import type { LiveJob, LiveRun } from '../../../data/connection/runs-store.ts'

/** A project or an idea, as home shows it. */
export interface WorkspaceEntry {
  project: ProjectSummary
  /**
   * May differ from the project's name, as an idea without one can be titled by its conversation.
   */
  title: string
  /** Its own conversations. */
  threads: readonly ThreadRecord[]
}

const NONE: readonly never[] = []

/** Those opened last come first, then all others by their names. */
export function workspaceEntries(
  projects: readonly ProjectSummary[],
  threads: readonly ThreadRecord[],
  recentIds: readonly string[],
): WorkspaceEntry[] {
  const byId = new Map(projects.map((project) => [project.id, project]))
  // An id without a project adds an empty list and so disappears, and the Set drops repeats but
  // keeps the order of first mention. It holds the very objects of the input, which lets the next
  // line compare by identity.
  const visited = new Set(recentIds.flatMap((id) => byId.get(id) ?? []))
  const others = projects.filter((project) => !visited.has(project))
  const threadsOf = byProject(threads)
  return [...visited, ...others.toSorted((a, b) => compareNames(a.name, b.name))].map((project) => {
    const own = threadsOf.get(project.id) ?? NONE
    return { project, title: draftWorkspaceTitle(project, own), threads: own }
  })
}

/** Sorted once: looking through all of them for each project takes long where there are thousands. */
function byProject(threads: readonly ThreadRecord[]): Map<string, ThreadRecord[]> {
  const groups = new Map<string, ThreadRecord[]>()
  for (const thread of threads) {
    if (thread.projectId === null) continue
    const group = groups.get(thread.projectId)
    if (group) group.push(thread)
    else groups.set(thread.projectId, [thread])
  }
  return groups
}

export function matchingEntries(entries: readonly WorkspaceEntry[], search: string): readonly WorkspaceEntry[] {
  const wanted = search.trim().toLocaleLowerCase()
  // A blank search hands back the same array, not a copy.
  if (!wanted) return entries
  return entries.filter(({ project: { name, path }, title }) =>
    `${title} ${name} ${path}`.toLocaleLowerCase().includes(wanted),
  )
}

/** How many jobs and agents are at work in each project; one without any isn't named. */
export function runningTasks(
  saved: readonly Job[],
  live: Readonly<Record<string, LiveJob>>,
  endpoint: string,
  threads: readonly ThreadRecord[],
  runs: Readonly<Record<string, LiveRun>>,
): Map<string, number> {
  const counts = new Map<string, number>()
  // Zero is never stored. That matters for a project whose only active job belongs to another
  // endpoint: it is among the busy ones, yet has nothing to count here.
  const count = (projectId: string, more: number) => {
    if (more > 0) counts.set(projectId, (counts.get(projectId) ?? 0) + more)
  }
  // Finds the projects worth a closer look, so projectJobs runs for these alone. A job both saved
  // and live does no harm, as the Set holds project ids and the counting comes later.
  const busy = new Set([...saved, ...Object.values(live)].filter(jobIsActive).map(({ projectId }) => projectId))
  for (const projectId of busy) {
    if (projectId) count(projectId, projectJobs(projectId, saved, live, endpoint).filter(jobIsActive).length)
  }
  // Each thread with a run adds one agent, on top of the jobs counted above.
  for (const { id, projectId } of threads) if (projectId && runs[id]) count(projectId, 1)
  return counts
}
