import type { ThreadRecord } from '@orvenix/model/threads'
import { useUiStore } from './ui-store.ts'

/**
 * Opens the project, or none, and closes what covers the workspace: also when the project has been open below it. Tells
 * whether it is open now. While another one is, the user is asked to close that one first.
 */
export function openProject(projectId: string | null): boolean {
  const { setActiveOpenSourceId, setActiveProject, setInventoryOpen, setOrderFlowOpen } = useUiStore.getState()
  setActiveOpenSourceId(null) // in any case: the question stands over the project that it is about
  if (!setActiveProject(projectId)) return false
  setInventoryOpen(false)
  setOrderFlowOpen(false)
  return true
}

/** Opens the chat and its project, at the message if one is given. Tells whether it could, as `openProject` does. */
export function openChat({ id, projectId }: Pick<ThreadRecord, 'id' | 'projectId'>, messageId?: string): boolean {
  if (!openProject(projectId)) return false
  const { setActiveThread, setFocusMessageId } = useUiStore.getState()
  setActiveThread(id)
  setFocusMessageId(messageId ?? null)
  return true
}
