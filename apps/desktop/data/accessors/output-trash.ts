import { jobIsActive } from '@orvenix/model/jobs'
import type { FileEntry } from '@orvenix/model/projects'
import { skipToken, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useCoreClient } from '../connection/provider.tsx'
import type { Id } from '../connection/query-keys.ts'
import { useRunsStore } from '../connection/runs-store.ts'
import { projectJobs, useJobs } from './jobs.ts'

/** As many files as one review may name. */
const REVIEW_LIMIT = 2000

/**
 * Which of the outputs may move to the trash, asked again when one of them changes and when work in the project begins or
 * ends. `projectActive`: something is at work there and may need them.
 */
export function useOutputTrashReview(projectId: Id, files: readonly Pick<FileEntry, 'path' | 'size' | 'mtime'>[]) {
  const client = useCoreClient()
  const live = useRunsStore((runs) => runs.jobs)
  const { data: saved = [] } = useJobs(Boolean(projectId), projectId)
  const active = projectJobs(projectId ?? '', saved, live, client.baseUrl).filter(jobIsActive)
  // As one text: keys are compared at each drawing, and there may be hundreds of files.
  const versions = useMemo(() => JSON.stringify(files.map(({ path, size, mtime }) => [path, size, mtime])), [files])
  const isPossible = files.length > 0 && files.length <= REVIEW_LIMIT
  const review = useQuery({
    queryKey: ['output-trash-review', client.baseUrl, projectId, versions, active.map(({ id }) => id).toSorted()],
    queryFn:
      projectId && isPossible
        ? () =>
            client.reviewOutputTrash(
              projectId,
              files.map(({ path }) => path),
            )
        : skipToken,
    staleTime: 5000,
  })
  return { ...review, projectActive: active.length > 0 }
}

/** For actions: what goes into the trash of a project, and comes back. */
export function useOutputTrash() {
  const { reviewOutputTrash, moveOutputsToTrash, listOutputTrash, restoreOutputTrash } = useCoreClient()
  return { reviewOutputTrash, moveOutputsToTrash, listOutputTrash, restoreOutputTrash }
}
