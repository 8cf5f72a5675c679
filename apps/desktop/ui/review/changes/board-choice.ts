import type { InspectedBoardSource, ProjectBoardSources } from '@orvenix/model/assembly'
import { restoreAssemblySelection } from '../../../data/inspections/assembly.ts'

/**
 * The board of an assembly whose revisions are compared: the one chosen here, else the one that the project's other views
 * show, else the first that can be read. The id can be one that the assembly declares no more.
 */
export function comparedSource(
  data: ProjectBoardSources,
  chosen: string | null,
  saved: unknown,
): { sourceId: string | undefined; row: InspectedBoardSource | undefined } {
  const { sources } = data
  const first = sources.find(({ status }) => status === 'available') ?? sources[0]
  const sourceId = chosen ?? restoreAssemblySelection(data, saved)?.sourceId ?? first?.source.id
  return { sourceId, row: sources.find(({ source }) => source.id === sourceId) }
}
