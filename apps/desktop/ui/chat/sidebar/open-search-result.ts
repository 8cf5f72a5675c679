import type { ThreadRecord } from '@orvenix/model/threads'
import { openChat } from '../../state/opening.ts'
import { useUiStore } from '../../state/ui-store.ts'

/** Opens the chat, at the message if one is given, and leaves the search. */
export function openChatSearchResult(thread: Pick<ThreadRecord, 'id' | 'projectId'>, messageId?: string): void {
  const { setSidebarListTab, setPaletteOpen } = useUiStore.getState()
  setSidebarListTab('projects')
  if (openChat(thread, messageId)) setPaletteOpen(false)
}
