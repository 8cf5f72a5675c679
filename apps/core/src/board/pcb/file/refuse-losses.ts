import { child, type KicadList, type KicadNode, val } from '@orvenix/common/kicad/tree'
import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import { type BoardItem, type BoardScene, itemsOf, type Track, type Via } from '../scene.ts'

/** What somebody has asked to change on a board. */
export interface Spoken {
  /** References of parts that may change or go. */
  parts?: ReadonlySet<string>
  /** Tracks and vias of the board before that may change or go. */
  copper?: (piece: Track | Via) => boolean
  /** Whether its edge may change, and the zones, which may reach up to it. */
  edge?: boolean
}

/** So many are named. */
const MOST = 6

/**
 * Compares a changed board, as it is read back from the text that is to be saved, with the one before. Refuses it when anything
 * is missing or different that nobody spoke of. Nets may get other names, but what was joined stays joined.
 */
export function refuseLosses(before: BoardScene, after: BoardScene, spoken: Spoken = {}): void {
  const [items, itemsNow] = [itemsOf(before), itemsOf(after)]
  // Whoever moves one part has the same lists for all others.
  const [old, kept] = [new Set(before.root), new Set(after.root)]
  const present = new Map<string, KicadNode[]>()
  for (const list of after.root) {
    if (old.has(list)) continue
    const text = lasting(list)
    const alike = present.get(text)
    if (alike) alike.push(list)
    else present.set(text, [list])
  }
  const lost: string[] = []
  const pairs: NetPair[] = []
  for (const list of before.root) {
    const item = items.get(list as KicadList)
    if (item ? isSpokenOf(item, spoken) : spoken.edge && isEdge(list)) continue
    const same = kept.has(list) ? list : present.get(lasting(list))?.pop()
    const now = itemsNow.get(same as KicadList)
    if (same === undefined) lost.push(nameOf(list, item))
    else if (item && now)
      netsOf(item).forEach((net, index) => pairs.push({ name: nameOf(list, item), net, now: netsOf(now)[index] ?? '' }))
  }
  const wrong = [...new Set([...lost, ...onOtherNets(pairs)])]
  if (wrong.length === 0) return
  const more = wrong.length > MOST ? ` and ${wrong.length - MOST} more` : ''
  throw new Error(
    `Nothing was saved: this would also have changed ${wrong.slice(0, MOST).join(', ')}${more}, and nobody asked for that. Change it in KiCad.`,
  )
}

function isSpokenOf(item: BoardItem, { parts, copper, edge = false }: Spoken): boolean {
  if ('pads' in item) return parts?.has(item.ref) ?? false
  return 'outlines' in item ? edge : (copper?.(item) ?? false)
}

const isEdge = (list: KicadNode) =>
  typeof list !== 'string' && String(list[0]).startsWith('gr_') && val(child(list, 'layer')?.[1]) === OUTLINE_LAYER

/** Names of nets, which may change, and the copper of zones, which is filled anew. */
const PASSING = /^(?:net|net_name|add_net|fill|filled_polygon|fill_segments|filled_areas_thickness)$/

/** A list without what may change about it. */
function lasting(list: KicadNode): string {
  if (typeof list === 'string') return list
  // A net is declared by its number.
  if (list[0] === 'net') return `(net ${String(list[1])})`
  const inner = list.flatMap((entry) => (PASSING.test(String(entry[0])) ? [] : [lasting(entry)]))
  // The outline of a zone may stand before its settings or behind them.
  return `(${(list[0] === 'zone' ? inner.toSorted() : inner).join(' ')})`
}

const netsOf = (item: BoardItem) => ('pads' in item ? item.pads.map(({ net }) => net) : [item.net])

function nameOf(list: KicadNode, item: BoardItem | undefined): string {
  if (!item) return String(list[0]).startsWith('gr_') ? 'a drawing' : `"${String(list[0])}"`
  if ('pads' in item) return item.ref || 'a part without a reference'
  return `${'outlines' in item ? 'an area' : 'tracks'} of ${item.net || 'no net'}`
}

/** The net of something before and now. */
interface NetPair {
  name: string
  net: string
  now: string
}

/** What has left the others of its net, or come to those of another one. */
function onOtherNets(pairs: NetPair[]): string[] {
  const counts = new Map<string, NetPair & { count: number }>()
  for (const pair of pairs) {
    const key = JSON.stringify([pair.net, pair.now])
    const known = counts.get(key)
    if (known) known.count++
    else counts.set(key, { ...pair, count: 1 })
  }
  // Most of a net tell what it is called now.
  const [names, taken] = [new Map([['', '']]), new Map([['', '']])]
  for (const { net, now } of [...counts.values()].toSorted((a, b) => b.count - a.count)) {
    if (names.has(net) || taken.has(now)) continue
    names.set(net, now)
    taken.set(now, net)
  }
  return pairs.flatMap(({ name, net, now }) => (names.get(net) === now ? [] : [name]))
}
