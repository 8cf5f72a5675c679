import { child, round, val, type KicadList } from '@orvenix/common/kicad/tree'
import type { Point } from '@orvenix/common/polygons'
import type { Copper } from '../pcb/copper/copper.ts'
import type { FindingItem } from './findings.ts'

/** A piece of copper as a report names it. Long ones are shown where something is wrong with them. */
export function itemOf(copper: Copper, at?: Point): FindingItem {
  const net = `[${copper.net || '<no net>'}]`
  const [x, y] = at ?? copper.outlines[0]?.points[0] ?? [0, 0]
  switch (copper.kind) {
    case 'pad': {
      const { pad, part } = copper
      const side = pad.hole ? '' : ` on ${pad.layers.find((layer) => layer.endsWith('.Cu'))}`
      return item(`Pad ${pad.number} ${net} of ${part.ref}${side}`, pad.x, pad.y, pad.node)
    }
    case 'via':
      return item(`Via ${net}`, copper.via.x, copper.via.y, copper.via.node)
    case 'track':
      return item(`Track ${net} on ${copper.track.layer}`, x, y, copper.track.node)
    case 'zone':
      return item(`Zone ${net} on ${copper.fill.layer}`, x, y, copper.zone.node)
    case 'drawing':
      return item(`Drawing on ${copper.layer}`, x, y)
  }
}

export function item(description: string, x: number, y: number, node?: KicadList): FindingItem {
  // Boards before KiCad 8 have another name for it, and the oldest have none.
  const id = node && (child(node, 'uuid') ?? child(node, 'tstamp'))
  return { description, pos: { x: round(x), y: round(y) }, ...(id && { uuid: val(id[1]) }) }
}
