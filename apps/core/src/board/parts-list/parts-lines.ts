import { compareReferences } from '@orvenix/common/collate'
import type { BomLine } from '@orvenix/model/bill-of-materials'
import type { ProjectPartLine } from '@orvenix/model/offboard-parts'
import { inLibrary } from '../read.ts'
import type { NeededPart } from './needed-parts.ts'
import { orderable } from './order-fields.ts'

/** The parts of one board, of which a build takes several copies. */
export interface BoardParts {
  /** What its references begin with; absent for the only board of its project. */
  name?: string
  copies: number
  parts: NeededPart[]
}

/** One line for all parts that can be bought as the same, in the order of their references. */
export function linesOfBoards(boards: BoardParts[]): BomLine[] {
  const lines = new Map<string, BomLine>()
  for (const { name, copies, parts } of boards) {
    for (const { ref, value, footprint, ...orders } of parts.toSorted((a, b) => compareReferences(a.ref, b.ref))) {
      const key = JSON.stringify([value, footprint, orders.manufacturer, orders.mpn, orders.sku])
      const line = lines.get(key) ?? {
        source: 'board',
        kind: 'pcb',
        refs: [],
        name: (value === '~' ? '' : value) || orders.mpn || inLibrary(footprint).name || ref, // older files write "~" for nothing
        value,
        ...(footprint && { footprint }),
        qty: 0,
        ...orders,
      }
      line.refs.push(name === undefined ? ref : `${name}:${ref}`)
      line.qty += copies
      lines.set(key, line)
    }
  }
  return [...lines.values()].toSorted((a, b) => compareReferences(a.refs[0] ?? '', b.refs[0] ?? ''))
}

/** Hardware counts once for a build, however many boards that has. */
export const lineOfHardware = (part: ProjectPartLine): BomLine => {
  const { id, ref, name, kind, qty, mpn, manufacturer, fields = {} } = part
  return {
    lineId: id,
    source: 'offboard',
    kind,
    refs: [ref],
    name,
    qty,
    ...orderable(new Map(Object.entries(fields)), (text) => text.trim()),
    ...(mpn && { mpn }),
    ...(manufacturer && { manufacturer }),
  }
}
