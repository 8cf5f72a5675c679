import { child } from '@orvenix/common/kicad/tree'
import { flag, plainText } from '../read.ts'
import type { BoardPad } from './pads.ts'
import type { BoardScene, Via } from './scene.ts'

/** Whether a pad or via has copper around its hole on a layer. */
export type HasRing = (item: BoardPad | Via, layer: string) => boolean

/** The layers on which a pad or via begins and ends: not always the board's outer ones. */
export const endLayers = (item: BoardPad | Via, copper: string[]): string[] =>
  'size' in item ? item.layers : [copper[0], copper.at(-1)].filter((layer) => layer !== undefined)

/** In millimetres. */
const CELL = 2

/** Designers may leave out the copper of pads and vias on layers where nothing joins it. */
export function ringsOf({ tracks, copper }: BoardScene): HasRing {
  let ends: Map<string, { x: number; y: number }[]> | undefined
  /** Where tracks of a net end on a layer, by the squares in which they do. */
  const trackEnds = () => {
    if (ends) return ends
    ends = new Map()
    for (const { layer, net, points } of tracks) {
      for (const [x, y] of points) {
        const key = `${Math.floor(x / CELL)},${Math.floor(y / CELL)} ${layer} ${net}`
        const known = ends.get(key)
        if (known) known.push({ x, y })
        else ends.set(key, [{ x, y }])
      }
    }
    return ends
  }
  return (item, layer) => {
    const { node, x, y } = item
    const isEnd = endLayers(item, copper).includes(layer)
    if (flag(node, 'start_end_only')) return isEnd
    if (!flag(node, 'remove_unused_layers')) return true
    if (isEnd && flag(node, 'keep_end_layers')) return true
    if ((child(node, 'zone_layer_connections') ?? []).slice(1).map(plainText).includes(layer)) return true
    const reach = ('size' in item ? item.size : Math.max(item.width, item.height)) / 2
    for (let right = Math.floor((x - reach) / CELL); right <= Math.floor((x + reach) / CELL); right++) {
      for (let down = Math.floor((y - reach) / CELL); down <= Math.floor((y + reach) / CELL); down++) {
        const near = trackEnds().get(`${right},${down} ${layer} ${item.net}`) ?? []
        if (near.some((end) => Math.hypot(end.x - x, end.y - y) < reach)) return true
      }
    }
    return false
  }
}
