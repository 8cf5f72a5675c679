/*
 * Lists the running conversations it is given and marks each as working or waiting, by looking its
 * id up among the waiting threads. A button on each row leaves the current view and opens that
 * chat with the message field in focus.
 */
import type { AssistantRun } from '../../../data/accessors/project-threads.ts'
import { useWaitingThreads } from '../../../data/accessors/waiting.ts'
import { Button } from '../../kit/button.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { Waits } from '../../kit/feedback/waits.tsx'
import { useUiStore } from '../../state/ui-store.ts'

interface Props {
  conversations: readonly AssistantRun[]
  onLeave: () => void
}

/** The chats in which an agent is at work, or waits for the user. */
export function WorkingConversations({ conversations, onLeave }: Props) {
  const waiting = useWaitingThreads()
  const openChat = (threadId: string) => {
    // Read at the time of the click, so the list doesn't subscribe to the store and render again
    // on its changes.
    const { setActiveThread, focusComposer } = useUiStore.getState()
    // Leaving comes first, so that the focus is asked for last and the closing view has no later
    // say in it.
    onLeave()
    setActiveThread(threadId)
    focusComposer()
  }
  return (
    <section aria-labelledby="working-conversations" className="pb-3">
      <h3 id="working-conversations" className="text-sm text-muted">
        Working conversations
      </h3>
      <ul>
        {conversations.map(({ thread: { id, title } }) => {
          // A row shows either the spinner or the waiting mark, never both.
          const waits = waiting.some(({ threadId }) => threadId === id)
          return (
            <li key={id} className="flex min-h-9 items-center gap-2">
              {!waits && <Spinner aria-label="Working" className="flex-none" />}
              <Tooltip cut text={title} className="min-w-0 flex-1 truncate">
                {title || 'Conversation'}
              </Tooltip>
              {waits && <Waits />}
              <Button variant="ghost" size="sm" onClick={() => openChat(id)}>
                Open chat
              </Button>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
