/*
 * Turns the parts of a message into React nodes. messageSections divides them first: a section
 * with calls becomes one ToolGroup, and the rest go to singlePart, which chooses the component by
 * the part's type. The streaming flag is narrowed on the way, because a growing message doesn't
 * mean that each of its parts is still growing.
 */
import type { MessageRecord } from '@orvenix/model/threads'
import type { ReactNode } from 'react'
import { Markdown } from '../../widgets/markdown.tsx'
import { PendingApprovalCard } from '../requests/approval-card.tsx'
import { AssistantText } from './assistant-text.tsx'
import { MessageAttachment } from './message-attachment.tsx'
import { messageSections, type Section } from '../tools/message-sections.ts'
import { waitsForAnswer, waitsForApproval } from '../requests/pending-requests.ts'
import { PendingQuestionCard } from '../requests/question-card.tsx'
import { RawText } from '../tools/raw-text.tsx'
import { ThinkingBlock } from './thinking-block.tsx'
import { ToolGroup } from '../tools/tool-group.tsx'
import { stringifyInput } from '../tools/tool-names.ts'

/** The parts of a message in their order. `streaming`: the agent still adds to them. */
export function renderParts(message: MessageRecord, streaming: boolean): ReactNode[] {
  // While the user has to approve or answer, the tool groups are not shown as running, although
  // the message still counts as streaming.
  const isExecuting = streaming && !waitsForApproval(message) && !waitsForAnswer(message)
  // A single part grows only in the last place: of three parts, the one at 2.
  return messageSections(message.parts).map((section) =>
    section.calls ? (
      <ToolGroup key={section.at} calls={section.calls} streaming={isExecuting} />
    ) : (
      singlePart(message, section, streaming && section.at === message.parts.length - 1)
    ),
  )
}

function singlePart(
  { role, threadId }: MessageRecord,
  { at, part }: Extract<Section, { part: unknown }>,
  isGrowing: boolean,
): ReactNode {
  switch (part.type) {
    case 'text':
      return role === 'assistant' ? (
        <AssistantText key={at} text={part.text} streaming={isGrowing} />
      ) : (
        <Markdown key={at} text={part.text} className={isGrowing ? 'zq-caret' : undefined} />
      )
    case 'thinking':
      return <ThinkingBlock key={at} text={part.text} streaming={isGrowing} />
    // Reached only by a result that messageSections has not put into a section with calls.
    case 'tool_result':
      return <RawText key={at} text={stringifyInput(part.output)} />
    case 'image':
      return <MessageAttachment key={at} path={part.path} mime={part.mime} />
    // The request id as key ties the card's state to the request and not to its place among the
    // parts.
    case 'approval':
      return <PendingApprovalCard key={part.requestId} threadId={threadId} part={part} />
    case 'question':
      return <PendingQuestionCard key={part.requestId} threadId={threadId} part={part} />
    case 'workspace_context':
      return null
  }
}
