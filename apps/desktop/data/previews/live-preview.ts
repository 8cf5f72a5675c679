import { remembered } from '@orvenix/common/remembered'
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { PCB_PATH, PCB_SVG_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import type { FileEntry, ProjectDetail } from '@orvenix/model/projects'
import { onlineManager, type Query, skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback, useEffect, useMemo, useState } from 'react'
import { useBoardSources, useProject } from '../accessors/projects.ts'
import { useSettledValue } from '../accessors/settled-value.ts'
import { boardPath, type BoardRef } from '../connection/board-ref.ts'
import {
  forgetEarlierPreviews,
  type PreviewKind,
  PreviewInTrashError,
  type PreviewScope,
  refreshPreviewPresence,
} from '../connection/preview-cache.ts'
import { useCoreClient } from '../connection/provider.tsx'
import {
  livePreviewKey,
  type ProjectData,
  projectDataKey,
  projectKey,
  projectTextKey,
} from '../connection/query-keys.ts'
import { selectedSource } from '../inspections/assembly.ts'
import { ARTIFACTS, OvertakenError, type PreviewResults, preparePreview } from './prepare-preview.ts'
import { previewRevision, readPreviewInputs, sourcesOf } from './preview-inputs.ts'
import { inputQueue, previewInputStamp, previewQueue, priority } from './preview-queue.ts'

export interface PreviewOptions {
  /** Off while it isn't certain which board is meant. */
  enabled?: boolean | undefined
  /** The user is looking at it: it is prepared before all others. */
  foreground?: boolean | undefined
  /** The user goes on with the saved picture, although the board has changed since. */
  isKept?: boolean | undefined
}

const SETTLE_MS = 500

/** What may have changed when a preview has been made. */
const MADE_WITH_PREVIEWS = new Set<unknown>([
  'project',
  'file',
  'board-sources',
  'part-selection-index',
  'pcb-preview-revision',
  'board-model-revision',
  'assembly-board-model',
  'root-schematic-preview',
  'assembly-schematic-preview',
] satisfies ProjectData[])

/** Asked of the same list for each picture of each board. */
const pathsOf = remembered((files: readonly FileEntry[]) => new Set(files.map(({ path }) => path)))

/** A map of a hundred boards would otherwise read all their drawings again whenever one of them has been made. */
function isOfAnotherBoard(data: unknown, place: unknown, board: BoardRef): boolean {
  if (typeof place !== 'string') return false
  if (data === 'file') return !place.startsWith(boardPath(board, 'renders/'))
  return data === 'pcb-preview-revision' && place !== board.directory
}

/**
 * One kind of picture of a saved board, made anew whenever the board is saved. Until the new one has come, `data` is the one
 * before, and `isEarlier` says so.
 */
export function useLivePreview<Kind extends PreviewKind>(
  kind: Kind,
  board: BoardRef,
  { enabled = true, foreground = false, isKept = false }: PreviewOptions = {},
) {
  const { projectId, directory, selection } = board
  const client = useCoreClient()
  const cache = useQueryClient()
  const { baseUrl } = client
  const { sourceId = 'root', manifestSha256 = '' } = selection ?? {}
  const scope = useMemo<PreviewScope>(
    () => [projectId, baseUrl, directory, sourceId, manifestSha256],
    [projectId, baseUrl, directory, sourceId, manifestSha256],
  )
  const boardKey = JSON.stringify(scope)
  const viewKey = JSON.stringify([...scope, kind])

  // Of a product with many boards each picture that is made is a change of the project, and matters to one of them only.
  const ownFiles = useCallback(
    ({ files }: ProjectDetail) => {
      const pathOf = (name: string) => boardPath({ projectId, directory }, name)
      const has = (name: string) => pathsOf(files).has(pathOf(name))
      return {
        hasSource: has(kind === 'schematic' ? SCHEMATIC_PATH : PCB_PATH),
        hasArtifact: has(ARTIFACTS[kind]),
        stamp: previewInputStamp(files, pathOf('')),
      }
    },
    [kind, projectId, directory],
  )
  const project = useProject(projectId, ownFiles)
  const boards = useBoardSources(projectId, (sources) => ownsDirectory(sources, board))
  const isOwned = boards.data === true
  const isKnown = !project.isError && !boards.isError
  const available = enabled && isOwned && isKnown && project.data?.hasSource === true

  const { stamp, isSettled } = useSettledStamp(project.data?.stamp)
  const inputs = useQuery({
    queryKey: projectDataKey('preview-inputs', ...scope, stamp),
    queryFn: ({ signal }) =>
      inputQueue(baseUrl).enqueue(boardKey, 0, signal, () => {
        const { files = [] } = cache.getQueryData<ProjectDetail>(projectKey(projectId)) ?? {}
        return readPreviewInputs(client, board, files)
      }),
    enabled: available && isSettled,
    staleTime: 10_000,
    // A change may escape the core service. Where there are many boards, only those on show are worth looking.
    refetchInterval: selection && !foreground ? false : 15_000,
    retry: false,
  })

  const revision = inputs.data && previewRevision(kind, inputs.data, board)
  const queryKey = [...livePreviewKey(projectId), ...scope.slice(1), kind, revision, isKept]
  const prepare = async (sources: Record<string, string>, signal: AbortSignal) =>
    preparePreview(kind, {
      client,
      board,
      sources,
      signal,
      isKept,
      isOnline: onlineManager.isOnline(),
      shownModel: () => cache.getQueryData<PreviewResults['model']>(queryKey)?.model,
      showLocal: (model) => cache.setQueryData(queryKey, { model }),
      onOutputs: (since) => {
        if (client.news.isOpen) return // the core service reports the new files
        const isOlder = ({ queryKey: [data, id, place], state }: Query) =>
          id === projectId &&
          MADE_WITH_PREVIEWS.has(data) &&
          state.dataUpdatedAt < since &&
          !isOfAnotherBoard(data, place, board)
        void cache.invalidateQueries({ predicate: isOlder }, { cancelRefetch: false })
      },
    })
  const preview = useQuery<PreviewResults[Kind]>({
    queryKey,
    queryFn: inputs.data
      ? async ({ signal }) => {
          forgetEarlierPreviews(cache, scope, kind)
          const made = await previewQueue(baseUrl).enqueue(viewKey, priority[kind], signal, () =>
            prepare(sourcesOf(kind, inputs.data, board), signal),
          )
          // Whoever shows the file itself needn't wait until it has been read once more.
          const fileKey = projectTextKey(projectId, boardPath(board, PCB_SVG_PATH))
          if (kind === 'pcb' && 'svg' in made && cache.getQueryData(fileKey) !== undefined) {
            cache.setQueryData(fileKey, made.svg)
          }
          return made
        }
      : skipToken,
    enabled: available && isSettled && !inputs.isError,
    staleTime: Infinity,
    gcTime: 5 * 60_000,
    retry: false,
    retryOnMount: ({ state: { error } }) => error instanceof OvertakenError,
    // A model that was made offline may lack the part models of others.
    refetchOnReconnect: ({ state: { data } }) => (data && lacksModels(data) ? 'always' : true),
  })

  useEffect(() => {
    if (!foreground || !projectId) return undefined
    const ends = [inputQueue(baseUrl).prefer(boardKey), previewQueue(baseUrl).prefer(viewKey)]
    return () => {
      for (const end of ends) end()
    }
  }, [foreground, projectId, baseUrl, boardKey, viewKey])
  const isPresent = isOwned && !project.isError ? project.data?.hasArtifact : undefined
  useEffect(() => {
    if (isPresent !== undefined) refreshPreviewPresence(cache, scope, kind, isPresent)
  }, [cache, scope, kind, isPresent])

  // Declared anew, it is the same board.
  const data = useLatest(JSON.stringify([projectId, baseUrl, directory, sourceId, kind]), preview.data)
  const isEarlier = data !== undefined && data !== preview.data
  const isOvertaken = preview.error instanceof OvertakenError
  const error = inputs.error ?? (isOvertaken ? null : preview.error)
  return {
    data: error instanceof PreviewInTrashError ? undefined : data,
    isEarlier,
    /** There is a saved board to show. */
    available,
    isFetching: preview.isFetching,
    updating:
      available && (!isSettled || inputs.isPending || preview.isFetching || isOvertaken || (isEarlier && !error)),
    error,
    retry: () => void (inputs.isError ? inputs.refetch() : preview.refetch()),
  }
}

/** The stamp of the files from which previews are made, once they have stood unchanged for a while. */
function useSettledStamp(current: string | undefined) {
  const stamp = useSettledValue(current, SETTLE_MS) ?? current // the first list is as good as any
  return { stamp, isSettled: stamp === current }
}

/** The value, or the last one that the same view had: also after a failure, the picture before it stays. */
function useLatest<T>(viewKey: string, value: T | undefined): T | undefined {
  const [latest, setLatest] = useState({ viewKey, value })
  if (latest.viewKey === viewKey && (value === undefined || value === latest.value)) return latest.value
  setLatest({ viewKey, value })
  return value
}

const lacksModels = (data: PreviewResults[PreviewKind]): boolean => 'model' in data && data.model.pendingModels > 0

/** Whether the board that lies there is the one that is meant. */
function ownsDirectory(boards: ProjectBoardSources, { projectId, directory, selection }: BoardRef): boolean {
  if (!selection) return boards.mode === 'single' && directory === '.'
  return selectedSource(boards, projectId, selection)?.source.directory === directory
}
