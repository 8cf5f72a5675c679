import { child, children, type KicadList } from '@orvenix/common/kicad/tree'
import type { Point } from '@orvenix/common/polygons'
import type { Groups } from '../groups.ts'
import { cornersOf, plainText, pointOf, textOf } from '../read.ts'
import { busWires, type BusAliases, type BusWire } from './bus-names.ts'
import { sheetVariables, symbolVariables } from './sheet-variables.ts'
import { expanded, firstOf } from '../text-variables.ts'
import type { SchematicPin, SchematicSheet, SchematicSymbol } from './schematic.ts'

/** What gives a net its name, the strongest first. */
export const RANKS = ['global label', 'supply', 'local supply', 'label', 'hierarchical label', 'sheet pin'] as const
type Rank = (typeof RANKS)[number]

export interface NetPin {
  symbol: SchematicSymbol
  pin: SchematicPin
  sheet: SchematicSheet
  /** Marked as one that shall stay open. */
  noConnect: boolean
}

export interface NetLabel {
  name: string
  /** Where a net has several names, the one of the lowest rank is its own. */
  rank: number
  /** How many sheets lie above. */
  depth: number
}

/** What has been found on the sheets so far. Places and names that are one net stand in one group. */
export interface Joints {
  groups: Groups<string>
  labels: { place: string; label: NetLabel; sheet: SchematicSheet }[]
  /** `touched` is where a pin lies, also when it joins nothing there. */
  pins: { place: string; touched: string; pin: Omit<NetPin, 'noConnect'> }[]
  /** Where marks say that a net shall stay open. */
  open: string[]
  /** Labels that hold on their own sheet only, or between it and the one above, but none of buses. */
  written: { place: string; label: WrittenLabel }[]
}

export interface WrittenLabel {
  sheet: SchematicSheet
  text: string
  at: Point
  /** Whether nothing at all touches it. */
  isAlone: boolean
}

/** A label or a sheet's pin. */
interface Named {
  text: string
  rank: Rank
  place: string
  /** If it names a bus. */
  wires: BusWire[]
}

/** A text as it stands in the names of nets, where a slash parts the sheets. */
export const netText = (text: string): string => text.replaceAll('/', '{slash}')

/** What lies at the same place of a sheet has the same key. */
export const placeKey = ([x, y]: Point): string => `${Math.round(x * 1e4)},${Math.round(y * 1e4)}`

/**
 * Since KiCad 8 the value of every power symbol names its net, before that a hidden pin did. The first sheet decides for all:
 * others may still lie there as an older version has saved them.
 */
const VALUES_NAME_NETS = 20230221

