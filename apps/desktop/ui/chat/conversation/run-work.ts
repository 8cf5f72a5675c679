import type { MessagePart } from '@orvenix/model/message-parts'
import type { MessageRecord } from '@orvenix/model/threads'
import { hasFailed } from '../../../data/inspections/tool-reply.ts'
import { calledTool, labels } from '../tools/tool-names.ts'
import { resultText } from '../tools/tool-results.ts'

/** What a run has come to, told by its tool calls. */
export interface RunWorkSummary {
  /** The latest one. */
  tool: string
  stage: string
  state: 'blocked' | 'completed' | 'running'
  /** How many calls of the latest tool stand in a row at the end. */
  attempts: number
  /** How the latest call with a result has ended. */
  completed: string | null
  next: string
}

/** The tool under which agents show what they are going to do. It is no step on the way. */
const PLAN = 'plan'

type ToolUse = Extract<MessagePart, { type: 'tool_use' }>
type ToolResult = Extract<MessagePart, { type: 'tool_result' }>

const NEXT: Record<RunWorkSummary['state'], string> = {
  blocked:
    'Review the recorded error in tool details; completed work remains available. Retry after resolving the cause.',
  completed: 'Waiting for the next recorded action.',
  running: 'Waiting for this operation to return.',
}

/** Sums up the tool calls since `startedAt`, in milliseconds since 1970; null while there are none. */
export function summarizeRunWork(messages: readonly MessageRecord[], startedAt: number): RunWorkSummary | null {
  const calls: ToolUse[] = []
  const results = new Map<string, ToolResult>()
  for (const { role, createdAt, parts } of messages) {
    if (role !== 'assistant' || !(Date.parse(createdAt) >= startedAt)) continue
    for (const part of parts) {
      if (part.type === 'tool_use' && part.name !== PLAN) calls.push(part)
      if (part.type === 'tool_result') results.set(part.id, part)
    }
  }
  const latest = calls.at(-1)
  if (!latest) return null

  const tool = calledTool(latest)
  const result = results.get(latest.id)
  const state = !result ? 'running' : hasFailed(result) ? 'blocked' : 'completed'
  const ended = calls.findLast((call) => results.has(call.id))
  return {
    tool,
    stage: labels.get(tool) ?? 'Working on the next recorded step',
    state,
    attempts: calls.length - 1 - calls.findLastIndex((call) => calledTool(call) !== tool),
    completed: ended ? outcome(ended, results.get(ended.id)!) : null,
    next: NEXT[state],
  }
}

const outcome = (call: ToolUse, result: ToolResult) =>
  `${labels.get(calledTool(call)) ?? 'Latest operation'}: ${hasFailed(result) ? 'reported a concern' : 'finished; result recorded'}`

/** The agent's plan as it stands now, a step a line. */
export function planOf(messages: readonly MessageRecord[], runId: string): string {
  const parts = messages.flatMap((message) => (message.runId === runId ? message.parts : []))
  const plan = parts.findLast((part) => part.type === 'tool_use' && part.name === PLAN)
  const shown = parts.find((part) => part.type === 'tool_result' && plan?.type === 'tool_use' && part.id === plan.id)
  return shown?.type === 'tool_result' ? resultText(shown.output) : ''
}
