import { createTaskQueue } from '@orvenix/common/tasks'
import type { BoardSourceSelection, InspectedBoardSource, ProjectBoardSources } from '@orvenix/model/assembly'
import { type QueryKey, skipToken, useQueries, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { inspectAssemblyBoard, inspectAssemblyBoardModel, inspectAssemblyPcbCheck } from './assembly-boards.ts'
import { boardSourceRows, inspectAssemblyCheckSummaries, inspectAssemblyModelSummaries } from './assembly-summaries.ts'
import { inspectBoardModelRevision, inspectPcbCheckRevision, inspectPcbPreviewRevision } from './board-revisions.ts'
import type { CoreClient } from '../connection/client.ts'
import { handAtRest } from '../connection/hand.ts'
import { inspectKeptOutputIdentity, type KeptOutputKind } from './kept-outputs.ts'
import { inspectOutputRevisions, type OutputRevisionTarget } from './output-revisions.ts'
import { inspectPcbParts } from './pcb-inspection.ts'
import { inspectPcbOutline } from './pcb-outline.ts'
import { useCoreClient } from '../connection/provider.tsx'
import { type Id, projectDataKey } from '../connection/query-keys.ts'
import { inspectPrintedCase } from './printed-case.ts'
import { inspectRouteReview } from './route-review.ts'
import { inspectAssemblySchematicPreview, inspectRootSchematicPreview } from './schematic-inspection.ts'
import { inspectSelectionIndex } from './selection-index.ts'
import { inspectVideoInputRevision } from './video-check.ts'

// What screens ask of a project's boards and saved outputs. However many of them ask, each question is answered once, and
// again after a change of the project.

type Board = BoardSourceSelection | null | undefined

interface Options {
  /** Off while nobody looks at the answer. */
  enabled?: boolean
}

interface BoardOptions extends Options {
  /** In a project with several boards the one that is meant. */
  board?: Board
}

interface SheetOptions extends Options {
  /** The drawing of the sheet; the first unless one is chosen. */
  selectedPath?: string | null
}

function useInspection<Answer>(
  queryKey: QueryKey,
  projectId: Id,
  enabled: boolean | undefined,
  inspect: (client: CoreClient, projectId: string) => Promise<Answer>,
) {
  const client = useCoreClient()
  return useQuery({ queryKey, queryFn: projectId ? () => inspect(client, projectId) : skipToken, enabled })
}

/** The same for one member board. */
function useMemberInspection<Answer>(
  queryKey: QueryKey,
  projectId: Id,
  board: Board,
  enabled: boolean | undefined,
  inspect: (client: CoreClient, projectId: string, board: BoardSourceSelection) => Promise<Answer>,
) {
  const client = useCoreClient()
  const queryFn = projectId && board ? () => inspect(client, projectId, board) : skipToken
  return useQuery({ queryKey, queryFn, enabled })
}

const boardKey = (board: Board) => [board?.sourceId ?? null, board?.manifestSha256 ?? null] as const

// Drawings, models and outputs

export const usePcbPreviewRevision = (
  projectId: Id,
  { enabled, directory = '.' }: Options & { directory?: string } = {},
) =>
  useInspection(
    projectDataKey('pcb-preview-revision', projectId, ...(directory === '.' ? [] : [directory])),
    projectId,
    enabled,
    (client, id) => inspectPcbPreviewRevision(client, id, directory),
  )

/** A hundred boards looked at all at once would leave the page no time for its user. */
const LANES = Array.from({ length: 4 }, createTaskQueue)

/** The states of the members' PCB drawings. `trackable`: there is a drawing in the project that has a state. */
export function useAssemblyPreviewRevisions(projectId: Id, sources: readonly InspectedBoardSource[]) {
  const client = useCoreClient()
  const rows = sources.map(({ source, status, previewPath, pcbSha256 }) => {
    const directory = source.location === 'project' ? source.directory : null
    const trackable = status === 'available' && Boolean(previewPath) && directory !== null
    return { sourceId: source.id, directory, pcbSha256, trackable }
  })
  const queries = useQueries({
    queries: rows.map(({ sourceId, directory, pcbSha256, trackable }, index) => ({
      queryKey: projectDataKey(
        'pcb-preview-revision',
        projectId,
        directory ?? 'unresolved',
        directory === null ? sourceId : pcbSha256,
      ),
      queryFn:
        projectId && directory !== null && trackable
          ? ({ signal }) =>
              LANES[index % LANES.length]!(async () => {
                await handAtRest()
                signal.throwIfAborted()
                return inspectPcbPreviewRevision(client, projectId, directory, pcbSha256)
              })
          : skipToken,
    })),
  })
  return rows.map(({ sourceId, trackable }, index) => ({ ...queries[index]!, sourceId, trackable }))
}

export const useBoardModelRevision = (projectId: Id, { enabled }: Options = {}) =>
  useInspection(projectDataKey('board-model-revision', projectId), projectId, enabled, inspectBoardModelRevision)

/** All together are one question: its answer for each of them. */
export function useOutputRevisions(projectId: Id, targets: readonly OutputRevisionTarget[], { enabled }: Options = {}) {
  const { baseUrl } = useCoreClient()
  // As one text: keys are compared at each drawing.
  const asked = useMemo(() => JSON.stringify(targets), [targets])
  const { data, isFetching, isPending, isError, refetch } = useInspection(
    projectDataKey('output-revision', projectId, baseUrl, asked),
    projectId,
    enabled !== false && targets.length > 0,
    (client) => inspectOutputRevisions(client, targets),
  )
  return targets.map(({ path }) => ({ path, data: data?.[path], isFetching, isPending, isError, refetch }))
}

/** What "keep this version" would keep. Its failures say why there is nothing to keep, so it isn't tried again. */
export function useKeptOutputIdentity(projectId: Id, kind: KeptOutputKind, { enabled }: Options = {}) {
  const client = useCoreClient()
  return useQuery({
    queryKey: projectDataKey('kept-output-identity', projectId, client.baseUrl, kind),
    queryFn: projectId ? () => inspectKeptOutputIdentity(client, projectId, kind) : skipToken,
    enabled,
    retry: false,
  })
}

export const usePcbCheckRevision = (projectId: Id, { enabled }: Options = {}) =>
  useInspection(projectDataKey('pcb-check-revision', projectId), projectId, enabled, inspectPcbCheckRevision)

export const useEnclosureSourceRevision = (projectId: Id, { enabled }: Options = {}) =>
  useInspection(projectDataKey('enclosure-source-revision', projectId), projectId, enabled, inspectPrintedCase)

export const useRootSchematicPreview = (projectId: Id, { enabled, selectedPath }: SheetOptions = {}) =>
  useInspection(projectDataKey('root-schematic-preview', projectId, selectedPath), projectId, enabled, (client, id) =>
    inspectRootSchematicPreview(client, id, selectedPath),
  )

export const useVideoInputRevision = (projectId: Id, path: Id) =>
  useInspection(projectDataKey('video-input-revision', projectId, path), projectId, Boolean(path), (client, id) =>
    inspectVideoInputRevision(client, id, path ?? ''),
  )

export function useVideoInputRevisions(projectId: Id, paths: readonly string[]) {
  const client = useCoreClient()
  const queries = useQueries({
    queries: paths.map((path) => ({
      queryKey: projectDataKey('video-input-revision', projectId, path),
      queryFn: projectId ? () => inspectVideoInputRevision(client, projectId, path) : skipToken,
    })),
  })
  return paths.map((path, index) => ({ ...queries[index]!, path }))
}

// Parts, outlines and routing of a saved PCB

/** Where the board's parts lie on its drawings. `scope` names the core service and the board, for all views of it alike. */
export function usePartSelectionIndex(projectId: Id, scope: string, { enabled, board }: BoardOptions = {}) {
  const client = useCoreClient()
  return useQuery({
    queryKey: projectDataKey('part-selection-index', projectId, scope),
    queryFn: projectId ? () => inspectSelectionIndex(client, projectId, board) : skipToken,
    enabled,
    staleTime: 30_000,
    retry: false,
  })
}

/** How far from a click on the drawing a part may lie, in millimetres. */
const NEAR_MM = 5

export const usePcbPartsNear = (
  projectId: Id,
  { x, y }: { x: number; y: number },
  { enabled, board }: BoardOptions = {},
) =>
  useInspection(
    projectDataKey('pcb-parts', projectId, ...(board ? ['source', ...boardKey(board)] : []), x, y),
    projectId,
    enabled,
    (client, id) => inspectPcbParts(client, id, { near: { x, y, radius: NEAR_MM } }, board),
  )

export const usePcbOutline = (projectId: Id, { enabled }: Options = {}) =>
  useInspection(projectDataKey('pcb-outline', projectId), projectId, enabled, inspectPcbOutline)

/** No event refreshes it: the routing screen does so before and after it applies the run. */
export const routeReviewKey = (projectId: Id, runId: Id, board?: Board) =>
  ['route-review', projectId, runId, board?.sourceId ?? '.', board?.manifestSha256 ?? '.'] as const

export const useRouteReview = (projectId: Id, runId: string, { enabled, board }: BoardOptions = {}) =>
  useInspection(routeReviewKey(projectId, runId, board), projectId, enabled, (client, id) =>
    inspectRouteReview(client, id, runId, board),
  )

// Member boards of an assembly

export const useAssemblySchematicPreview = (
  projectId: Id,
  board: Board,
  { enabled, selectedPath }: SheetOptions = {},
) =>
  useMemberInspection(
    projectDataKey('assembly-schematic-preview', projectId, ...boardKey(board), selectedPath),
    projectId,
    board,
    enabled,
    (client, id, selection) => inspectAssemblySchematicPreview(client, id, selection, selectedPath),
  )

export const useAssemblyBoardInspection = (projectId: Id, board: Board, { enabled }: Options = {}) =>
  useMemberInspection(
    projectDataKey('assembly-board-inspection', projectId, ...boardKey(board)),
    projectId,
    board,
    enabled,
    inspectAssemblyBoard,
  )

export const useAssemblyBoardModel = (projectId: Id, board: Board, { enabled }: Options = {}) =>
  useMemberInspection(
    projectDataKey('assembly-board-model', projectId, ...boardKey(board)),
    projectId,
    board,
    enabled,
    inspectAssemblyBoardModel,
  )

export const useAssemblyPcbCheck = (projectId: Id, board: Board, { enabled }: Options = {}) =>
  useMemberInspection(
    projectDataKey('assembly-pcb-check', projectId, ...boardKey(board)),
    projectId,
    board,
    enabled,
    inspectAssemblyPcbCheck,
  )

export const useAssemblyCheckSummaries = (projectId: Id, boards: ProjectBoardSources) =>
  useInspection(
    projectDataKey('assembly-check-summaries', projectId, boards.manifestSha256, boardSourceRows(boards)),
    projectId,
    true,
    (client, id) => inspectAssemblyCheckSummaries(client, id, boards),
  )

export const useAssemblyModelSummaries = (
  projectId: Id,
  boards: ProjectBoardSources | null | undefined,
  { enabled = true }: Options = {},
) =>
  useInspection(
    projectDataKey(
      'assembly-model-summaries',
      projectId,
      boards?.manifestSha256 ?? null,
      boards ? boardSourceRows(boards) : [],
    ),
    projectId,
    Boolean(boards) && enabled,
    async (client, id) => {
      if (!boards) throw new Error('Choose an assembly before reviewing model sources.')
      return inspectAssemblyModelSummaries(client, id, boards)
    },
  )
