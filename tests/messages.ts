import type { MessagePart } from '@orvenix/model/message-parts'
import type { MessageRecord } from '@orvenix/model/threads'

let count = 0

/** A message of the thread "t", an agent's of the run "r" unless told otherwise. Its text follows from its parts. */
export function message(parts: (MessagePart | string)[] | string, more: Partial<MessageRecord> = {}): MessageRecord {
  const given = typeof parts === 'string' ? [parts] : parts
  const all = given.map((part) => (typeof part === 'string' ? { type: 'text' as const, text: part } : part))
  return {
    id: `m${++count}`,
    threadId: 't',
    role: 'assistant',
    contentMd: all.flatMap((part) => (part.type === 'text' ? part.text : [])).join(''),
    parts: all,
    runId: more.role === 'user' ? null : 'r',
    createdAt: '2027-01-01T10:00:00.000Z',
    ...more,
  }
}

export const said = (text: string, more: Partial<MessageRecord> = {}) => message(text, { role: 'user', ...more })

export const call = (id: string, name: string, input?: unknown): MessagePart => ({ type: 'tool_use', id, name, input })

export const result = (id: string, output?: unknown, isError?: boolean): MessagePart => ({
  type: 'tool_result',
  id,
  output,
  ...(isError !== undefined && { isError }),
})
