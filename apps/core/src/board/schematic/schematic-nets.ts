import { child, children, num, type KicadList } from '@orvenix/common/kicad/tree'
import type { Point } from '@orvenix/common/polygons'
import { Groups } from '../groups.ts'
import { cornersOf, plainText, pointOf, textOf } from '../read.ts'
import { busWires, type BusAliases, type BusWire } from './bus-names.ts'
import type { Schematic, SchematicPin, SchematicSheet, SchematicSymbol } from './schematic.ts'

export interface SchematicNet {
  /** As KiCad names it: by a label, with the sheets above it, or else by one of its pins. */
  name: string
  /** Whether somebody gave it its name. */
  named: boolean
  pins: NetPin[]
}

export interface NetPin {
  symbol: SchematicSymbol
  pin: SchematicPin
  sheet: SchematicSheet
  /** Marked as one that shall stay open. */
  noConnect: boolean
}

/** Names that hold in the whole schematic. */
const everywhere = (name: string) => `global:${name}`
/** Names that hold on one sheet: of its labels and of its pins seen from inside. */
const onSheet = (identity: string, name: string) => `sheet:${identity}:${name}`

interface NetLabel {
  name: string
  /** Where a net has several names, the one of the lowest rank is its own. */
  rank: number
  /** How many sheets lie above. */
  depth: number
}

const GLOBAL = 0
const SUPPLY = 1
const LOCAL_SUPPLY = 2
const LOCAL = 3
/** Joins a sheet with the one above. */
const HIERARCHICAL = 4

/** All nets of a schematic that reach a part's pin. */
export function schematicNets(schematic: Schematic): SchematicNet[] {
  const groups = new Groups<string>()
  const labels = new Map<string, NetLabel>()
  const pins: { place: string; pin: NetPin }[] = []
  const given: { place: string; label: NetLabel }[] = []
  for (const sheet of schematic.sheets) joinSheet(sheet, schematic.busAliases, groups, given, pins)

  for (const { place, label } of given) {
    const net = groups.find(place)
    const best = labels.get(net)
    if (!best || before(label, best)) labels.set(net, label)
  }
  const nets = new Map<string, NetPin[]>()
  for (const { place, pin } of pins) {
    if (pin.symbol.power) continue
    const net = groups.find(place)
    const members = nets.get(net)
    if (members) members.push(pin)
    else nets.set(net, [pin])
  }
  return [...nets].map(([net, members]) => {
    const label = labels.get(net)
    return { name: label?.name ?? generatedName(members), named: label !== undefined, pins: members }
  })
}

const before = (a: NetLabel, b: NetLabel) =>
  a.rank !== b.rank ? a.rank < b.rank : a.depth !== b.depth ? a.depth < b.depth : a.name < b.name

/** After one of the pins, by what the part calls it. Names that need its number come last. */
function generatedName(pins: NetPin[]): string {
  const open = pins.length === 1 || pins.some(({ noConnect }) => noConnect)
  const names = pins.map(({ symbol, pin }) => {
    const unconnected = open || pin.type === 'no_connect'
    const start = `${unconnected ? 'unconnected' : 'Net'}-(${symbol.ref}`
    const number = `-Pad${netText(pin.number)}`
    if (!pin.name || pin.name === '~' || pin.name === pin.number) return { name: `${start}${number})`, numbered: true }
    const numbered =
      unconnected ||
      symbol.pins.some(
        ({ name, number: other, type }) => name === pin.name && other !== pin.number && type !== 'no_connect',
      )
    const unit = symbol.units > 1 ? unitLetters(symbol.unit) : ''
    return { name: `${start}${unit}-${netText(pin.name)}${numbered ? number : ''})`, numbered }
  })
  const [first] = names.toSorted((a, b) => Number(a.numbered) - Number(b.numbered) || (a.name < b.name ? -1 : 1))
  return first?.name ?? ''
}

/** A to Z, then AA. */
const unitLetters = (unit: number): string =>
  unit > 26
    ? unitLetters(Math.floor((unit - 1) / 26)) + unitLetters(((unit - 1) % 26) + 1)
    : String.fromCharCode(64 + unit)

/** A text as it stands in the names of nets, where a slash parts the sheets. */
const netText = (text: string) => text.replaceAll('/', '{slash}')

const labelText = (label: KicadList) => plainText(label[1]).replaceAll('{slash}', '/')

