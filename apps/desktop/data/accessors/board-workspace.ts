import {
  BoardTimeline,
  BoardView,
  PartLinkList,
  PartLinkSuggestions,
  ProjectBoardList,
  RevisionComparison,
} from '@orvenix/model/board-workspace'
import { keepPreviousData, queryOptions, skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback, useEffect } from 'react'
import type * as z from 'zod'
import type { CoreClient } from '../connection/client.ts'
import { useCoreClient } from '../connection/provider.tsx'
import { type Id, projectDataKey } from '../connection/query-keys.ts'
import { runTool } from '../connection/run-tool.ts'
import { pcbToolJson } from '../inspections/tool-reply.ts'

// What the screens of two boards side by side ask and change. Boards go by the paths of their files, revisions by the names
// that the timeline gives them.

const callJson = async (client: CoreClient, tool: string, args: object) =>
  pcbToolJson(await runTool(client, tool, args, 'This board operation could not finish.'))

/** What a tool answers of the project. It is asked once all of the arguments are known. */
const toolQuery = <Answer>(
  client: CoreClient,
  projectId: Id,
  tool: string,
  args: Record<string, Id>,
  answer: z.ZodType<Answer>,
  options: object = {},
) =>
  queryOptions({
    queryKey: projectDataKey('board-workspace', projectId, tool, args),
    queryFn:
      projectId && Object.values(args).every(Boolean)
        ? async () => answer.parse(await callJson(client, tool, { projectId, ...args, ...options }))
        : skipToken,
  })

const BOARDS_FRESH_MS = 30_000
const LINKS_FRESH_MS = 15_000
const COMPARISON_FRESH_MS = 60_000

/** All board files of the project. */
export const useProjectBoards = (projectId: Id) =>
  useQuery({
    ...toolQuery(useCoreClient(), projectId, 'board_list', {}, ProjectBoardList),
    select: ({ boards }) => boards,
    staleTime: BOARDS_FRESH_MS,
  })

/** One board's parts and its drawing. */
export const useBoardView = (projectId: Id, pcbPath: Id) =>
  useQuery({
    ...toolQuery(useCoreClient(), projectId, 'board_view', { pcbPath }, BoardView, { drawing: true }),
    staleTime: BOARDS_FRESH_MS,
  })

/** The board's revisions, the oldest first. */
export const useBoardTimeline = (projectId: Id, pcbPath: Id) =>
  useQuery({
    ...toolQuery(useCoreClient(), projectId, 'board_revision_timeline', { pcbPath }, BoardTimeline, { limit: 40 }),
    staleTime: BOARDS_FRESH_MS,
    refetchOnWindowFocus: 'always', // a commit changes no file of the project, so nothing tells of it
  })

const comparisonQuery = (client: CoreClient, projectId: Id, pcbPath: Id, from: Id, to: Id) => ({
  ...toolQuery(client, projectId, 'board_revision_compare', { pcbPath, from, to }, RevisionComparison, {
    drawings: true,
  }),
  staleTime: COMPARISON_FRESH_MS,
})

/**
 * Two revisions side by side. The comparison before stays as a placeholder until this one arrives; it is only asked for
 * while `enabled`, and shown at once when it is there already.
 */
export const useBoardComparison = (projectId: Id, pcbPath: Id, from: Id, to: Id, enabled = true) =>
  useQuery({
    ...comparisonQuery(useCoreClient(), projectId, pcbPath, from, to),
    placeholderData: keepPreviousData,
    enabled,
  })

/** Fetches comparisons that the user may want next. */
export function usePrefetchBoardComparisons(
  projectId: Id,
  pcbPath: Id,
  pairs: readonly { from: string; to: string }[],
) {
  const client = useCoreClient()
  const cache = useQueryClient()
  const wanted = JSON.stringify(pairs)
  useEffect(() => {
    if (!projectId || !pcbPath) return
    for (const { from, to } of JSON.parse(wanted) as typeof pairs) {
      void cache.prefetchQuery(comparisonQuery(client, projectId, pcbPath, from, to))
    }
  }, [cache, client, projectId, pcbPath, wanted])
}

/** How parts of the project's boards connect. */
export const usePartLinks = (projectId: Id) =>
  useQuery({
    ...toolQuery(useCoreClient(), projectId, 'connection_list', {}, PartLinkList),
    staleTime: LINKS_FRESH_MS,
  })

/** Parts of two boards that may belong together. */
export const usePartLinkSuggestions = (projectId: Id, boardA: Id, boardB: Id, enabled: boolean) =>
  useQuery({
    ...toolQuery(useCoreClient(), projectId, 'connection_suggest', { boardA, boardB }, PartLinkSuggestions, {
      limit: 20,
    }),
    select: ({ suggestions }) => suggestions,
    enabled,
    staleTime: BOARDS_FRESH_MS,
  })

/** Runs a tool that changes boards, revisions or connections. It resolves once all that is shown of them is up to date. */
export function useBoardWorkspaceAction(projectId: Id) {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useCallback(
    async (tool: string, args: object) => {
      const result = await callJson(client, tool, { ...args, projectId })
      await cache.invalidateQueries({ queryKey: projectDataKey('board-workspace', projectId) })
      return result
    },
    [cache, client, projectId],
  )
}
