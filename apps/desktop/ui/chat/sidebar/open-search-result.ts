import type { ThreadRecord } from '@orvenix/model/threads'
import { useUiStore } from '../../state/ui-store.ts'

/** Opens the chat, at the message if one is given, unless another project is still open. */
export function openChatSearchResult(thread: Pick<ThreadRecord, 'id' | 'projectId'>, messageId?: string): void {
  const { setSidebarListTab, setActiveProject, setActiveThread, setFocusMessageId, setPaletteOpen } =
    useUiStore.getState()
  setSidebarListTab('projects')
  if (!setActiveProject(thread.projectId)) return
  setActiveThread(thread.id)
  setFocusMessageId(messageId ?? null)
  setPaletteOpen(false)
}
