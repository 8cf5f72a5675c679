import type { KicadNode } from '@orvenix/common/kicad/tree'
import type { BoardPart } from '../pcb/scene.ts'
import { looseEnds } from '../pcb/copper/loose-ends.ts'
import type { JoinedCopper } from './joints.ts'

/**
 * The tracks that end where a part has been: somebody has moved it in another program. Two of its pads or more are as far from
 * open ends of their nets, in the same direction.
 */
export function tracksToOldPlaces({ copper, joints }: JoinedCopper): Set<KicadNode> {
  const ends = copper.flatMap((piece) => {
    const loose = piece.kind === 'track' && piece.net !== '' ? looseEnds(piece, joints.get(piece) ?? []) : []
    return piece.kind === 'track' ? loose.map(([x, y]) => ({ net: piece.net, x, y, node: piece.track.node })) : []
  })
  const moves = new Map<BoardPart, Map<string, { pads: Set<unknown>; nodes: KicadNode[] }>>()
  for (const piece of ends.length > 1 ? copper : []) {
    if (piece.kind !== 'pad' || (joints.get(piece) ?? []).length > 0) continue
    const { part, pad, net } = piece
    const ways = moves.get(part) ?? new Map<string, { pads: Set<unknown>; nodes: KicadNode[] }>()
    moves.set(part, ways)
    for (const { x, y, node } of ends.filter((end) => end.net === net)) {
      const way = [x - pad.x, y - pad.y].map((length) => Math.round(length * 20)).join(' ')
      const known = ways.get(way) ?? { pads: new Set(), nodes: [] }
      known.pads.add(pad)
      known.nodes.push(node)
      ways.set(way, known)
    }
  }
  const found = [...moves.values()].flatMap((ways) => [...ways.values()]).filter(({ pads }) => pads.size > 1)
  return new Set(found.flatMap(({ nodes }) => nodes))
}
