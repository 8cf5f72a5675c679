/*
 * Gathers what three queries know of the boards' sources into maps keyed by source id, so that a
 * board's notes can be looked up without searching lists.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import {
  useAssemblyCheckSummaries,
  useAssemblyModelSummaries,
  useAssemblyPreviewRevisions,
} from '../../../data/inspections/inspections.ts'
import type { PreviewFacts, SourceFacts } from './board-notes.ts'

/** Looks at the saved drawings, models and check reports of all boards. */
export function useSourceFacts(projectId: string, boards: ProjectBoardSources): SourceFacts {
  const previews = useAssemblyPreviewRevisions(projectId, boards.sources)
  const models = useAssemblyModelSummaries(projectId, boards)
  const checks = useAssemblyCheckSummaries(projectId, boards)
  return {
    previews: new Map(
      previews.map(({ sourceId, data, isFetching, isError }, index): [string, PreviewFacts] => [
        sourceId,
        { state: data, checking: isFetching, failed: isError, exists: Boolean(boards.sources[index]?.previewPath) },
      ]),
    ),
    models: bySource(models),
    checks: bySource(checks),
  }
}

/**
 * Without success the map is empty, even if older rows are still held. Of rows with the same
 * source id the last one counts.
 */
const bySource = <Row extends { sourceId: string }>({ data, isSuccess }: { data?: Row[]; isSuccess: boolean }) =>
  new Map(isSuccess ? data?.map((row) => [row.sourceId, row]) : [])