/** Joins what hangs together on one sheet, and its nets with those of the sheets above and below. */
export function joinSheet(
  sheet: SchematicSheet,
  aliases: BusAliases,
  rootVersion: number,
  { groups, labels, pins, open, written }: Joints,
): void {
  const { identity, root } = sheet
  const variables = sheetVariables(sheet)
  const at = (place: Point) => `${identity}@${placeKey(place)}`
  /** What has the same name on this sheet. */
  const here = (text: string) => `sheet:${identity}:${text}`
  /** Where a sheet meets the one above: a pin there, a hierarchical label here. */
  const way = (text: string, inside = identity) => `way:${inside}:${text}`

  const segments = segmentsOf(root)
  for (const [from, to] of segments) groups.join(at(from), at(to))
  // What may sit in the middle of a wire.
  const attach = (place: Point) => {
    const wires = segments.filter((wire) => onSegment(place, wire))
    for (const [start] of wires) groups.join(at(place), at(start))
    return wires.length > 0
  }
  for (const junction of children(root, 'junction')) attach(pointOf(junction, 'at'))

  /** Gives a place a name. What has one name on a sheet is one net, also when only some of it holds everywhere. */
  const join = (place: string, text: string, rank: Rank) => {
    const global = rank === 'global label' || rank === 'supply'
    if (rank !== 'sheet pin') groups.join(place, here(text))
    if (rank === 'hierarchical label') groups.join(place, way(text))
    if (global) groups.join(place, `global:${text}`)
    const name = (global ? '' : sheet.hierarchyPath) + netText(text)
    labels.push({ place, sheet, label: { name, rank: RANKS.indexOf(rank), depth: identity.split('/').length } })
  }
  const named = (item: KicadList, rank: Rank): Named => {
    const text = expanded(plainText(item[1]), variables)
    return { text, rank, place: at(pointOf(item, 'at')), wires: busWires(text, aliases) }
  }
  const texts = (['global label', 'label', 'hierarchical label'] as const).flatMap((rank) =>
    children(root, rank.replace(' ', '_')).map((label) => {
      const place = pointOf(label, 'at')
      return { ...named(label, rank), point: place, isOnWire: attach(place) }
    }),
  )
  const sheetPins = children(root, 'sheet').flatMap((below) =>
    children(below, 'pin').map((pin) => ({
      ...named(pin, 'sheet pin'),
      inside: `${identity}/${textOf(below, 'uuid')}`,
    })),
  )

  // The wires of a bus are the same in their order, whatever else it is called; its longest label has all of them.
  const buses = new Map<string, BusWire[]>()
  const inBuses = new Set<string>()
  for (const { place, rank, wires } of [...longestFirst(texts), ...longestFirst(sheetPins)]) {
    const bus = groups.find(place)
    const known = buses.get(bus)
    if (known && rank === 'sheet pin') continue
    if (!known) buses.set(bus, wires)
    for (const { key, name } of wires) {
      inBuses.add(name)
      join(here(name), name, rank)
      const same = known?.find((wire) => wire.key === key)
      if (same) groups.join(here(name), here(same.name))
    }
  }
  for (const { place, wires, inside } of sheetPins) {
    const outside = wires.length > 0 ? buses.get(groups.find(place)) : undefined
    for (const { key, name } of wires) {
      const same = outside?.find((wire) => wire.key === key)
      if (same) groups.join(here(same.name), way(name, inside))
    }
  }

  for (const { text, rank, place, wires } of texts) {
    if (wires.length > 0) continue
    // The wire of a bus has its name from there, which may hold on more sheets than its own label does.
    if (rank === 'label' && inBuses.has(text)) groups.join(place, here(text))
    else join(place, text, rank)
  }
  for (const { text, rank, place, wires, inside } of sheetPins) {
    if (wires.length > 0) continue
    groups.join(place, way(text, inside))
    join(place, text, rank)
  }

  const valueNamesNet = rootVersion >= VALUES_NAME_NETS
  for (const symbol of sheet.symbols) {
    const value = expanded(symbol.value, firstOf(symbolVariables(symbol), variables))
    const supply = child(symbol.library, 'power')?.[1] === 'local' ? 'local supply' : 'supply'
    for (const pin of symbol.pins) {
      const place = at([pin.x, pin.y])
      if (pin.type === 'power_in' && (symbol.power || pin.hidden)) {
        join(place, symbol.power && (valueNamesNet || !pin.hidden) ? value : pin.name, supply)
      }
    }
  }
  const pinPlaces = sheet.symbols.flatMap((symbol) => symbol.pins.map(({ x, y }) => at([x, y])))
  const taken = new Set([...pinPlaces, ...sheetPins.map(({ place }) => place)])
  for (const { text, rank, place, wires, point, isOnWire } of texts) {
    if (wires.length > 0 || rank === 'global label') continue
    written.push({ place, label: { sheet, text, at: point, isAlone: !isOnWire && !taken.has(place) } })
  }
  open.push(...children(root, 'no_connect').map((mark) => at(pointOf(mark, 'at'))))
  for (const symbol of sheet.symbols) {
    for (const pin of symbol.pins) {
      const place = at([pin.x, pin.y])
      // A pin that is to stay open joins nothing, whatever touches it.
      const own = pin.type === 'no_connect' ? `${place}#${symbol.uuid}${pin.number}` : place
      pins.push({ place: own, touched: place, pin: { symbol, pin, sheet } })
    }
  }
}

const longestFirst = (items: Named[]) =>
  items.filter(({ wires }) => wires.length > 0).toSorted((a, b) => b.wires.length - a.wires.length)

/** The straight pieces of all wires and buses. */
export const segmentsOf = (root: KicadList): [Point, Point][] =>
  [...children(root, 'wire'), ...children(root, 'bus')].map(segment)

function segment(wire: KicadList): [Point, Point] {
  const [start = [0, 0], end = start] = cornersOf(wire)
  return [
    [start[0], start[1]],
    [end[0], end[1]],
  ]
}

export function onSegment([x, y]: Point, [[fromX, fromY], [toX, toY]]: [Point, Point]) {
  const inBox =
    x >= Math.min(fromX, toX) - 1e-4 &&
    x <= Math.max(fromX, toX) + 1e-4 &&
    y >= Math.min(fromY, toY) - 1e-4 &&
    y <= Math.max(fromY, toY) + 1e-4
  return inBox && Math.abs((toX - fromX) * (y - fromY) - (toY - fromY) * (x - fromX)) < 1e-3
}
