import type { KicadNode } from '@orvenix/common/kicad/tree'
import { boardCopper, type Copper } from '../../pcb/copper/copper.ts'
import type { BoardDraft } from '../../route/board-draft.ts'
import { areTogether, deadEnds, deadPieces } from '../../route/dead-ends.ts'
import { findJoints, groupsOf, type JoinedCopper } from '../../route/joints.ts'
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
  const all = boardCopper(draft.scene)
  const nets = new Set(all.flatMap((piece) => (isOneOf(piece, pads) ? [piece.net] : [])))
  const own = all.filter(({ net }) => nets.has(net))
  const joined = { copper: own, joints: await finished(findJoints(own)) }
  const gone = anew ? groupsAt(joined, pads) : new Set<KicadNode>()
  const dead = new Set<KicadNode>((await finished(deadPieces(joined))).keys())
  const isGone = (piece: Copper) => isOneOf(piece, pads) || isOneOf(piece, gone)
  for (let hasChanged = true; hasChanged;) {
    const rest = without(joined, isGone)
    const joints = (piece: Copper) => rest.joints.get(piece) ?? []
    const ends = await finished(deadEnds(rest, dead))
    const cut = new Set<KicadNode>(ends.kept.map(({ node }) => node))
    const more = rest.copper.filter((piece) => {
      // A track that others need in part stays whole.
      if (isOneOf(piece, ends.gone)) return !isOneOf(piece, cut) || areTogether(joints(piece), rest.joints)
      // What only lies on a pad joins nothing.
      const isLeftOver = joints(piece).length < 2 && (joined.joints.get(piece) ?? []).some(isGone)
      return isLeftOver && piece.kind === 'track' && !piece.track.locked && !isOneOf(piece, dead)
    })
    for (const piece of more) gone.add(listOf(piece)!)
    hasChanged = more.length > 0
  }
  return draft.without(gone)
}

const listOf = (piece: Copper): KicadNode | undefined =>
  piece.kind === 'pad'
    ? piece.pad.node
    : piece.kind === 'track'
      ? piece.track.node
      : piece.kind === 'via'
        ? piece.via.node
        : undefined
const isOneOf = (piece: Copper, lists: ReadonlySet<KicadNode>) => lists.has(listOf(piece) ?? '')

function without({ copper, joints }: JoinedCopper, isGone: (piece: Copper) => boolean): JoinedCopper {
  const rest = copper.filter((piece) => !isGone(piece))
  return {
    copper: rest,
    joints: new Map(rest.map((piece) => [piece, (joints.get(piece) ?? []).filter((other) => !isGone(other))])),
  }
}

/** Tracks and vias that hang together and reach no other pads. */
function groupsAt({ copper, joints }: JoinedCopper, pads: ReadonlySet<KicadNode>): Set<KicadNode> {
  const laid = copper.filter(({ kind }) => kind === 'track' || kind === 'via')
  const groups = groupsOf(laid, joints)
  const [left, needed] = [new Set<unknown>(), new Set<unknown>()]
  for (const piece of copper) {
    if (piece.kind !== 'pad') continue
    const reached = isOneOf(piece, pads) ? left : needed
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
