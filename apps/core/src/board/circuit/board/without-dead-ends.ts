/*
 * Finds the copper that was already dead before a change, then cuts from the draft the dead ends
 * that are not among it.
 */
import { randomUUID } from 'node:crypto'
import { type KicadNode, serialize } from '@orvenix/common/kicad/tree'
import type { BoardScene } from '../../pcb/scene.ts'
import { textOf } from '../../read.ts'
import type { BoardDraft } from '../../route/board-draft.ts'
import { deadEnds, deadPieces } from '../../route/dead-ends.ts'
import { joinedCopper } from '../../route/joints.ts'
import { finished } from '../../route/work.ts'

/** Takes away tracks that led only to parts which have gone. What led nowhere `before` may be meant so. */
export async function withoutNewDeadEnds(draft: BoardDraft, before: BoardScene): Promise<BoardDraft> {
  // Matches items of both boards by uuid rather than by object. One without a uuid is matched by
  // its whole text, so any edit to it makes it count as new.
  const idOf = (node: KicadNode) => (typeof node === 'string' ? node : textOf(node, 'uuid') || serialize(node))
  const dead = await finished(deadPieces(await finished(joinedCopper(before))))
  const known = new Set([...dead.keys()].map(idOf))
  const joined = await finished(joinedCopper(draft.scene))
  const { gone, kept } = await finished(deadEnds(joined, { has: (node) => known.has(idOf(node)) }))
  return draft.withCut(gone, kept, randomUUID)
}
