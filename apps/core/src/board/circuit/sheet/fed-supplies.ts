import { type SchematicNet, schematicNets } from '../../schematic/schematic-nets.ts'
import type { Schematic, SchematicSheet } from '../../schematic/schematic.ts'
import type { NetPin } from '../../schematic/sheet-joints.ts'
import { mayFeed } from '../circuit.ts'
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
 * now. Those that are fed in a way that pins don't tell get a flag, if possible at one of the `moved` pins, and so do those of the
 * pins that the caller knows to be `fed`. Gives the sheets that change by that, the supplies that stay without one, and those that
 * are `dry`: nothing there could feed them.
 */
export function settleSupplies(
  before: Schematic,
  after: Schematic,
  moved: ReadonlySet<string>,
  flag: CircuitSymbol,
  fed: ReadonlySet<string> = new Set(),
): { drafts: Map<SchematicSheet, SheetDraft>; unfed: string[]; dry: string[] } {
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
  const [sourcesBefore, sourcesNow] = [old!, now!].map(sourcesIn)
  const unfed: string[] = []
  const dry: string[] = []
  for (const net of now!.values()) {
    const { name, pins, supplies } = net
    const flags = supplies.filter(feeds)
    const takeFlags = () => flags.forEach(({ sheet, symbol }) => draftOf(sheet)?.takeFlag(symbol))
    const was = old!.get(name)
    if (pins.some(feeds) && !was?.pins.some(feeds)) takeFlags()
    const open = hungry(net)
    const oneOf = (some: ReadonlySet<string>) => pins.find(({ symbol, pin }) => some.has(`${symbol.ref} ${pin.number}`))
    const asked = oneOf(fed)
    const sources = sourcesNow!(net)
    // Whoever has put a flag where nothing leads knows why. It comes again where a block is drawn anew.
    const isTrusted = was?.supplies.some(feeds) && sourcesBefore!(was).length === 0
    if (!asked && !isTrusted && sources.length === 0) {
      const isNews = flags.length > 0 ? was && sourcesBefore!(was).length > 0 : open.some((pin) => !known.has(pin))
      if (!isNews) continue
      takeFlags()
      dry.push(plain(name))
      continue
    }
    const isNew = sources.some(({ symbol, pin }) => moved.has(`${symbol.ref} ${pin.number}`))
    if (open.length === 0 || (!asked && !isNew && open.some((pin) => known.has(pin)))) continue
    const entry = asked ?? oneOf(moved) ?? pins[0]!
    const draft = draftOf(entry.sheet)
    if (draft) draft.feed(entry.symbol.ref, entry.pin.number, flag)
    else unfed.push(name)
  }
  return { drafts, unfed, dry }
}

/** Tells which pins of a net may feed it. */
function sourcesIn(all: ReadonlyMap<string, SchematicNet>): (net: SchematicNet) => NetPin[] {
  const nets = new Map<string, Set<string>>()
  for (const { name, pins } of all.values())
    for (const { symbol } of pins) nets.set(symbol.ref, (nets.get(symbol.ref) ?? new Set()).add(plain(name)))
  return ({ name, pins }) =>
    pins.filter(({ symbol: { ref, value }, pin }) =>
      mayFeed(plain(name), { ref, value, name: pin.name, type: pin.type, nets: nets.get(ref) ?? [] }),
    )
}

/** Without the sheets before it. */
const plain = (net: string) => net.replace(/^.*\//, '')

export const unfedNotes = ({ unfed, dry }: { unfed: string[]; dry: string[] }): string[] => [
  ...(unfed.length > 0 ? [`As KiCad sees it, nothing feeds ${unfed.join(', ')} now: put a PWR_FLAG there.`] : []),
  ...(dry.length > 0
    ? [
        `Nothing feeds ${dry.join(', ')}, as far as pins tell. Join a source, or where a chip makes it for itself, name that pin in "feed" of schematic_edit.`,
      ]
    : []),
]
