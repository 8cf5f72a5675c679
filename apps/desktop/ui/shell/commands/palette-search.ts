/*
 * Turns projects, chats and the state of a chat search into palette items. A search gives one of
 * three results: a row to retry after an error, a loading row while there is no data, or groups of
 * titles, messages per thread and a row for more. Ids carry a prefix for their kind, so a chat
 * listed by title and the same chat in the plain list stay distinct.
 */
import type { ChatSearchHit } from '@orvenix/model/core-answers'
import type { ProjectSummary } from '@orvenix/model/projects'
import type { ThreadRecord } from '@orvenix/model/threads'
import type { useChatSearch } from '../../../data/accessors/threads.ts'
import { openChatSearchResult } from '../../chat/sidebar/open-search-result.ts'
import type { PaletteGroup, PaletteItem } from './palette-filter.ts'
import { openChat, openProject } from '../../state/opening.ts'

/** From this length on a query also goes to the core service. */
export const SEARCH_LENGTH = 2

const titleOf = (thread: ThreadRecord) => thread.title || 'Untitled'

/**
 * The leading word lets the query `project` find all of them, whatever their names.
 */
export const projectItems = (projects: ProjectSummary[]): PaletteItem[] =>
  projects.map(({ id, name }) => ({
    id: `project:${id}`,
    label: name,
    terms: `project ${name}`,
    run: () => void openProject(id),
  }))

/**
 * The id is among the terms, so a chat can also be found by it.
 */
export const threadItems = (threads: ThreadRecord[]): PaletteItem[] =>
  threads.map((thread) => ({
    id: `thread:${thread.id}`,
    label: titleOf(thread),
    terms: `thread ${thread.title} ${thread.id}`,
    note: thread.pinned ? 'pinned' : null,
    run: () => void openChat(thread),
  }))

/**
 * What the core service has found in chats; of the open project only, if there is one. The texts to compare begin with
 * the query, so that filtering takes nothing away from it.
 */
export function searchGroups(
  query: string,
  search: ReturnType<typeof useChatSearch>,
  projectId: string | null,
): PaletteGroup[] {
  // Asked before the data, so after an error the retry row is shown even if earlier pages are
  // still held.
  if (search.isError)
    return [
      {
        heading: 'Search',
        items: [
          {
            id: 'retry',
            label: 'Search failed. Try again',
            terms: `${query} retry search`,
            keepsOpen: true,
            run: () => void search.refetch(),
          },
        ],
      },
    ]
  if (!search.data)
    return [{ heading: 'Search', items: [{ id: 'loading', label: 'Searching messages…', terms: `${query} loading` }] }]

  // Without an open project every thread passes. With `amp` open, a thread of `radio` and one with
  // a null project are both dropped.
  const ofProject = (thread: ThreadRecord) => !projectId || thread.projectId === projectId
  const { pages } = search.data
  // Titles are taken from the first page alone, while messages are joined from all pages loaded so
  // far.
  const titles = pages[0]?.titles.filter(ofProject) ?? []
  const hits = pages.flatMap(({ messages }) => messages).filter(({ thread }) => ofProject(thread))
  // Two chats may both be called `Untitled`, so message groups take the thread's id as their own.
  // `found[0]` exists because byThread makes a group only for a hit.
  return [
    { heading: 'Matching chat titles', items: titles.map((thread) => titleItem(query, thread)) },
    ...byThread(hits).map((found) => ({
      id: found[0]!.thread.id,
      heading: `Messages · ${titleOf(found[0]!.thread)}`,
      items: found.map((hit) => messageItem(query, hit)),
    })),
    { heading: 'More results', items: search.hasNextPage ? [moreItem(query, search)] : [] },
  ]
}

const titleItem = (query: string, thread: ThreadRecord): PaletteItem => ({
  id: `title:${thread.id}`,
  label: titleOf(thread),
  terms: `${query} ${thread.title}`,
  note: thread.archived ? 'Archived' : null,
  keepsOpen: true,
  run: () => openChatSearchResult(thread),
})

/**
 * Passes the message's id along, so the chat opens at that message; a title hit opens without a
 * place.
 */
const messageItem = (query: string, { thread, message, snippet }: ChatSearchHit): PaletteItem => ({
  id: `message:${message.id}`,
  label: snippet,
  terms: `${query} ${thread.title} ${message.id}`,
  keepsOpen: true,
  run: () => openChatSearchResult(thread, message.id),
})

const moreItem = (query: string, search: ReturnType<typeof useChatSearch>): PaletteItem => ({
  id: 'more',
  label: search.isFetchingNextPage ? 'Loading…' : 'Load more messages',
  terms: `${query} load more messages`,
  keepsOpen: true,
  // Stays open like the retry row, so the new messages join the list the user is looking at.
  run: () => void search.fetchNextPage(),
})

/** In the order in which the threads first appear. */
function byThread(hits: ChatSearchHit[]): ChatSearchHit[][] {
  // A Map keeps the order of first insertion: hits from threads A, B, A become [A, A] and [B].
  // Grouping only neighbours would give A two groups with one id.
  const groups = new Map<string, ChatSearchHit[]>()
  for (const hit of hits) {
    const group = groups.get(hit.thread.id)
    if (group) group.push(hit)
    else groups.set(hit.thread.id, [hit])
  }
  return [...groups.values()]
}
