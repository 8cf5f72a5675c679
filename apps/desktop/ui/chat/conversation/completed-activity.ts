import type { MessagePart } from '@orvenix/model/message-parts'
import type { MessageRecord } from '@orvenix/model/threads'
import { splitAgentError } from '../../../data/connection/agent-errors.ts'

type Said = Extract<MessagePart, { type: 'text' | 'image' }>

/**
 * Parts what a finished run has written into its steps and its answer: the texts and images at its end. An interrupted run
 * has no answer, but a failure that it tells of is one.
 */
export function splitCompletedActivity(
  messages: readonly MessageRecord[],
  interrupted = false,
): { history: readonly MessageRecord[]; answer: MessageRecord | null } {
  const last = messages.at(-1)
  if (!last || (interrupted && !endsWithFailure(last))) return { history: messages, answer: null }

  const earlier = messages.slice(0, -1)
  if (last.parts.length === 0) {
    return last.contentMd.trim() ? { history: earlier, answer: last } : { history: messages, answer: null }
  }
  const tailStart = last.parts.findLastIndex((part) => !isSaid(part)) + 1
  const tail = last.parts.slice(tailStart)
  if (tail.length === 0) return { history: messages, answer: null }
  const steps = tailStart > 0 ? [{ ...last, parts: last.parts.slice(0, tailStart), contentMd: '' }] : []
  const texts = tail.flatMap((part) => (part.type === 'text' ? part.text : []))
  return { history: [...earlier, ...steps], answer: { ...last, parts: tail, contentMd: texts.join('\n\n') } }
}

const isSaid = (part: MessagePart): part is Said => part.type === 'text' || part.type === 'image'

function endsWithFailure({ parts, contentMd }: MessageRecord): boolean {
  const last = parts.at(-1)
  const text = last ? last.type === 'text' && last.text : contentMd
  return text !== false && splitAgentError(text) !== null
}
