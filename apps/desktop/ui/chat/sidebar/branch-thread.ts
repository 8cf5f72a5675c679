import type { ThreadRecord } from '@orvenix/model/threads'
import { useCallback } from 'react'
import { useThreadMutations } from '../../../data/accessors/threads.ts'
import { useUiStore } from '../../state/ui-store.ts'

/** Gives the function that continues a chat in a new one, and opens that. */
export function useBranchThread(): (thread: ThreadRecord) => Promise<ThreadRecord> {
  const { mutateAsync: create } = useThreadMutations().branch
  return useCallback(
    async (thread) => {
      const branch = await create(thread)
      useUiStore.getState().setActiveThread(branch.id)
      return branch
    },
    [create],
  )
}
