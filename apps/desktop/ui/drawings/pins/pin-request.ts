import type { BoardComment } from '@orvenix/model/comments'
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { SURFACE_LENGTH } from '../../state/assistant.ts'
import { buildCommentsAskPrompt } from './comment-anchors.ts'

/** What the agent gets to know of the pins that it is asked about. */
export const pinRequest = (kind: 'pcb' | 'schematic', pins: readonly BoardComment[]): string =>
  JSON.stringify({
    instructions: buildCommentsAskPrompt(pins),
    view: kind,
    source: kind === 'pcb' ? PCB_PATH : SCHEMATIC_PATH,
    sourceStatus: 'Inspect the saved source before answering; pin locations are not validation results.',
  })

/** The first of them, as many as one request can carry. */
export function pinsOfRequest(kind: 'pcb' | 'schematic', pins: BoardComment[]): BoardComment[] {
  let count = pins.length
  while (count > 1 && pinRequest(kind, pins.slice(0, count)).length > SURFACE_LENGTH) count--
  return pins.slice(0, count)
}
