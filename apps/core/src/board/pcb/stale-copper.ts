import { apart } from '@orvenix/common/polygons'
import type { StaleCopper } from '@orvenix/model/pcb-inspection'
import { boxOf, closePairs } from './close-pairs.ts'
import { boardCopper, type Copper } from './copper.ts'
import type { BoardScene } from './scene.ts'

/** What moving parts has left of the copper around each of them. */
export function staleCopper(before: BoardScene, after: BoardScene, refs: string[]): Record<string, StaleCopper> {
  const [old, now] = [boardCopper(before), boardCopper(after)]
  const counts = refs.map((ref): [string, StaleCopper] => {
    const others = now.filter((copper) => !belongsTo(copper, ref))
    const stillReached = new Set(touched(padsOf(now, ref), others, sameNet))
    const left = touched(padsOf(old, ref), others, sameNet).filter((copper) => !stillReached.has(copper))
    const shorted = touched(padsOf(now, ref), others, (pad, copper) => !sameNet(pad, copper))
    return [ref, { staleCount: left.filter(isRouted).length, shortedCount: shorted.length }]
  })
  return Object.fromEntries(counts)
}

const belongsTo = (copper: Copper, ref: string) => 'part' in copper && copper.part?.ref === ref
const padsOf = (copper: Copper[], ref: string) => copper.filter((item) => item.kind === 'pad' && belongsTo(item, ref))
const isRouted = ({ kind }: Copper) => kind === 'track' || kind === 'via'
const sameNet = (a: Copper, b: Copper) => a.net !== '' && a.net === b.net

/** The copper that touches any of the pads, each piece once. */
function touched(pads: Copper[], others: Copper[], counts: (pad: Copper, copper: Copper) => boolean): Copper[] {
  const own = new Set(pads)
  const boxes = pads.map(boxOf)
  const nearby = others.filter((copper) => {
    const box = boxOf(copper)
    return boxes.some((pad) => !apart(pad, box))
  })
  const found = new Set<Copper>()
  for (const pair of closePairs([...pads, ...nearby], TOUCHING)) {
    if (!pair) continue
    const [pad, copper] = own.has(pair.a) ? [pair.a, pair.b] : [pair.b, pair.a]
    if (own.has(pad) && !own.has(copper) && counts(pad, copper)) found.add(copper)
  }
  return [...found]
}

/** In millimetres: less room than this is none. */
const TOUCHING = 1e-4
