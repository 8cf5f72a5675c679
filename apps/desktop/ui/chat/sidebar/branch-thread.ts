import type { MessageRecord, ThreadRecord } from '@orvenix/model/threads'
import { useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'
import { useCoreClient } from '../../../data/connection/provider.tsx'
import { messagesKey } from '../../../data/connection/query-keys.ts'
import { useThreadMutations } from '../../../data/accessors/threads.ts'
import { useUiStore } from '../../state/ui-store.ts'

const TITLE_LENGTH = 50

/** Gives the function that continues a chat in a new one, from its last message on, and opens that. */
export function useBranchThread(): (thread: ThreadRecord) => Promise<ThreadRecord> {
  const client = useCoreClient()
  const cache = useQueryClient()
  const { mutateAsync: create } = useThreadMutations().create

  return useCallback(
    async ({ id, projectId, title, agentId, model }) => {
      const cached = cache.getQueryData<MessageRecord[]>(messagesKey(id))
      const messages = cached ?? (await client.listMessages(id).catch(() => []))
      const branch = await create({
        projectId,
        title: `${title.slice(0, TITLE_LENGTH)} (branch)`,
        agentId,
        ...(model && { model }),
        parentThreadId: id,
        branchFromMessageId: messages.at(-1)?.id,
      })
      useUiStore.getState().setActiveThread(branch.id)
      return branch
    },
    [client, cache, create],
  )
}
