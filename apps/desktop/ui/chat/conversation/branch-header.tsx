/*
 * Shows a link that makes the parent the active thread, or nothing for a thread without one. The
 * parent's record serves only for the title, so the link works without it.
 */
import type { ThreadRecord } from '@orvenix/model/threads'
import { useListedThread } from '../../../data/accessors/threads.ts'
import { useUiStore } from '../../state/ui-store.ts'

/** Leads from a branch back to the chat that it came from. */
export function BranchHeader({ thread }: { thread: Pick<ThreadRecord, 'parentThreadId'> }) {
  const { parentThreadId } = thread
  // Stands before the early return because React needs the same hooks on every render.
  const parent = useListedThread(parentThreadId).data
  if (!parentThreadId) return null
  return (
    <p className="px-3.5 pt-3 text-xs text-muted">
      ⋔ Branched from{' '}
      <button
        type="button"
        className="text-accent hover:underline"
        onClick={() => useUiStore.getState().setActiveThread(parentThreadId)}
      >
        {parent?.title || 'parent thread'}
      </button>
    </p>
  )
}
