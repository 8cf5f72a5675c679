import { record } from '@orvenix/common/record'
import { EnclosureToolResult } from '@orvenix/model/board-case'
import { immediateToolResult } from '../../../data/connection/run-tool.ts'
import { acceptedResult } from '../../../data/inspections/tool-reply.ts'

/** The data in a tool's reply; empty when there is none. A refusal is a failure. */
export function result(reply: unknown): Record<string, unknown> {
  const answer = record(acceptedResult(immediateToolResult(reply), 'The tool has refused.')) ?? {}
  const data = record(answer['json']) ?? answer
  const board = data['board'] ?? data['features']
  return board ? { ...data, board } : data
}

/** What "cad_enclosure" tells of the board's case. */
export const readCaseStatus = (reply: unknown): EnclosureToolResult => EnclosureToolResult.parse(result(reply))

/** What should be looked at before the case is printed. */
export const reviewWarnings = ({ alignment, warnings = [] }: EnclosureToolResult): string[] => [
  ...(alignment?.issues.map(({ message }) => message) ?? []),
  ...(alignment?.stale && alignment.issues.length === 0 ? ['This case no longer matches the board.'] : []),
  ...warnings,
]

const FLOOR_MM = 2
const STANDOFF_MM = 3

/** How high the board stands in its case. */
export const boardHeight = ({ params }: EnclosureToolResult): number =>
  (params?.floorMm ?? FLOOR_MM) + (params?.standoffMm ?? STANDOFF_MM)
