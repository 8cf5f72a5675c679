import { record } from '@orvenix/common/record'
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import type { MessagePart } from '@orvenix/model/message-parts'
import { namesBoard } from './assembly.ts'
import { immediateToolResult } from '../connection/run-tool.ts'

/** How far a screen's tool has come. */
export interface ToolRunState {
  status: 'idle' | 'running' | 'done' | 'failed'
  /** Of the job that the tool has started. */
  jobId?: string
  /** What the tool has answered, which can be a refusal. */
  result?: unknown
  error?: string
  /** What else the user should know of a run that is done. */
  note?: string
}

/** Whether the tool has run but not done what it was asked for. */
export function isRefusal(result: unknown): boolean {
  const { isError, ok } = record(result) ?? {}
  return isError === true || ok === false
}

/** The same of a call in a conversation: its agent may have marked it as failed, or the tool has refused. */
export const hasFailed = (call: Extract<MessagePart, { type: 'tool_result' }>): boolean =>
  isRefusal(call) || isRefusal(call.output)

/** Why a tool has refused, in its own words; empty when it doesn't say. */
export function refusalText(result: unknown): string {
  const text = record(result)?.['text']
  return typeof text === 'string' ? text : ''
}

/** The result of a tool, unless the tool has refused: then its own sentence is the failure, or else `refused`. */
export function acceptedResult(result: unknown, refused: string): unknown {
  if (!isRefusal(result)) return result
  throw new Error(refusalText(result) || refused)
}

/** Why the tool has not done what it was asked for, in its own words; null as long as nothing has failed. */
export function toolFailure({ status, error, result }: ToolRunState): string | null {
  if (status === 'failed') return error || 'The tool has failed.'
  if (status !== 'done' || !isRefusal(result)) return null
  return refusalText(result) || 'The tool has refused.'
}

/** The data that a board tool has answered. */
export function pcbToolJson(reply: unknown): Record<string, unknown> {
  const result = record(acceptedResult(immediateToolResult(reply), 'The native operation could not complete.'))
  const json = result && 'json' in result ? record(result.json) : result
  if (!json) throw new Error('The native operation returned no usable data.')
  return json
}

/** The same for one board of a project with several: a result for another board is a failure. */
export function pcbToolJsonForSource(
  reply: unknown,
  projectId: string,
  selection?: BoardSourceSelection | null,
): Record<string, unknown> {
  const json = pcbToolJson(reply)
  if (!selection) return json
  if (!namesBoard(json._board, projectId, selection)) {
    throw new Error('This result does not belong to the selected board source. Select the board again.')
  }
  return json
}
