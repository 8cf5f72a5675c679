import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { type AssemblyNode, assemblySourcesToReview } from '../../../data/inspections/assembly.ts'
import {
  type AssemblyCheckSummary,
  assemblyCheckNeedsReview,
  assemblyCheckSummaryLabel,
  assemblyModelNeedsReview,
  type AssemblyModelSummary,
  assemblyModelSummaryLabel,
} from '../../../data/inspections/assembly-summaries.ts'
import type { PcbPreviewState } from '../../../data/inspections/board-revisions.ts'
import type { OverviewImage } from '../../widgets/board-images.ts'

/** How the saved drawing of a PCB stands. */
export interface PreviewFacts {
  state: PcbPreviewState | undefined
  checking: boolean
  failed: boolean
  exists: boolean
}

export function previewCopy({ state, checking, failed, exists }: PreviewFacts): string {
  if (checking) return 'Checking preview…'
  if (failed) return 'Preview check unavailable'
  if (!exists) return 'No saved preview'
  if (state === 'matches-source') return 'Preview matches saved PCB'
  if (state === 'source-changed') return 'PCB changed since preview'
  return state === 'artifact-changed' ? 'Preview changed · unverified' : 'Saved preview · unverified'
}

/** What is known of the saved files of each board source, by its id. */
export interface SourceFacts {
  previews: ReadonlyMap<string, PreviewFacts>
  /** Empty until both are known, and when they can't be read. */
  models: ReadonlyMap<string, AssemblyModelSummary>
  checks: ReadonlyMap<string, AssemblyCheckSummary>
}

/** The sources that need a look, each once. */
export function sourcesToReview(boards: ProjectBoardSources, { previews, models, checks }: SourceFacts): string[] {
  const previewStates = Object.fromEntries([...previews].map(([id, { state }]) => [id, state]))
  const changedModels = [...models.values()].filter(assemblyModelNeedsReview)
  const openChecks = [...checks.values()].filter(assemblyCheckNeedsReview)
  return [
    ...new Set([
      ...assemblySourcesToReview(boards, previewStates),
      ...[...changedModels, ...openChecks].map(({ sourceId }) => sourceId),
    ]),
  ]
}

/** The line below the name of a board. `image` is the best of its saved pictures. */
export function boardNote(
  { instance: { sourceId }, source }: Pick<AssemblyNode, 'instance' | 'source'>,
  { previews, models, checks }: SourceFacts,
  image: OverviewImage | undefined,
): string {
  const model = models.get(sourceId)
  if (assemblyModelNeedsReview(model)) return assemblyModelSummaryLabel(model)
  const check = checks.get(sourceId)
  if (assemblyCheckNeedsReview(check)) return assemblyCheckSummaryLabel(check)
  if (source?.status === 'unresolved') return 'Source not imported'
  if (source?.status === 'blocked') return 'Source needs review'
  if (source?.status !== 'available') return 'Source missing'
  if (image && image.kind !== 'pcb') return 'Saved image · freshness unverified'
  return previewCopy(previews.get(sourceId) ?? UNKNOWN)
}

const UNKNOWN: PreviewFacts = { state: undefined, checking: false, failed: false, exists: false }
