import type { BoardSourceSelection } from '@orvenix/model/assembly'
import type { BoardCommentInput, BoardCommentPatch } from '@orvenix/model/comments'
import { type QueryClient, skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { CoreClient } from '../connection/client.ts'
import { useCoreClient } from '../connection/provider.tsx'
import { type Id, projectDataKey, refreshProjectData } from '../connection/query-keys.ts'

/** The questions pinned to a board: the root board, or a member of an assembly. */
export function useBoardComments(projectId: Id, board?: BoardSourceSelection | null, enabled = true) {
  const client = useCoreClient()
  return useQuery({
    queryKey: projectDataKey('comments', projectId, board ?? null),
    queryFn: projectId ? () => client.listComments(projectId, board) : skipToken,
    enabled,
  })
}

/** What the user has written down about the project. */
export function useBoardNotes(projectId: Id) {
  const client = useCoreClient()
  return useQuery({
    queryKey: projectDataKey('notes', projectId),
    queryFn: projectId ? () => client.readNotes(projectId) : skipToken,
  })
}

/** What the pins of a drawing need of the core service. */
export type CommentCore = ReturnType<typeof commentCore>

export function useCommentCore(): CommentCore {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMemo(() => commentCore(client, cache), [client, cache])
}

const commentCore = (client: CoreClient, cache: QueryClient) => ({
  baseUrl: client.baseUrl,
  async pin(projectId: string, input: BoardCommentInput) {
    const answer = await client.pinComment(projectId, input)
    refreshComments(cache, projectId)
    return answer
  },
  async patch(projectId: string, commentId: string, patch: BoardCommentPatch) {
    await client.patchComment(projectId, commentId, patch)
    refreshComments(cache, projectId)
  },
})

/** Comments and notes are files of the project: all that shows those is read again. */
const refreshComments = (cache: QueryClient, projectId: string) =>
  refreshProjectData(cache, projectId, 'comments', 'notes', 'file', 'project')

export function useBoardCommentMutations(projectId: string, board?: BoardSourceSelection | null) {
  const client = useCoreClient()
  const cache = useQueryClient()
  const onSuccess = () => refreshComments(cache, projectId)
  return {
    pin: useMutation({
      mutationFn: (input: BoardCommentInput) => client.pinComment(projectId, input, board),
      onSuccess,
    }),
    patch: useMutation({
      mutationFn: ({ commentId, patch }: { commentId: string; patch: BoardCommentPatch }) =>
        client.patchComment(projectId, commentId, patch, board),
      onSuccess,
    }),
    writeNotes: useMutation({
      /** `base` is the text that the new one replaces. */
      mutationFn: ({ content, base }: { content: string; base: string }) => client.writeNotes(projectId, content, base),
      onSettled: onSuccess, // also when others have saved theirs: that is shown then
    }),
  }
}
