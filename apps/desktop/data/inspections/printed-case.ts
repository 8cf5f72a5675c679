import { EnclosureToolResult } from '@orvenix/model/board-case'
import type { CoreClient } from '../connection/client.ts'
import { type EnclosureSourceState, inspectEnclosureSourceRevision } from './board-revisions.ts'
import { pcbToolJson } from './tool-reply.ts'

/**
 * "fits": the board has changed, but nothing of it that touches its case. "artifact-changed": other files lie in the place of
 * those that were made.
 */
export type PrintedCaseState = EnclosureSourceState | 'fits' | 'artifact-changed'

export const caseNeedsReview = (state: PrintedCaseState | undefined): boolean =>
  state === 'changed' || state === 'artifact-changed'

/**
 * Whether the project's enclosure is one for its board. Only the core service can lay the board into it, and knows whether its
 * files are those that were made.
 */
export async function inspectPrintedCase(client: CoreClient, projectId: string): Promise<PrintedCaseState> {
  const state = await inspectEnclosureSourceRevision(client, projectId)
  if (state === 'untracked' || state === 'missing-pcb') return state
  try {
    const reply = await client.callTool('cad_enclosure', { projectId, action: 'status' })
    const { alignment, outerMm } = EnclosureToolResult.parse(pcbToolJson(reply))
    if (!alignment) return state
    if (!outerMm) return 'artifact-changed'
    // Another board in the same case may have changed.
    if (alignment.stale) return 'changed'
    return state === 'changed' ? 'fits' : state
  } catch {
    return state
  }
}
