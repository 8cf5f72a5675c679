import type { BoardSourceSelection } from '@orvenix/model/assembly'
import type { BoardCommentInput, BoardCommentPatch } from '@orvenix/model/comments'
import { skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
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

/** Comments and notes are files of the project: all that shows those is read again. */
export function useBoardCommentMutations(projectId: string, board?: BoardSourceSelection | null) {
  const client = useCoreClient()
  const cache = useQueryClient()
  const onSuccess = () => refreshProjectData(cache, projectId, 'comments', 'notes', 'file', 'project')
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
