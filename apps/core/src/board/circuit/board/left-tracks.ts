import { randomUUID } from 'node:crypto'
import type { KicadNode } from '@orvenix/common/kicad/tree'
import { sceneOf } from '../../pcb/scene.ts'
import type { BoardDraft } from '../../route/board-draft.ts'
import { deadEnds, deadPieces } from '../../route/dead-ends.ts'
import { groupsOf, type JoinedCopper, joinedCopper } from '../../route/joints.ts'
import { finished } from '../../route/work.ts'

/**
 * Takes away the tracks and vias that lead only to some pads, which are about to leave their nets or their places. What others
 * need stays, and what led nowhere before may be meant so. Vias that also join zones stay, unless parts move `anew` and want the
 * room.
 */
export async function withoutTracksTo(
  draft: BoardDraft,
  pads: ReadonlySet<KicadNode>,
  anew = false,
): Promise<BoardDraft> {
  const { scene } = draft
  const joined = await finished(joinedCopper(scene))
  const gone = anew ? groupsAt(joined, pads) : new Set<KicadNode>()
  const dead = new Set<KicadNode>((await finished(deadPieces(joined))).keys())
  const owners = new Set<KicadNode>(scene.parts.map(({ node }) => node))
  const rest = scene.root.flatMap((item): KicadNode[] => {
    if (gone.has(item)) return []
    return [typeof item !== 'string' && owners.has(item) ? item.filter((entry) => !pads.has(entry)) : item]
  })
  const ends = await finished(deadEnds(await finished(joinedCopper(sceneOf(rest))), dead))
  return draft.withCut(new Set([...gone, ...ends.gone]), ends.kept, randomUUID)
}

/** Tracks and vias that hang together and reach no other pads. */
function groupsAt({ copper, joints }: JoinedCopper, pads: ReadonlySet<KicadNode>): Set<KicadNode> {
  const laid = copper.filter(({ kind }) => kind === 'track' || kind === 'via')
  const groups = groupsOf(laid, joints)
  const [left, needed] = [new Set<unknown>(), new Set<unknown>()]
  for (const piece of copper) {
    if (piece.kind !== 'pad') continue
    const reached = pads.has(piece.pad.node) ? left : needed
    for (const other of joints.get(piece) ?? []) reached.add(groups.find(other))
  }
  return new Set(
    laid.flatMap((piece) => {
      const item = piece.kind === 'track' ? piece.track : piece.kind === 'via' ? piece.via : undefined
      const group = groups.find(piece)
      return item && !item.locked && left.has(group) && !needed.has(group) ? [item.node] : []
    }),
  )
}
