/*
 * Shows the chat that the UI store marks as active, or the beginning of a new one, between a
 * header and the composer. The ids come from the store, while the chat and its messages are two
 * separate queries to the core service, so one can fail without the other. An effect opens the
 * project of a loaded chat, or leaves the chat if that is refused. The buttons for the last chat
 * and for a new one act on the store, and the view follows from there.
 */
import type { ThreadDetail } from '@orvenix/model/core-answers'
import type { MessageRecord } from '@orvenix/model/threads'
import { useEffect } from 'react'
import { isMissing } from '../../../data/connection/http-error.ts'
import { useMessages, useThread, useThreads } from '../../../data/accessors/threads.ts'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Icon } from '../../kit/icon.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Badge } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { moveDraft } from '../../state/add-to-draft.ts'
import { newChatDraftKey } from '../../state/draft-key.ts'
import { openChat } from '../../state/opening.ts'
import { SCREENS } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { Composer } from '../composer/composer.tsx'
import { useCreateThread } from '../composer/create-thread.ts'
import { MessageList } from '../conversation/message-list.tsx'
import { NewChatHero } from '../conversation/new-chat-hero.tsx'

/**
 * One shared array, so that the message list gets the same reference from render to render while
 * there is no data.
 */
const NO_MESSAGES: MessageRecord[] = []

export interface ThreadViewProps {
  /** "start" is the first step of a new piece of work. */
  presentation?: 'chat' | 'start'
  /** A saved sketch stands beside the new chat, so that it needs no invitation. */
  referenceStart?: boolean
}

/** The open chat, or the beginning of a new one, with the message field below it. */
export function ThreadView({ presentation = 'chat', referenceStart = false }: ThreadViewProps) {
  const threadId = useUiStore((ui) => ui.activeThreadId)
  const projectId = useUiStore((ui) => ui.activeProjectId)
  const { data: thread, error, refetch } = useThread(threadId)
  const messages = useMessages(threadId)
  // Messages from an earlier load stay on screen when fetching them again fails; an error counts
  // only if there is nothing to show.
  const isUnreadable = !thread || (messages.isError && !messages.data) // without its messages a chat would look empty
  // The chat's own error goes first, so that a deleted chat is reported as such even if its
  // messages failed for another reason.
  const failure = error ?? messages.error
  // Takes the composer away, since nothing can be written to a chat that no longer exists.
  const isGone = !thread && isMissing(error)
  const preparedRequest = usePreparedRequest()
  // Has to stay above the early return below: hooks must run in every render, and this one ends
  // the mismatch during which that return applies.
  useProjectOfThread(thread, projectId)

  const starts = presentation === 'start'
  const createThread = useCreateThread(starts)

  // Keeps the chat of one project from being drawn inside another until the effect has settled
  // which one stays. While the chat is still loading, `thread` is undefined and the normal layout
  // is drawn.
  if (thread && thread.projectId !== projectId) {
    return <p className="grid h-full place-items-center p-6 text-muted">Open other projects from Home.</p>
  }
  // Renamed with a capital letter because JSX takes a lower-case name for an HTML tag. It is
  // tested before use, as a screen may be absent.
  const { freshStartActions: FreshStartActions } = SCREENS
  // The composer's key is the chat's id or, for a new chat, the draft key of its project.
  // Switching between them mounts a fresh composer, so no local state is carried from one chat to
  // another.
  return (
    <section
      className={cn(
        'flex h-full min-h-0 flex-col',
        starts && !threadId && !referenceStart ? 'justify-center' : 'justify-end',
      )}
      data-testid="thread-view"
      data-prepared-request={preparedRequest || undefined}
    >
      <ThreadHeader
        thread={thread}
        title={!threadId ? 'New chat' : error ? 'Chat' : 'Loading chat…'}
        projectId={threadId ? null : projectId}
      />
      {threadId &&
        (failure && isUnreadable ? (
          <ThreadFailure error={failure} onRetry={() => void Promise.all([refetch(), messages.refetch()])} />
        ) : (
          <MessageList thread={thread ?? null} messages={messages.data ?? NO_MESSAGES} loading={messages.isPending} />
        ))}
      {!threadId && !referenceStart && !preparedRequest && <NewChatHero start={starts} />}
      {preparedRequest && <div className="flex-1" />}
      {!isGone && (
        <Composer
          key={threadId ?? newChatDraftKey(projectId)}
          thread={thread ?? null}
          loadingThread={threadId !== null && !thread}
          onCreateThread={createThread}
          startMode={starts}
        />
      )}
      {starts && !threadId && !referenceStart && FreshStartActions && <FreshStartActions />}
    </section>
  )
}

