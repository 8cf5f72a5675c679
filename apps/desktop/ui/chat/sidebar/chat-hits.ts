import type { ChatSearchPage } from '@orvenix/model/core-answers'
import type { ThreadRecord } from '@orvenix/model/threads'

type Hit = ChatSearchPage['messages'][number]

export interface ChatHits {
  titles: ThreadRecord[]
  /** In the order of their first hit. */
  chats: { thread: ThreadRecord; hits: Hit[] }[]
}

/** What the pages of a search have found, in one project or in all. */
export function chatHits(pages: readonly ChatSearchPage[], projectId?: string): ChatHits {
  const isWanted = (thread: ThreadRecord) => !projectId || thread.projectId === projectId
  const chats = new Map<string, ChatHits['chats'][number]>()
  for (const hit of pages.flatMap(({ messages }) => messages)) {
    const { thread } = hit
    if (!isWanted(thread)) continue
    const chat = chats.get(thread.id) ?? { thread, hits: [] }
    chat.hits.push(hit)
    chats.set(thread.id, chat)
  }
  return { titles: pages[0]?.titles.filter(isWanted) ?? [], chats: [...chats.values()] }
}
