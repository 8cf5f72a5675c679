import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { useState } from 'react'
import { certain, type Check } from '../../../data/accessors/certain.ts'
import { assemblyCheckNeedsReview, assemblyModelNeedsReview } from '../../../data/inspections/assembly-summaries.ts'
import {
  useAssemblyCheckSummaries,
  useAssemblyModelSummaries,
  useAssemblyPreviewRevisions,
} from '../../../data/inspections/inspections.ts'
import { assemblyReviewRows } from './assembly-review-rows.ts'
import { useSteady } from './steady.ts'

/** What is known of all boards of an assembly. */
export function useBoardsInReview(projectId: string, data: ProjectBoardSources) {
  const previews = useAssemblyPreviewRevisions(projectId, data.sources)
  const checkQuery = useAssemblyCheckSummaries(projectId, data)
  const modelQuery = useAssemblyModelSummaries(projectId, data)
  const queries = [...previews, checkQuery, modelQuery]
  const steady = useSteady(queries)
  const checks = steady(useLastAnswer(checkQuery))
  const models = steady(useLastAnswer(modelQuery))

  const drawings = new Map(previews.map((check) => [check.sourceId, steady(check)]))
  const attention = new Set(
    [
      ...(certain(checks) ?? []).filter(assemblyCheckNeedsReview),
      ...(certain(models) ?? []).filter(assemblyModelNeedsReview),
    ].map(({ sourceId }) => sourceId),
  )
  return {
    rows: assemblyReviewRows(data, drawings, attention),
    /** The saved PCB drawings, by the id of their source. */
    drawings,
    /** The ids of the sources whose saved check or model needs a look. */
    attention,
    checks,
    models,
    /** Whether the order of the boards is the last word for now. */
    isSettled: queries.every(({ isFetching }) => !isFetching),
    recheck() {
      for (const query of [...previews.filter(({ trackable }) => trackable), checkQuery, modelQuery])
        void query.refetch()
    },
  }
}

/** A board that has changed makes it another question. Until that has its answer, the one before counts. */
function useLastAnswer<Data>({ data, isFetching, isError }: Check<Data>): Check<Data> {
  const [last, setLast] = useState(data)
  if (data !== undefined && data !== last) setLast(data)
  return { data: data ?? last, isFetching, isError }
}