interface HeaderProps {
  /**
   * Undefined while the chat loads, after a failure and for a new chat; `title` then stands in.
   */
  thread: ThreadDetail | undefined
  title: string
  /** That of a new chat, which others may have come before. */
  projectId: string | null
}

function ThreadHeader({ thread, title, projectId }: HeaderProps) {
  const shown = thread?.title ?? title
  return (
    <header className="zq-head zq-thread-head border-b border-line pe-3.5">
      <Icon name="folder" width={16} height={16} className="text-muted" aria-hidden />
      <h2>
        <Tooltip cut text={shown} className="block truncate">
          {shown}
        </Tooltip>
      </h2>
      {thread?.pinned && <Badge tone="accent">pinned</Badge>}
      {projectId && <LastChat projectId={projectId} />}
    </header>
  )
}

/** A project opens with a new chat: the way back to the one before. */
function LastChat({ projectId }: { projectId: string }) {
  // The empty default means that no button appears while the list is loading.
  const { data: threads = [] } = useThreads({ projectId })
  // Takes the first chat that isn't archived, so which one counts as the last depends on the order
  // of the list from the core service.
  const last = threads.find(({ archived }) => !archived)
  if (!last) return null
  return (
    <Tooltip text={last.title}>
      <Button
        size="sm"
        variant="ghost"
        className="ms-auto text-muted"
        onClick={() => useUiStore.getState().setActiveThread(last.id)}
      >
        Last chat
      </Button>
    </Tooltip>
  )
}

function ThreadFailure({ error, onRetry }: { error: Error; onRetry: () => void }) {
  const startChat = () => {
    // Read before the new chat is started, because that changes the active chat and the old id is
    // still needed for the draft.
    const { activeThreadId, activeProjectId, startNewChatInProject } = useUiStore.getState()
    startNewChatInProject(activeProjectId)
    // Text written for the deleted chat would otherwise stay under a key that no composer shows
    // any more.
    if (activeThreadId) moveDraft(activeThreadId, newChatDraftKey(activeProjectId))
  }
  if (isMissing(error)) {
    return (
      <EmptyState title="This chat was deleted" action={<Button onClick={startChat}>New chat</Button>}>
        Perhaps in another window.
      </EmptyState>
    )
  }
  // Other failures may pass, so they offer another try instead of a new chat.
  return <LoadError title="Could not load this chat" onRetry={onRetry} />
}

/** Whether a screen has put a question about the project's board into the new chat's draft. */
const usePreparedRequest = () =>
  useUiStore(({ activeThreadId, activeProjectId, draftBoardContexts }) => {
    // An existing chat or one without a project can't have a prepared request.
    if (activeThreadId || !activeProjectId) return false
    const contexts = draftBoardContexts[newChatDraftKey(activeProjectId)] ?? []
    // A board context that belongs to another project doesn't count, even if it lies under this
    // draft.
    return contexts.some(({ projectId }) => projectId === activeProjectId)
  })

/** Opens the project of the chat. While another one is open, the chat is left instead. */
function useProjectOfThread(thread: ThreadDetail | undefined, projectId: string | null): void {
  useEffect(() => {
    // Read when the effect runs, not taken from the render: the user may have moved to another
    // chat by then, and the one loaded earlier must not change the project.
    const { activeThreadId, setActiveThread } = useUiStore.getState()
    if (!thread || thread.id !== activeThreadId || thread.projectId === projectId) return
    // With project A open, a chat of project B is refused here and the view falls back to a new
    // chat in A.
    if (!openChat(thread)) setActiveThread(null)
  }, [thread, projectId])
}
