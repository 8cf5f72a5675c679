/*
 * Shows what a chat search has found: first the chats with a matching title, then the matching
 * messages under the chat they belong to. `chatHits` sorts the loaded pages into these two parts,
 * and `rows` joins them again into one list, so that the arrow keys run through both. A click
 * leads to `openChatSearchResult`, with the message id if a message was chosen. Further pages are
 * loaded by a button at the end.
 */
import type { ReactNode } from 'react'
import { useChatSearch } from '../../../data/accessors/threads.ts'
import { Button } from '../../kit/button.tsx'
import { useRows } from '../../kit/lists/use-rows.ts'
import { chatHits } from './chat-hits.ts'
import { openChatSearchResult } from './open-search-result.ts'
import { threadTitle } from './sidebar-groups.ts'

interface Props {
  query: string
  /** Limits the results to one project. */
  projectId?: string | undefined
}

/** The chats whose title or messages hold the text. */
export function SearchResults({ query, projectId }: Props) {
  // After a failure, the button asks for the next page if some results are there, and otherwise
  // starts the search again.
  const search = useChatSearch(query)
  // The limit to a project is applied here, to pages already loaded. They may hold nothing for it
  // while a later page does, so the text for no match also waits until there is no next page.
  const { titles, chats } = chatHits(search.data?.pages ?? [], projectId)
  // Must follow the order on screen. Titles A and B, with hits m1 and m2 in A and m3 in C, give A,
  // B, m1, m2, m3. The captions of the chats are not rows, so the arrow keys pass over them.
  const rows = [
    ...titles.map((thread) => ({ key: thread.id, text: threadTitle(thread) })),
    ...chats.flatMap(({ hits }) => hits.map(({ message, snippet }) => ({ key: message.id, text: snippet }))),
  ]
  const { bodyRef, stop, handlers } = useRows<HTMLElement>({ rows })
  // Compares keys, not indexes, because the buttons are spread over several lists that each count
  // from zero. Without rows there is no key to match.
  const rowProps = (key: string) => ({ 'data-row': key, tabIndex: key === rows[stop]?.key ? 0 : -1 })
  return (
    <section aria-label="Chat search results" ref={bodyRef} {...handlers}>
      {search.isPending && (
        <p role="status" className="zq-hint px-2 py-1.5">
          Searching chats…
        </p>
      )}
      {titles.length > 0 && (
        <>
          <Heading>Chats</Heading>
          <ul>
            {titles.map((thread) => (
              <li key={thread.id}>
                <button
                  {...rowProps(thread.id)}
                  type="button"
                  className="zq-row"
                  onClick={() => openChatSearchResult(thread)}
                >
                  <span className="min-w-0 flex-1 truncate">{threadTitle(thread)}</span>
                  {thread.archived && <span className="text-xs text-muted">Archived</span>}
                </button>
              </li>
            ))}
          </ul>
        </>
      )}
      {chats.length > 0 && <Heading>Messages by chat</Heading>}
      {chats.map(({ thread, hits }) => {
        // Serves as the visible heading and as the label of the section, so that both tell that a
        // chat is archived.
        const caption = threadTitle(thread) + (thread.archived ? ' · Archived' : '')
        return (
          <section key={thread.id} aria-label={caption} className="mb-2">
            <h4 className="truncate px-2 py-1 text-xs font-medium text-muted">{caption}</h4>
            {hits.map(({ message, snippet }) => (
              <button
                key={message.id}
                {...rowProps(message.id)}
                type="button"
                className="zq-row"
                onClick={() => openChatSearchResult(thread, message.id)}
              >
                <span className="line-clamp-2 text-sm wrap-anywhere">{snippet}</span>
              </button>
            ))}
          </section>
        )
      })}
      {search.isSuccess && rows.length === 0 && !search.hasNextPage && (
        <p role="status" className="zq-hint px-2 py-1.5 wrap-anywhere">
          No chats or messages match “{query}”.
        </p>
      )}
      {search.isError && (
        <p role="alert" className="zq-hint px-2 py-1.5">
          Search failed.{' '}
          <Button size="sm" onClick={() => void (search.data ? search.fetchNextPage() : search.refetch())}>
            Try again
          </Button>
        </p>
      )}
      {search.hasNextPage && !search.isError && (
        <Button
          size="sm"
          variant="ghost"
          className="w-full"
          disabled={search.isFetchingNextPage}
          onClick={() => void search.fetchNextPage()}
        >
          {search.isFetchingNextPage ? 'Loading…' : 'Load more messages'}
        </Button>
      )}
    </section>
  )
}

const Heading = ({ children }: { children: ReactNode }) => (
  <h2 className="px-2 py-1.5 text-xs text-muted">{children}</h2>
)
