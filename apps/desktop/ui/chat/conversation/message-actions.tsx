import type { MessageRecord } from '@orvenix/model/threads'
import { IconButton } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Icon } from '../../kit/icon.tsx'
import { fullTimeText, timeOfDayText } from '../../kit/times.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useCopy } from '../../widgets/use-copy.ts'

const COPIED_MS = 2500
/** Seen while the message is pointed at or holds the focus, and always where nothing can be pointed at. */
const ON_DEMAND =
  'opacity-0 group-focus-within/message:opacity-100 group-hover/message:opacity-100 [@media(hover:none)]:opacity-100'
/** Over the end of the message. */
const FLOATING =
  'absolute end-0 bottom-0 rounded-md border border-border bg-panel px-0.5 shadow-sm [@media(hover:none)]:static [@media(hover:none)]:self-start'

interface Props {
  message: MessageRecord
  latestReply?: boolean
  /** Takes no room of its own. */
  floats?: boolean
}

/** Copies a message, and tells when it was written. */
export function MessageActions({ message, latestReply = false, floats = false }: Props) {
  const text = readableText(message)
  const { isCopied, hasFailed, copy } = useCopy(text, COPIED_MS)
  const fullTime = fullTimeText(message.createdAt)
  return (
    <div className={cn('flex min-h-6 items-center gap-1 text-xs text-muted', floats && [FLOATING, ON_DEMAND])}>
      {text.trim() && (
        <IconButton
          title={isCopied ? 'Copied' : 'Copy message'}
          aria-label={isCopied ? 'Message copied' : 'Copy message'}
          size="xs"
          className={cn(!latestReply && ON_DEMAND)}
          onClick={copy}
        >
          <Icon name={isCopied ? 'check' : 'copy'} width={14} height={14} />
        </IconButton>
      )}
      <Tooltip text={fullTime}>
        <time
          dateTime={message.createdAt}
          aria-label={fullTime}
          role="note"
          tabIndex={0}
          className={cn('rounded-sm px-0.5', ON_DEMAND)}
        >
          {timeOfDayText(message.createdAt)}
        </time>
      </Tooltip>
      <span role="status" className="sr-only">
        {isCopied && 'Message copied'}
      </span>
      {hasFailed && (
        <span role="alert" className="text-danger">
          Could not copy. Try again or select the text.
        </span>
      )}
    </div>
  )
}

/** What people take a message for: of an agent's work, only what it says. */
function readableText({ role, parts, contentMd }: MessageRecord): string {
  if (role !== 'assistant' || parts.length === 0) return contentMd
  return parts.flatMap((part) => (part.type === 'text' ? part.text : [])).join('\n\n')
}
