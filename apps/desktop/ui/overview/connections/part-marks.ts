import { counted } from '@orvenix/common/counted'
import type { BoardPart, ListedPartLink } from '@orvenix/model/board-workspace'
import type { PartEndpoint } from '@orvenix/model/part-links'
import { type PinKind, type PinMap, type PinMapCheck, sameEndpoint } from '@orvenix/model/pin-map'
import type { PairMarker, PairPinMarker } from '../pairs/pair-parts.ts'

/** Every connection of a part, with its other end, by the part's reference. */
function linksByPart(links: readonly ListedPartLink[], board: string) {
  const found = new Map<string, { link: ListedPartLink; peer: PartEndpoint }[]>()
  const add = (end: PartEndpoint, peer: PartEndpoint, link: ListedPartLink) => {
    if (end.boardPath === board) found.set(end.ref, [...(found.get(end.ref) ?? []), { link, peer }])
  }
  for (const link of links) {
    add(link.a, link.b, link)
    if (!sameEndpoint(link.a, link.b)) add(link.b, link.a, link)
  }
  return found
}

interface Marked {
  parts: readonly BoardPart[]
  board: string
  links: readonly ListedPartLink[]
  /** The board beside it. */
  otherBoard: string | null
  nameOf: (path: string) => string
  /** Likely partners of the part that is being connected, with the number of nets that they share with it. */
  candidates: ReadonlyMap<string, number>
}

/** What is marked on a board: connected parts, likely partners, and wherever something can be plugged in. */
export function markersFor({ parts, board, links, otherBoard, nameOf, candidates }: Marked): PairMarker[] {
  const connected = linksByPart(links, board)
  return parts.flatMap(({ ref, connector }): PairMarker[] => {
    const found = connected.get(ref)
    const [first] = found ?? []
    if (found && first) {
      const has = (state: ListedPartLink['state']) => found.some(({ link }) => link.state === state)
      const elsewhere = first.peer.boardPath === otherBoard ? '' : ` · ${nameOf(first.peer.boardPath)}`
      const more = found.length > 1 ? ` +${found.length - 1}` : ''
      const tone = has('missing') ? 'missing' : has('needs-review') ? 'review' : 'linked'
      return [{ ref, tone, chip: `→ ${first.peer.ref}${elsewhere}${more}` }]
    }
    const shared = candidates.get(ref)
    if (shared) return [{ ref, tone: 'candidate', chip: counted(shared, 'shared net') }]
    return connector ? [{ ref, tone: 'connector' }] : []
  })
}

interface Joined {
  source: BoardPart | undefined
  target: BoardPart | undefined
  check: PinMapCheck
  pinMap: PinMap
  activePin: string | null
}

/** A pad that meets several pins shows the worst: it is drawn last. */
const SEVERITY: Record<PinKind, number> = { match: 0, unnamed: 0, differs: 1, conflict: 2 }

/** The pads of two parts that meet, and the one that waits for its partner. */
export function pinsFor(
  { source, target, check, pinMap, activePin }: Joined,
  end: 'source' | 'target',
): PairPinMarker[] {
  if (!source || !target) return []
  const { ref } = end === 'source' ? source : target
  const active = activePin !== null && (end === 'source' ? activePin : pinMap[activePin])
  return [
    ...check.rows
      .toSorted((one, other) => SEVERITY[one.kind] - SEVERITY[other.kind])
      .map(({ a, b, kind }) => ({ ref, pin: end === 'source' ? a : b, tone: kind })),
    ...(active ? [{ ref, pin: active, tone: 'active' as const }] : []),
  ]
}

interface Hinted {
  source: BoardPart | undefined
  target: BoardPart | undefined
  activePin: string | null
}

/** What a click on a part or pad would do. */
export function hintFor({ source, target, activePin }: Hinted, end: 'source' | 'target') {
  const own = end === 'source' ? source : target
  return (part: BoardPart, pin: string | null): string => {
    const name = part.value ? `${part.ref} · ${part.value}` : part.ref
    if (source && target && part === own) {
      if (pin === null) return name
      const net = part.pads.find((pad) => pad.pin === pin)?.net
      const label = `${part.ref} pin ${pin}${net ? ` · ${net}` : ''}`
      if (end === 'source') return `${label}: click to map this pin`
      return activePin === null
        ? `${label}: pick a pin on ${source.ref} first`
        : `${label}: click to connect pin ${activePin} here`
    }
    return end === 'target' && source ? `${name}: click to connect ${source.ref} here` : `${name}: click to start here`
  }
}