/** Joins what hangs together on one sheet, and its nets with those of the sheets below. */
function joinSheet(
  sheet: SchematicSheet,
  aliases: BusAliases,
  groups: Groups<string>,
  names: { place: string; label: NetLabel }[],
  pins: { place: string; pin: NetPin }[],
) {
  const { identity, root } = sheet
  const depth = identity.split('/').length
  const at = ([x, y]: Point) => `${identity}@${Math.round(x * 1e4)},${Math.round(y * 1e4)}`
  const name = (place: string, text: string, rank: number) => {
    const path = rank <= SUPPLY ? '' : sheet.hierarchyPath
    names.push({ place, label: { name: path + netText(text), rank, depth } })
  }
  const wires = [...children(root, 'wire'), ...children(root, 'bus')].map(segment)
  for (const [from, to] of wires) groups.join(at(from), at(to))
  // What may sit in the middle of a wire.
  const attach = (place: Point) => {
    for (const wire of wires) if (onSegment(place, wire)) groups.join(at(place), at(wire[0]))
  }
  for (const junction of children(root, 'junction')) attach(pointOf(junction, 'at'))

  /** What labels and supplies call the same on one sheet is one net, also when only some of them hold everywhere. */
  const global = (place: string, text: string, rank: number) => {
    groups.join(place, everywhere(text))
    groups.join(place, onSheet(identity, text))
    name(place, text, rank)
  }
  const local = (place: string, text: string, rank: number) => {
    groups.join(place, onSheet(identity, text))
    name(place, text, rank)
  }
  const ranks = { global_label: GLOBAL, label: LOCAL, hierarchical_label: HIERARCHICAL }
  const labels = Object.entries(ranks).flatMap(([head, rank]) =>
    children(root, head).map((label) => {
      const [text, point] = [labelText(label), pointOf(label, 'at')]
      attach(point)
      return { text, rank, place: at(point), wires: busWires(text, aliases) }
    }),
  )
  const inBuses = new Set(labels.flatMap(({ wires: members }) => members.map((wire) => wire.name)))
  for (const { text, rank, place, wires: members } of labels) {
    const join = rank === GLOBAL ? global : local
    for (const wire of members) join(onSheet(identity, wire.name), wire.name, rank)
    if (members.length > 0) continue
    // The wire of a bus has its name from there, which may hold on more sheets than its own label does.
    if (rank === LOCAL && inBuses.has(text)) groups.join(place, onSheet(identity, text))
    else join(place, text, rank)
  }

  // Since KiCad 8 the value of every power symbol names its net, before that a hidden pin did.
  const valueNamesNet = num(root, 'version') >= 20230221
  const open = new Set(children(root, 'no_connect').map((mark) => at(pointOf(mark, 'at'))))
  for (const symbol of sheet.symbols) {
    const isLocal = child(symbol.library, 'power')?.[1] === 'local'
    for (const pin of symbol.pins) {
      const place = at([pin.x, pin.y])
      const supplies = symbol.power || (pin.hidden && pin.type === 'power_in')
      if (supplies && pin.type === 'power_in') {
        const text = symbol.power && (valueNamesNet || !pin.hidden) ? symbol.value : pin.name
        if (isLocal) local(place, text, LOCAL_SUPPLY)
        else global(place, text, SUPPLY)
      }
      // Such pins touch wires only, never each other.
      const alone = pin.type === 'no_connect' && !wires.some((wire) => onSegment([pin.x, pin.y], wire))
      const own = alone ? `${place}#${symbol.uuid}${pin.number}` : place
      pins.push({ place: own, pin: { symbol, pin, sheet, noConnect: open.has(place) } })
    }
  }

  const sheetPins = children(root, 'sheet').flatMap((below) =>
    children(below, 'pin').map((pin) => {
      const text = labelText(pin)
      return {
        text,
        place: at(pointOf(pin, 'at')),
        inside: `${identity}/${textOf(below, 'uuid')}`,
        wires: busWires(text, aliases),
      }
    }),
  )
  // A bus without a label goes by the name that the first sheet has for it.
  const busNames = new Map<string, BusWire[]>()
  for (const bus of [...labels, ...sheetPins]) {
    const net = groups.find(bus.place)
    if (bus.wires.length > 0 && !busNames.has(net)) busNames.set(net, bus.wires)
  }
  const outside = sheetPins.map(({ place }) => busNames.get(groups.find(place)) ?? [])
  for (const [index, { text, place, inside, wires: members }] of sheetPins.entries()) {
    if (members.length === 0) groups.join(place, onSheet(inside, text))
    for (const { key, name: inner } of members) {
      const outer = outside[index]?.find((wire) => wire.key === key)?.name ?? inner
      groups.join(onSheet(identity, outer), onSheet(inside, inner))
    }
  }
}

function segment(wire: KicadList): [Point, Point] {
  const [start = [0, 0], end = start] = cornersOf(wire)
  return [
    [start[0], start[1]],
    [end[0], end[1]],
  ]
}

function onSegment([x, y]: Point, [[fromX, fromY], [toX, toY]]: [Point, Point]) {
  const inBox =
    x >= Math.min(fromX, toX) - 1e-4 &&
    x <= Math.max(fromX, toX) + 1e-4 &&
    y >= Math.min(fromY, toY) - 1e-4 &&
    y <= Math.max(fromY, toY) + 1e-4
  return inBox && Math.abs((toX - fromX) * (y - fromY) - (toY - fromY) * (x - fromX)) < 1e-3
}
