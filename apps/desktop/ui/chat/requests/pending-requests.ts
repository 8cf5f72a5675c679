/*
 * Finds the message parts that still wait for the user: approvals that are pending and questions
 * without an answer.
 */
import type { MessagePart } from '@orvenix/model/message-parts'
import type { MessageRecord } from '@orvenix/model/threads'

export type ApprovalPart = Extract<MessagePart, { type: 'approval' }>
export type QuestionPart = Extract<MessagePart, { type: 'question' }>

export const waitsForApproval = ({ parts }: MessageRecord): boolean =>
  parts.some((part) => part.type === 'approval' && part.decision === 'pending')

export const waitsForAnswer = ({ parts }: MessageRecord): boolean => parts.some(isOpenQuestion)

/** The question that the run can't go on without. */
export function activeQuestion(
  messages: readonly MessageRecord[],
  runId: string | null | undefined,
): QuestionPart | undefined {
  // Without a run, nothing can be held up by a question.
  if (!runId) return undefined
  for (const message of messages) {
    // Questions left open by other runs are passed over. If this run has several, the first in
    // message order is returned.
    const open = message.role === 'assistant' && message.runId === runId && message.parts.find(isOpenQuestion)
    if (open) return open
  }
  return undefined
}

/**
 * Compares with null because an empty answer marks a question that was closed, which is no longer
 * open.
 */
const isOpenQuestion = (part: MessagePart): part is QuestionPart => part.type === 'question' && part.answer === null
