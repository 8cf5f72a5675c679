import type { ThreadDetail } from '@orvenix/model/core-answers'
import type { MessageRecord } from '@orvenix/model/threads'
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { type LiveRun, useRunsStore } from '../../../data/connection/runs-store.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { dayText } from '../../kit/times.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { BranchHeader } from './branch-header.tsx'
import { deduplicateChatNotices } from './chat-notices.ts'
import { ConversationEntry } from './conversation-entry.tsx'
import { conversationRows } from './conversation-rows.ts'
import { NEIGHBOURS, useConversationScroll } from './conversation-scroll.ts'
import { useDispatch } from '../composer/outbox.ts'
import { activeQuestion, waitsForAnswer, waitsForApproval } from '../requests/pending-requests.ts'
import { RunActivity } from './run-activity.tsx'
import { StatusLine } from './status-line.tsx'
import './conversation.css'

interface Props {
  /** Null while it loads. */
  thread: ThreadDetail | null
  /** As the core service lists them; a live run makes the last ones grow. */
  messages: readonly MessageRecord[]
  /** The messages are on their way for the first time. */
  loading: boolean
}

/** The conversation with the agent. It takes the room that its column leaves, and scrolls in it. */
export function MessageList({ thread, messages, loading }: Props) {
  const threadId = thread?.id ?? messages[0]?.threadId
  const liveRun = useRunsStore(({ runsByThread }) => (threadId ? runsByThread[threadId] : undefined))
  if (loading && messages.length === 0) {
    return (
      <div className="grid min-h-0 flex-1 place-items-center">
        <Spinner />
      </div>
    )
  }
  return <Conversation key={threadId} thread={thread} messages={messages} liveRun={liveRun} />
}

interface ConversationProps extends Omit<Props, 'loading'> {
  liveRun: LiveRun | undefined
}

function Conversation({ thread, messages, liveRun }: ConversationProps) {
  const sent = messages.filter(({ status }) => status !== 'queued')
  const rows = conversationRows(deduplicateChatNotices(sent), thread, liveRun)
  const focusMessageId = useUiStore((ui) => ui.focusMessageId)
  const focusedRow = focusMessageId
    ? rows.findIndex((row) => row.messages.some((message) => message.id === focusMessageId))
    : -1
  const { isDrawn, draw } = useDrawnBlocks(rows.length, focusedRow)

  const question = activeQuestion(messages, liveRun?.runId)
  const { list, content } = useConversationScroll({
    messages,
    revealedId: focusedRow < 0 ? null : focusMessageId,
    isSending: useDispatch(messages[0]?.threadId ?? '').sending,
    question: liveRun && question ? { runId: liveRun.runId, requestId: question.requestId } : null,
  })

  const written = rows.filter((row) => row.streaming).flatMap((row) => row.messages)
  const isWaiting = written.some((message) => waitsForApproval(message) || waitsForAnswer(message))
  const activity = liveRun && (
    <div key={liveRun.runId} className="px-3.5 py-1">
      <RunActivity run={liveRun} waiting={isWaiting} />
    </div>
  )
  const entries: ReactNode[] = []
  for (const [index, row] of rows.entries()) {
    const block = Math.floor(index / BLOCK)
    if (!isDrawn(block)) {
      if (index % BLOCK === 0) entries.push(<Undrawn key={`block ${block}`} near={() => draw([block])} />)
      continue
    }
    const [first] = row.messages
    if (first && row.startsDay) entries.push(<DayLine key={`day of ${row.id}`} time={first.createdAt} />)
    if (row.startsLiveRun) entries.push(activity)
    const revealedId = index === focusedRow ? focusMessageId : null
    entries.push(<ConversationEntry key={row.id} row={row} revealedId={revealedId} />)
  }
  // In the same list, so that it stays the same banner when the first words arrive.
  if (activity && written.length === 0) entries.push(activity)
  const error = liveRun?.error
  const ending = useEnding(liveRun?.runId, sent)
  return (
    <div className="@container min-h-0 flex-1">
      <p role="status" className="sr-only">
        {ending}
      </p>
      <section {...list} aria-label="Conversation" className="relative h-full overflow-y-auto">
        {/* Centred in the pane, not in what a scrollbar leaves of it: the message field below has none. */}
        <div ref={content} className="zq-entries">
          {thread && <BranchHeader thread={thread} />}
          {entries}
          {liveRun && written.length === 0 && (
            <div className="zq-entry">
              <StatusLine />
            </div>
          )}
          {error && !written.some(({ contentMd }) => contentMd.includes(error)) && (
            <div className="zq-entry">
              <ErrorNotice error={error} agentId={liveRun.agentId} />
            </div>
          )}
        </div>
      </section>
    </div>
  )
}

/** For those who hear the page: that the agent has answered, and its last words. */
function useEnding(runId: string | undefined, messages: readonly MessageRecord[]): string {
  const [seen, setSeen] = useState({ runId, ended: '' })
  if (seen.runId !== runId) setSeen({ runId, ended: runId ? '' : (seen.runId ?? '') })
  const answer = seen.ended && messages.findLast((message) => message.runId === seen.ended)?.contentMd.trim()
  return answer ? `Tallvine has answered: ${answer.split('\n\n').at(-1)}` : ''
}

/** Rows that are drawn together. */
const BLOCK = 10

/**
 * The blocks of rows that are drawn: the latest ones, those around a `wanted` row, and all that the list has come near.
 * Thousands of rows would keep the page busy for many seconds.
 */
function useDrawnBlocks(rowCount: number, wanted: number) {
  const blockOf = (row: number) => Math.floor(Math.max(0, row) / BLOCK)
  const [latest] = useState(blockOf(rowCount - NEIGHBOURS))
  const [drawn, setDrawn] = useState<ReadonlySet<number>>(new Set())
  const isDrawn = (block: number) => block >= latest || drawn.has(block)
  const draw = (blocks: number[]) => setDrawn((before) => new Set([...before, ...blocks]))
  if (wanted >= 0) {
    const first = blockOf(wanted - NEIGHBOURS)
    const around = Array.from({ length: blockOf(wanted + NEIGHBOURS) - first + 1 }, (_, index) => first + index)
    if (!around.every(isDrawn)) draw(around)
  }
  return { isDrawn, draw }
}

/** Stands where a block will be. */
function Undrawn({ near }: { near: () => void }) {
  const place = useRef<HTMLDivElement>(null)
  const comeNear = useEffectEvent(near)
  useEffect(() => {
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && comeNear(), {
      root: place.current?.closest('section'),
      rootMargin: '100% 0px',
    })
    observer.observe(place.current!)
    return () => observer.disconnect()
  }, [])
  return <div ref={place} className="zq-undrawn" />
}

const DayLine = ({ time }: { time: string }) => (
  <div className="flex items-center gap-3 px-3.5 py-2 text-xs text-muted">
    <hr className="flex-1 border-border" />
    <time dateTime={time}>{dayText(time)}</time>
    <hr className="flex-1 border-border" />
  </div>
)
