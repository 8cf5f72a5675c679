/*
 * Draws one row of the conversation: its messages one by one or, for a finished run, the folded
 * steps followed by the answer. Two contexts carry the row's agent and its retry action down to
 * the error notices inside. Either way a message ends up in `Message`, which puts its id and a
 * spoken label on the article.
 */
import type { MessageRecord } from '@orvenix/model/threads'
import { memo, useMemo } from 'react'
import { hasFailed } from '../../../data/inspections/tool-reply.ts'
import { ErrorAgentContext, ErrorRetryContext } from '../../widgets/error-notice.tsx'
import { splitCompletedActivity } from './completed-activity.ts'
import { type ConversationRow, isSameRow } from './conversation-rows.ts'
import { MessageBubble } from './message-bubble.tsx'
import { reviewFailedPrompt } from '../requests/review-in-composer.ts'
import { WorkedActivity } from './worked-activity.tsx'

interface Props {
  /**
   * Compared by `isSameRow`, not by identity, so a rebuilt row with the same content isn't drawn
   * again. Messages must be replaced, not changed in place, for a change to show.
   */
  row: ConversationRow
  /** The message to be shown, if it is here. */
  revealedId: string | null
}

/** One row of the conversation. It is drawn again only when something in it has changed. */
export const ConversationEntry = memo(
  function ConversationEntry({ row, revealedId }: Props) {
    const { messages, prompt, streaming, hasLatestReply } = row
    // Memoized so that the context value stays the same function as long as the prompt is the same
    // object. `conversationRows` sets a prompt only on the row with the latest reply, so elsewhere
    // this is null.
    const reviewPrompt = useMemo(() => prompt && (() => void reviewFailedPrompt(prompt)), [prompt])
    return (
      <ErrorAgentContext value={row.agentId}>
        <ErrorRetryContext value={reviewPrompt}>
          <div className="zq-entry">
            {row.isFinishedRun ? (
              <FinishedRun row={row} revealedId={revealedId} />
            ) : (
              messages.map((message) => (
                <Message
                  key={message.id}
                  message={message}
                  streaming={streaming}
                  latestReply={hasLatestReply}
                  continued={message.role === 'assistant' && !hasLatestReply}
                />
              ))
            )}
          </div>
        </ErrorRetryContext>
      </ErrorAgentContext>
    )
  },
  (before, now) => before.revealedId === now.revealedId && isSameRow(before.row, now.row),
)

/** The steps of a finished run, folded, and the answer that they led to. */
function FinishedRun({ row: { messages, run, hasLatestReply }, revealedId }: Props) {
  // Parts of text, tool_result, text split into two for the history and the last text as the
  // answer. Both halves keep the message's id, so revealing that message marks the folded steps as
  // revealed too. A run without messages leaves both empty, and `WorkedActivity` stands alone.
  const { history, answer } = splitCompletedActivity(messages, run?.status === 'failed' || run?.status === 'aborted')
  const parts = history.flatMap((message) => message.parts)
  return (
    <>
      <WorkedActivity
        run={run}
        hasError={parts.some((part) => part.type === 'tool_result' && hasFailed(part))}
        unanswered={parts.some((part) => part.type === 'question' && !part.answer)}
        revealed={history.some(({ id }) => id === revealedId)}
      >
        {history.length > 0 && history.map((message) => <Message key={message.id} message={message} continued />)}
      </WorkedActivity>
      {answer && <Message message={answer} latestReply={hasLatestReply} />}
    </>
  )
}

const AUTHORS: Record<MessageRecord['role'], string> = {
  user: 'Your message',
  assistant: 'Agent’s message',
  tool: 'Tool message',
  system: 'Notice',
}

interface MessageProps {
  message: MessageRecord
  streaming?: boolean
  latestReply?: boolean
  /**
   * Set for the steps of a finished run, and for an assistant's message in a row without the
   * latest reply.
   */
  continued?: boolean
}

const Message = ({ message, streaming = false, ...place }: MessageProps) => (
  <article data-message-id={message.id} aria-label={AUTHORS[message.role]}>
    <MessageBubble message={message} streaming={streaming} {...place} />
  </article>
)
