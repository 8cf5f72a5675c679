import type { MessagePart } from '@orvenix/model/message-parts'

export type ToolUse = Extract<MessagePart, { type: 'tool_use' }>
export type ToolResult = Extract<MessagePart, { type: 'tool_result' }>

/** A call with its result; while it runs there is none. */
export interface ToolCall {
  use: ToolUse
  result: ToolResult | undefined
}

/** Parts that are drawn together. `at` is the place of the first one, which stays the same while the message grows. */
export type Section =
  | { at: number; calls: ToolCall[] }
  | { at: number; calls?: undefined; part: Exclude<MessagePart, ToolUse> }

/** Gathers calls that follow each other. A result stands by itself only when no call before it waits for it. */
export function messageSections(parts: readonly MessagePart[]): Section[] {
  const results = new Map(parts.flatMap((part) => (part.type === 'tool_result' ? [[part.id, part]] : [])))
  const answered = new Set<string>()
  const sections: Section[] = []
  let group: { at: number; calls: ToolCall[] } | null = null

  for (const [at, part] of parts.entries()) {
    if (part.type === 'tool_use') {
      answered.add(part.id)
      if (!group) sections.push((group = { at, calls: [] }))
      group.calls.push({ use: part, result: results.get(part.id) })
    } else if (part.type !== 'tool_result') {
      group = null
      sections.push({ at, part })
    } else if (!answered.has(part.id)) sections.push({ at, part })
  }
  return sections
}
