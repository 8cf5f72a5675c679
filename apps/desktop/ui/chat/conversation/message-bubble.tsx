/*
 * Lays out one message by its role and sets the same actions element beside or under it. User
 * messages go through UserBubble, while assistant and tool messages take their body from content,
 * which prefers the parts and falls back to contentMd. While the run streams, LiveStatus adds a
 * working line unless the message shows the work some other way. Each outer div carries
 * group/message, on which the hover and focus styles of MessageActions depend.
 */
import type { MessageRecord } from '@orvenix/model/threads'
import type { ReactNode } from 'react'
import { Icon } from '../../kit/icon.tsx'
import { Markdown } from '../../widgets/markdown.tsx'
import { AssistantText } from './assistant-text.tsx'
import { MessageActions } from './message-actions.tsx'
import { MessageAttachment } from './message-attachment.tsx'
import { renderParts } from './message-parts.tsx'
import { waitsForAnswer, waitsForApproval } from '../requests/pending-requests.ts'
import { RawText } from '../tools/raw-text.tsx'
import { StatusLine } from './status-line.tsx'

interface Props {
  message: MessageRecord
  /** The live run writes it. */
  streaming: boolean
  /** It is the thread's latest reply. */
  latestReply?: boolean
  /** More of the same run follows, so that nothing may part them. */
  continued?: boolean
}

/** One message: the user's in a bubble, the agent's on the plain ground, the system's as a quiet line. */
export function MessageBubble({ message, streaming, latestReply = false, continued = false }: Props) {
  // A continued message gets floating actions, which lie over its end and so add no gap before the
  // next one.
  const actions = <MessageActions message={message} latestReply={latestReply} floats={continued} />
  switch (message.role) {
    case 'system':
      return (
        <div className="group/message flex flex-col items-center text-center text-sm text-muted">
          <p className="whitespace-pre-wrap">{message.contentMd}</p>
          {actions}
        </div>
      )
    case 'user':
      return (
        <div className="group/message flex flex-row-reverse items-end gap-1 pb-2">
          <UserBubble message={message} />
          {actions}
        </div>
      )
    case 'assistant':
    case 'tool':
      // The relative class gives the floating actions their frame; without it they would be placed
      // against some ancestor further out.
      return (
        <div className="group/message relative flex flex-col gap-2">
          {content(message, streaming)}
          {streaming && <LiveStatus message={message} />}
          {actions}
        </div>
      )
  }
}

function content(message: MessageRecord, streaming: boolean): ReactNode {
  const { role, parts, contentMd } = message
  // Parts and contentMd are alternatives here, so a message that carries both is drawn from its
  // parts alone.
  if (parts.length > 0) return renderParts(message, streaming)
  if (!contentMd) return null
  return role === 'assistant' ? <AssistantText text={contentMd} /> : <Markdown text={contentMd} />
}

function UserBubble({ message: { contentMd, parts } }: { message: MessageRecord }) {
  return (
    <div className="zq-message ms-0 flex flex-col gap-1">
      {contentMd && <p>{contentMd}</p>}
      {parts.map((part, index) => {
        if (part.type === 'image') return <MessageAttachment key={index} path={part.path} mime={part.mime} />
        // Other kinds of part, text included, draw nothing here: the words in the bubble come from
        // contentMd.
        if (part.type !== 'workspace_context') return null
        return (
          <details key={index}>
            <summary className="zq-context">
              Context · {part.context.label}
              <Icon name="chevronRight" width={12} height={12} aria-hidden />
            </summary>
            <RawText text={part.context.details} className="max-h-45" />
          </details>
        )
      })}
    </div>
  )
}

/** That the run works: unless a tool, a thought or what it waits for shows that itself. */
function LiveStatus({ message }: { message: MessageRecord }) {
  if (waitsForApproval(message) || waitsForAnswer(message)) return null
  const { parts } = message
  // A call is open until a result with its id turns up. With calls 1 and 2 and a result for 1
  // only, call 2 still runs and the working line stays away. A thought counts only as the last
  // part, since anything after it means that it is over.
  const ended = new Set(parts.flatMap((part) => (part.type === 'tool_result' ? part.id : [])))
  const isSeenAtWork =
    parts.at(-1)?.type === 'thinking' || parts.some((part) => part.type === 'tool_use' && !ended.has(part.id))
  return isSeenAtWork ? null : <StatusLine />
}
