import type { MessagePart } from '@orvenix/model/message-parts'
import type { MessageRecord } from '@orvenix/model/threads'
import { summaryOf, type Tool } from '../../tools/tool.ts'

/** How much of a conversation an agent reads that it wasn't part of. */
const KEPT_WORDS = 30_000

/**
 * What was said and done before an agent joined the chat, or while another one answered. The oldest gives way. Much of an answer
 * are its tools: "make it smaller" is about what they have made.
 */
export function earlierWords(messages: MessageRecord[], tools: Tool[]): string {
  const lines = messages.flatMap(({ role, contentMd, parts }) => {
    const said = contentMd.trim()
    const done = [...new Set(parts.flatMap((part) => changeBy(part, parts, tools) ?? []))]
    const work = done.length > 0 ? `(Done with tools: ${done.join('; ')})` : ''
    const words = [work, said].filter(Boolean).join('\n')
    return words ? [`${role === 'user' ? 'User' : 'Agent'}: ${words}`] : []
  })
  const text = lines.join('\n\n')
  if (text === '') return ''
  return `Earlier in this chat:\n\n${text.length > KEPT_WORDS ? `[…] ${text.slice(-KEPT_WORDS)}` : text}`
}

/** What a tool has changed. Who only looked can look again. */
function changeBy(part: MessagePart, parts: MessagePart[], tools: Tool[]): string | undefined {
  if (part.type !== 'tool_use') return undefined
  const tool = tools.find(({ name }) => name === part.name)
  const result = parts.find((other) => other.type === 'tool_result' && other.id === part.id)
  if (!tool || tool.readOnly || result?.type !== 'tool_result' || result.isError) return undefined
  return `${tool.name}, ${summaryOf(tool, part.input).replaceAll('\n', ', ')}`
}
