import { type SchematicNet, schematicNets } from '../../schematic/schematic-nets.ts'
import type { Schematic, SchematicSheet } from '../../schematic/schematic.ts'
import type { NetPin } from '../../schematic/sheet-joints.ts'
import { isDrawnOnce } from '../chosen-sheet.ts'
import type { CircuitSymbol } from '../parts/symbol-library.ts'
import { SheetDraft } from './sheet-draft.ts'

const feeds = ({ pin }: NetPin) => pin.type === 'power_out'
const wants = ({ pin }: NetPin) => pin.type === 'power_in'
/** Those that nothing feeds. */
const hungry = ({ pins, supplies }: SchematicNet) => {
  const all = [...pins, ...supplies]
  return all.some(feeds) ? [] : all.filter(wants).map(({ symbol, pin }) => `${symbol.uuid} ${pin.number}`)
}

/**
 * What KiCad finds fault with after a change: supplies that no part uses any more go, and so do flags on nets that a part feeds
 * now. Those that nothing feeds any more get a flag, if possible at one of the `moved` pins, and so do those of the pins that the
 * caller knows to be `fed`. Gives the sheets that change by that, and the supplies that stay without one.
 */
export function settleSupplies(
  before: Schematic,
  after: Schematic,
  moved: ReadonlySet<string>,
  flag: CircuitSymbol,
  fed: ReadonlySet<string> = new Set(),
): { drafts: Map<SchematicSheet, SheetDraft>; unfed: string[] } {
  const drafts = new Map<SchematicSheet, SheetDraft>()
  const draftOf = (sheet: SchematicSheet) => {
    if (!isDrawnOnce(after, sheet)) return undefined
    const draft = drafts.get(sheet) ?? new SheetDraft(sheet)
    drafts.set(sheet, draft)
    return draft
  }
  const [old, now] = [before, after].map((one) => new Map(schematicNets(one).map((net) => [net.name, net])))
  const unused = [...old!.values()].flatMap(({ name, supplies }) => (now!.has(name) ? [] : supplies))
  const left = new Set(unused.map(({ symbol }) => symbol.uuid))
  for (const sheet of after.sheets)
    for (const symbol of sheet.symbols) if (symbol.power && left.has(symbol.uuid)) draftOf(sheet)?.forget(symbol)

  const known = new Set([...old!.values()].flatMap(hungry))
  const unfed: string[] = []
  for (const net of now!.values()) {
    const { name, pins, supplies } = net
    if (pins.some(feeds) && !old!.get(name)?.pins.some(feeds))
      for (const { sheet, symbol } of supplies.filter(feeds)) draftOf(sheet)?.takeFlag(symbol)
    const open = hungry(net)
    const oneOf = (some: ReadonlySet<string>) => pins.find(({ symbol, pin }) => some.has(`${symbol.ref} ${pin.number}`))
    const asked = oneOf(fed)
    if (open.length === 0 || (!asked && open.some((pin) => known.has(pin)))) continue
    const entry = asked ?? oneOf(moved) ?? pins[0]!
    const draft = draftOf(entry.sheet)
    if (draft) draft.feed(entry.symbol.ref, entry.pin.number, flag)
    else unfed.push(name)
  }
  return { drafts, unfed }
}

export const unfedNote = (supplies: string[]): string[] =>
  supplies.length > 0 ? [`As KiCad sees it, nothing feeds ${supplies.join(', ')} now: put a PWR_FLAG there.`] : []
