import type { ProjectSummary } from '@orvenix/model/projects'
import type { ThreadRecord } from '@orvenix/model/threads'
import { useMemo } from 'react'
import { type Id } from '../connection/query-keys.ts'
import { type LiveRun, useRunsStore } from '../connection/runs-store.ts'
import { useThreads } from './threads.ts'

/** The project's newest thread that isn't archived. */
export function draftConversation(projectId: string, threads: readonly ThreadRecord[]): ThreadRecord | undefined {
  return threads
    .filter((thread) => thread.projectId === projectId && !thread.archived)
    .toSorted(
      (a, b) =>
        b.updatedAt.localeCompare(a.updatedAt) || b.createdAt.localeCompare(a.createdAt) || b.id.localeCompare(a.id),
    )[0]
}

/** What the project is called on screen. An idea without a name of its own goes by its conversation. */
export function draftWorkspaceTitle(
  project: Pick<ProjectSummary, 'id' | 'name' | 'isDraft'>,
  threads: readonly ThreadRecord[],
): string {
  if (!project.isDraft || project.name !== 'Untitled idea') return project.name
  const title = draftConversation(project.id, threads)?.title.trim()
  return title && title !== 'New chat' ? title : project.name
}

/** Under what the projects that the user has opened are remembered. A core service keeps them when its address changes. */
export const recentProjectsKey = (coreId: string | null | undefined, baseUrl: string): string =>
  coreId ? `core:${coreId}` : baseUrl

export interface AssistantRun {
  thread: ThreadRecord
  run: LiveRun
}

/** The agents at work in the project's threads, the longest at work first. */
export function projectAssistantRuns(
  projectId: string,
  threads: readonly ThreadRecord[],
  live: Readonly<Record<string, LiveRun>>,
): AssistantRun[] {
  return threads
    .flatMap((thread) => {
      const run = live[thread.id]
      return thread.projectId === projectId && run ? [{ thread, run }] : []
    })
    .toSorted((a, b) => a.run.startedAt - b.run.startedAt)
}

export function useProjectAssistantRuns(projectId: Id) {
  const { data: threads, isPending, isError } = useThreads({ projectId })
  const live = useRunsStore((runs) => runs.runsByThread)
  const runs = useMemo(() => projectAssistantRuns(projectId ?? '', threads ?? [], live), [projectId, threads, live])
  return { runs, isPending, isError }
}
