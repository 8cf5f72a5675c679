/*
 * Lists the messages it is given in the order of the array, each with a button that withdraws it
 * from the queue. It keeps no list of its own, so a message leaves the strip only when the parent
 * passes `messages` without it. A failed withdrawal becomes a sentence for the user and goes up
 * through `onError` instead of being shown here.
 */
import type { MessageRecord } from '@orvenix/model/threads'
import { CoreHttpError } from '../../../data/connection/http-error.ts'
import { useUnqueueMessage } from '../../../data/accessors/threads.ts'
import { Button } from '../../kit/button.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

/** More than fits into the widest row: laying out megabytes on one line would hold up the page. */
const VISIBLE_LENGTH = 500

interface Props {
  messages: MessageRecord[]
  onError: (error: string) => void
}

/** The messages that wait for the agent to finish. */
export function QueueStrip({ messages, onError }: Props) {
  // One mutation serves the whole strip: while a withdrawal is under way, `isPending` disables the
  // Cancel button of every row, not just the one clicked.
  const { mutateAsync: withdraw, isPending } = useUnqueueMessage()
  // A rejected withdrawal ends in the catch below, which is why the click handler can drop the
  // promise with `void`.
  async function cancel({ id: messageId, threadId }: MessageRecord) {
    try {
      await withdraw({ threadId, messageId })
    } catch (error) {
      // The strip may be gone by now: its last message has left it.
      const hasStarted = error instanceof CoreHttpError && error.status === 409
      // Status 409 gives the first sentence. Any other status, such as 500, and an error that is
      // no `CoreHttpError` give the second.
      onError(
        hasStarted
          ? 'This message has already started and cannot be canceled.'
          : 'Could not cancel this queued message. Check the connection and try again.',
      )
    }
  }
  return (
    <section aria-label="Queued messages" className="rounded-lg border border-border text-sm">
      <p className="px-3 pt-2 text-muted">Queued · sends in order after the current run</p>
      <ol className="max-h-36 overflow-y-auto py-1">
        {messages.map((message, index) => (
          <li key={message.id} className="flex items-center gap-2 ps-3 pe-1">
            <span className="text-muted tabular-nums">{index + 1}.</span>
            <Tooltip text={message.contentMd} className="block flex-1 truncate">
              {message.contentMd.slice(0, VISIBLE_LENGTH)}
            </Tooltip>
            <Button
              size="sm"
              variant="ghost"
              aria-label={`Cancel queued message ${index + 1}`}
              disabled={isPending}
              onClick={() => void cancel(message)}
            >
              Cancel
            </Button>
          </li>
        ))}
      </ol>
      <p className="px-3 pb-2 text-xs text-muted">Queued messages use this chat’s agent and model when they start.</p>
    </section>
  )
}
