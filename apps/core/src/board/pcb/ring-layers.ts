import { child } from '@orvenix/common/kicad/tree'
import { flag, plainText } from '../read.ts'
import type { BoardPad } from '../pcb/pads.ts'
import type { BoardScene, Via } from '../pcb/scene.ts'

/** Whether a pad or via has copper around its hole on a layer. */
export type HasRing = (item: BoardPad | Via, layer: string) => boolean

/** Designers may leave out the copper of pads and vias on layers where nothing joins it. */
export function ringsOf({ tracks, copper }: BoardScene): HasRing {
  const ends = new Map<string, { x: number; y: number }[]>()
  for (const { layer, net, points } of tracks) {
    const key = `${layer} ${net}`
    const known = ends.get(key) ?? []
    known.push(...points.map(([x, y]) => ({ x, y })))
    ends.set(key, known)
  }
  return (item, layer) => {
    const { node } = item
    const isOuter = layer === copper[0] || layer === copper.at(-1)
    if (flag(node, 'start_end_only')) return isOuter
    if (!flag(node, 'remove_unused_layers')) return true
    if (isOuter && flag(node, 'keep_end_layers')) return true
    if ((child(node, 'zone_layer_connections') ?? []).slice(1).map(plainText).includes(layer)) return true
    const reach = ('size' in item ? item.size : Math.max(item.width, item.height)) / 2
    return (ends.get(`${layer} ${item.net}`) ?? []).some((end) => Math.hypot(end.x - item.x, end.y - item.y) < reach)
  }
}
