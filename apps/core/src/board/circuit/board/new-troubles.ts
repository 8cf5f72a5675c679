import { partFindings } from '../../checks/part-findings.ts'
import type { BoardPart, BoardScene } from '../../pcb/scene.ts'

/** In millimetres: plugs look so far over the edge, and what stands so near to it belongs there. */
const AT_EDGE = 1

/** What somebody has to place anew, since parts or the board have another size: what covers others or has lost the edge. */
export function newTroubles(before: BoardScene, now: BoardScene): string[] {
  const known = new Set(coveredPairs(before).map(String))
  const pairs = coveredPairs(now).filter((pair) => !known.has(String(pair)))
  const countOf = (ref: string) => pairs.filter((pair) => pair.includes(ref)).length
  const covered = new Map<string, string[]>()
  for (const [one, other] of pairs) {
    const [large, small] = countOf(other) > countOf(one) ? [other, one] : [one, other]
    covered.set(large, [...(covered.get(large) ?? []), small])
  }
  const old = new Map(before.parts.map((part) => [part.ref, farOut(part, before)]))
  const [over, left] = [
    (was: number, is: number) => was <= AT_EDGE && is > AT_EDGE,
    (was: number, is: number) => was > -AT_EDGE && is <= -AT_EDGE,
  ].map((isNew) =>
    now.parts.flatMap((part) => (isNew(old.get(part.ref) ?? NaN, farOut(part, now)) ? [part.ref] : [])),
  ) as [string[], string[]]
  return [
    ...[...covered].map(([ref, others]) => `${ref} covers ${others.join(', ')} now.`),
    ...(over.length > 0 ? [`Over the edge of the board now: ${over.join(', ')}.`] : []),
    ...(left.length > 0 ? [`No longer at the edge: ${left.join(', ')}.`] : []),
  ]
}

/** How far a part reaches over the edge, or how far inside it ends. */
const farOut = ({ box }: BoardPart, { box: board }: BoardScene) =>
  Math.max(board.minX - box.minX, board.minY - box.minY, box.maxX - board.maxX, box.maxY - board.maxY)

function coveredPairs(scene: BoardScene): [string, string][] {
  const refs = new Map(scene.parts.map(({ uuid, ref }) => [uuid, ref]))
  return partFindings(scene).flatMap(({ type, items }): [string, string][] => {
    const [one, other] = items.map(({ uuid = '' }) => refs.get(uuid) ?? '')
    return type === 'courtyards_overlap' && one && other ? [[one, other]] : []
  })
}
