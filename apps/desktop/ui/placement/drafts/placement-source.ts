import { compareTexts } from '@orvenix/common/collate'
import { computerOf } from '@orvenix/common/loopback'
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { PCB_PATH } from '@orvenix/model/project-files'
import type { ProjectDetail } from '@orvenix/model/projects'
import { restoreAssemblySelection } from '../../../data/inspections/assembly.ts'

/** The saved board to which a draft belongs, at one revision of its file. */
export interface PlacementSource {
  projectId: string
  path: string
  /** Of the board's file. */
  sha256: string
  /** Of a member of an assembly only. */
  sourceId?: string | undefined
}

/**
 * Names the source for everything that is kept of a draft on this device. `endpoint` is the core service's address: with each
 * start the one on this computer has another, and drafts outlive that.
 */
export const placementSourceKey = (endpoint: string, { projectId, path, sha256, sourceId }: PlacementSource): string =>
  JSON.stringify([computerOf(endpoint.replace(/\/$/, '')), projectId, path, sha256, sourceId ?? null])

/** Where the draft is saved in the project. */
export const placementSourceDraftPath = ({ sha256, sourceId, path }: PlacementSource): string =>
  `placement/drafts/${sha256}/${encodeURIComponent(sourceId ?? 'root')}/${path}.placement.json`

export type PlacementTarget = Pick<PlacementSource, 'path' | 'sourceId'>

/** The board to edit; null when there is none, or none of an assembly's boards is chosen. `saved` is the user's choice. */
export function placementSourceTarget(boards: ProjectBoardSources | undefined, saved: unknown): PlacementTarget | null {
  if (!boards) return null
  if (boards.mode === 'single') return { path: PCB_PATH }
  const selection = restoreAssemblySelection(boards, saved)
  const row = boards.sources.find(({ source }) => source.id === selection?.sourceId)
  if (!selection || row?.status !== 'available' || row.source.location !== 'project' || !row.pcbPath) return null
  return { path: row.pcbPath, sourceId: selection.sourceId }
}

/** The boards of a project that can be opened in a draft, the project's own first. */
export const placementBoardFiles = (files: ProjectDetail['files']): string[] =>
  files
    .map(({ path }) => path)
    .filter((path) => /\.kicad_pcb$/i.test(path) && !path.startsWith('placement/'))
    .toSorted((one, other) => Number(other === PCB_PATH) - Number(one === PCB_PATH) || compareTexts(one, other))
