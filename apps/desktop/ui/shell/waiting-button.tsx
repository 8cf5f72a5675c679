import { useListedThread } from '../../data/accessors/threads.ts'
import { useWaitingThreads } from '../../data/accessors/waiting.ts'
import { Button } from '../kit/button.tsx'
import { Tooltip } from '../kit/popups/tooltip.tsx'
import { Waits } from '../kit/feedback/waits.tsx'
import { openChat } from '../state/opening.ts'
import { useUiStore } from '../state/ui-store.ts'

/** Leads to a chat that can't go on without the user. The open one says so itself. */
export function WaitingButton() {
  const openId = useUiStore((ui) => ui.activeThreadId)
  const waiting = useWaitingThreads().filter(({ threadId }) => threadId !== openId)
  const { data: thread } = useListedThread(waiting[0]?.threadId)
  if (waiting.length === 0 || !thread) return null
  return (
    <Tooltip text={thread.title}>
      <Button variant="ghost" size="sm" onClick={() => openChat(thread)}>
        <Waits />
        {waiting.length > 1 && (
          <span className="text-muted">
            {waiting.length}
            <span className="max-[480.01px]:sr-only"> chats</span>
          </span>
        )}
      </Button>
    </Tooltip>
  )
}
