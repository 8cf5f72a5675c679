import { schematicNets } from '../../schematic/schematic-nets.ts'
import type { Schematic, SchematicSheet } from '../../schematic/schematic.ts'
import type { SheetDraft } from './sheet-draft.ts'

/**
 * After parts have left their nets: supplies that nobody uses any more go, and those that have lost what fed them get a flag where
 * a pin has `moved` to them, or KiCad finds fault with them. Gives the names of those that stay without one.
 */
export function settleSupplies(
  { before, after }: Record<'before' | 'after', Schematic>,
  moved: ReadonlyMap<string, unknown>,
  draftOf: (sheet: SchematicSheet) => SheetDraft | undefined,
): string[] {
  const now = new Map(schematicNets(after).map((net) => [net.name, net]))
  return schematicNets(before).flatMap((old) => {
    const net = now.get(old.name)
    if (!net) {
      for (const { sheet, pin } of old.supplies) draftOf(sheet)?.forget([pin.x, pin.y])
      return []
    }
    const types = (one: typeof old) => [...one.pins, ...one.supplies].map(({ pin }) => pin.type)
    if (!types(old).includes('power_out') || types(net).includes('power_out') || !types(net).includes('power_in'))
      return []
    const entry = net.pins.find(({ symbol, pin }) => moved.has(`${symbol.ref} ${pin.number}`)) ?? net.pins[0]!
    return draftOf(entry.sheet)?.feed(entry.symbol.ref, entry.pin.number) ? [] : [net.name]
  })
}
