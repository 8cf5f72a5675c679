import { worldPoint } from '@orvenix/common/kicad/pose'
import { compareTexts } from '@orvenix/common/collate'
import type { Point } from '@orvenix/common/polygons'
import type { PlacementPart, PlacementSession } from '../board/session.ts'
import type { ConnectedNeighbor, NetEdge } from './results.ts'
import { spanningTree } from './spanning-tree.ts'

/** A pad where it lies on the board. */
interface PlacedPad {
  part: PlacementPart
  at: Point
}

/** The pads of every net, or of one, in the order of the session. */
function padsByNet(session: PlacementSession, only = ''): Map<string, PlacedPad[]> {
  const nets = new Map<string, PlacedPad[]>()
  for (const part of session.parts) {
    for (const { net, x, y } of part.pads) {
      if (!isNet(net) || (only && net !== only)) continue
      const pad = { part, at: worldPoint(part, x, y) }
      const pads = nets.get(net)
      if (pads) pads.push(pad)
      else nets.set(net, [pad])
    }
  }
  return nets
}

/** Pads that belong to no net have the name "" or "0". */
export const isNet = (name: string) => name !== '' && name !== '0'

/** The shortest connections between the parts of each net, or of one. What lies on the same part is connected already. */
export function netEdges(session: PlacementSession, net?: string): NetEdge[] {
  return [...padsByNet(session, net)].flatMap(([name, pads]) => {
    const owners = new Map<PlacementPart, number>()
    for (const { part } of pads) if (!owners.has(part)) owners.set(part, owners.size)
    if (owners.size < 2) return []
    const links = spanningTree({
      x: Float64Array.from(pads, ({ at }) => at[0]),
      y: Float64Array.from(pads, ({ at }) => at[1]),
      owner: Int32Array.from(pads, ({ part }) => owners.get(part)!),
    })
    return links.map(([from, to]) => {
      const [a, b] = [pads[from]!, pads[to]!]
      const length = Math.hypot(a.at[0] - b.at[0], a.at[1] - b.at[1])
      return { name, a: { id: a.part.id, xy: a.at }, b: { id: b.part.id, xy: b.at }, length }
    })
  })
}

/** The length of all connections. Who knows them already hands them over. */
export function connectionLength(session: PlacementSession, edges = netEdges(session)): number {
  return edges.reduce((sum, { length }) => sum + length, 0)
}

/** The same, each connection counted with the weight of its net. */
export function placementScore(session: PlacementSession, edges = netEdges(session)): number {
  return edges.reduce((sum, { name, length }) => sum + length * netWeight(session, name), 0)
}

export function netWeight({ netWeights }: PlacementSession, net: string): number {
  return netWeights && Object.hasOwn(netWeights, net) ? netWeights[net]! : 1
}

/** The parts that share nets with these, the nearest first, once for each net. */
export function connectedNeighbors(session: PlacementSession, ids: Iterable<string>): ConnectedNeighbor[] {
  const selected = new Set(ids)
  return [...padsByNet(session)]
    .flatMap(([net, pads]) => {
      const own = pads.filter(({ part }) => selected.has(part.id))
      const nearest = new Map<PlacementPart, number>()
      for (const { part, at } of own.length > 0 ? pads : []) {
        if (selected.has(part.id)) continue
        let least = nearest.get(part) ?? Infinity
        for (const pad of own) least = Math.min(least, Math.hypot(at[0] - pad.at[0], at[1] - pad.at[1]))
        nearest.set(part, least)
      }
      return [...nearest].map(([{ id, ref }, distance]) => ({ id, ref, net, distance }))
    })
    .toSorted((a, b) => a.distance - b.distance || compareTexts(a.ref, b.ref))
}
