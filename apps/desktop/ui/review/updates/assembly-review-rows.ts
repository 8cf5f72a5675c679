import type {
  AssemblyBoardInstance,
  BoardSourceSelection,
  InspectedBoardSource,
  ProjectBoardSources,
} from '@orvenix/model/assembly'
import { certain, type Check } from '../../../data/accessors/certain.ts'
import {
  type AssemblySelection,
  availableSource,
  captureAssemblySelection,
} from '../../../data/inspections/assembly.ts'
import type { PcbPreviewState } from '../../../data/inspections/board-revisions.ts'
import { NOT_ASKED } from './standing.ts'

/** One board design of an assembly. */
export interface AssemblyReviewRow {
  sourceId: string
  name: string
  /** Where the assembly uses it. */
  instances: AssemblyBoardInstance[]
  status: string
  /** Somebody should look at it. */
  warning: boolean
  note: string
  /** Null where its files can't be read. */
  board: BoardSourceSelection | null
  /** The first place where the assembly uses it, for the views that show one of them. */
  selection: AssemblySelection | null
  /** Whether its saved drawing is known to show the PCB as it is. */
  previewCurrent: boolean
}

const WITHOUT_FILES: Record<InspectedBoardSource['status'], string> = {
  unresolved: 'Source not imported',
  blocked: 'Source needs review',
  missing: 'Source missing',
  available: 'Source missing',
}

const PREVIEWS: Record<PcbPreviewState, string> = {
  'matches-source': 'Preview matches saved PCB',
  'source-changed': 'PCB changed since preview',
  'artifact-changed': 'Preview changed · unverified',
  'missing-source': 'PCB source missing',
  'missing-artifact': 'Preview file missing',
  untracked: 'Saved preview · unverified',
}

/** The boards of an assembly, those first that need attention. `previews` are their saved drawings, by the id of the source. */
export function assemblyReviewRows(
  data: ProjectBoardSources,
  previews: ReadonlyMap<string, Check<PcbPreviewState>>,
  attentionSources: ReadonlySet<string> = new Set(),
): AssemblyReviewRow[] {
  const { mode, assembly, sources, manifestSha256 } = data
  if (mode !== 'assembly' || !assembly) return []
  const rows = sources.map((row): AssemblyReviewRow => {
    const { id: sourceId, name } = row.source
    const instances = assembly.instances.filter((instance) => instance.sourceId === sourceId)
    const preview = previews.get(sourceId) ?? NOT_ASKED
    const isAvailable = availableSource(data, sourceId) !== null
    return {
      sourceId,
      name,
      instances,
      status: isAvailable ? previewStatus(row, preview) : WITHOUT_FILES[row.status],
      warning: !isAvailable || needsReview(preview.data),
      note: row.reason ?? usage(name, instances),
      board: isAvailable && manifestSha256 ? { sourceId, manifestSha256 } : null,
      selection: (isAvailable && instances[0] && captureAssemblySelection(data, instances[0].id)) || null,
      previewCurrent: isAvailable && Boolean(row.previewPath) && certain(preview) === 'matches-source',
    }
  })
  const isFirst = ({ warning, sourceId }: AssemblyReviewRow) => warning || attentionSources.has(sourceId)
  return rows.toSorted((a, b) => Number(isFirst(b)) - Number(isFirst(a)))
}

function previewStatus({ previewPath }: InspectedBoardSource, { data, isFetching, isError }: Check<PcbPreviewState>) {
  if (isFetching) return 'Checking preview…'
  if (isError) return 'Preview check unavailable'
  return previewPath ? PREVIEWS[data ?? 'untracked'] : 'No saved preview'
}

const needsReview = (state?: PcbPreviewState) =>
  state !== undefined && state !== 'matches-source' && state !== 'untracked'

function usage(name: string, instances: readonly AssemblyBoardInstance[]): string {
  const [first, ...others] = instances
  if (!first) return 'No board instance uses this source'
  if (others.length > 0) return `Shared source · ${instances.length} boards`
  return first.name === name ? '1 board' : first.name
}
