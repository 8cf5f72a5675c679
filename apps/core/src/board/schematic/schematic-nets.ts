import { children, num, type KicadList } from '@orvenix/common/kicad/tree'
import type { Point } from '@orvenix/common/polygons'
import { Groups } from '../groups.ts'
import { cornersOf, plainText, pointOf, textOf } from '../read.ts'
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

/** All nets of a schematic that reach a part's pin. */
export function schematicNets(schematic: Schematic): SchematicNet[] {
  const groups = new Groups<string>()
  const names = new Map<string, { name: string; rank: number }[]>()
  const pins: { place: string; pin: NetPin }[] = []
  const name = (place: string, text: string, rank: number) => {
    const known = names.get(place)
    if (known) known.push({ name: text, rank })
    else names.set(place, [{ name: text, rank }])
  }
  for (const sheet of schematic.sheets) joinSheet(sheet, groups, name, pins)

  const labels = new Map<string, { name: string; rank: number }>()
  for (const [place, given] of names) {
    const net = groups.find(place)
    for (const label of given) {
      const best = labels.get(net)
      if (!best || before(label, best)) labels.set(net, label)
    }
  }
  const nets = new Map<string, NetPin[]>()
  for (const { place, pin } of pins) {
    const net = groups.find(place)
    nets.set(net, [...(nets.get(net) ?? []), pin])
  }
  return [...nets].flatMap(([net, members]) => {
    const parts = members.filter(({ symbol }) => !symbol.power)
    if (parts.length === 0) return []
    const label = labels.get(net)
    return [{ name: label?.name ?? generatedName(parts), named: label !== undefined, pins: parts }]
  })
}

/** Global names come first, then those nearest to the root, then the order of the alphabet. */
const before = (a: { name: string; rank: number }, b: { name: string; rank: number }) =>
  a.rank === b.rank ? a.name < b.name : a.rank < b.rank

function generatedName(pins: NetPin[]) {
  const [first] = pins.map(({ symbol, pin }) => `${symbol.ref}-Pad${pin.number}`).toSorted()
  const open = pins.length === 1 && pins.some(({ pin, noConnect }) => noConnect || pin.type === 'no_connect')
  return `${open ? 'unconnected' : 'Net'}-(${first})`
}

/** A label's text as it stands in the names of nets, where a slash parts the sheets. */
const netText = (label: KicadList) => plainText(label[1]).replaceAll('/', '{slash}')

function joinSheet(
  sheet: SchematicSheet,
  groups: Groups<string>,
  name: (place: string, text: string, rank: number) => void,
  pins: { place: string; pin: NetPin }[],
) {
  const { identity, root } = sheet
  const at = ([x, y]: Point) => `${identity}@${Math.round(x * 1e4)},${Math.round(y * 1e4)}`
  const depth = identity.split('/').length
  const path = (text: string) => sheet.hierarchyPath + text
  const wires = [...children(root, 'wire'), ...children(root, 'bus')].map(segment)
  for (const [from, to] of wires) groups.join(at(from), at(to))
  // What may sit in the middle of a wire.
  const attach = (place: Point) => {
    for (const wire of wires) if (onSegment(place, wire)) groups.join(at(place), at(wire[0]))
  }
  for (const junction of children(root, 'junction')) attach(pointOf(junction, 'at'))

  const buses: { place: string; members: string[] }[] = []
  const local = (text: string, place: Point) => {
    attach(place)
    groups.join(at(place), onSheet(identity, text))
    const members = busMembers(text)
    if (members.length > 0) buses.push({ place: at(place), members })
    for (const member of members) name(onSheet(identity, member), path(member), depth)
    if (members.length === 0) name(at(place), path(text), depth)
  }
  for (const head of ['label', 'hierarchical_label']) {
    for (const label of children(root, head)) local(netText(label), pointOf(label, 'at'))
  }
  for (const label of children(root, 'global_label')) {
    const text = netText(label)
    attach(pointOf(label, 'at'))
    groups.join(at(pointOf(label, 'at')), everywhere(text))
    for (const member of busMembers(text)) groups.join(onSheet(identity, member), everywhere(member))
    name(everywhere(text), text, 0)
  }

  const busNames = new Map(buses.map(({ place, members }) => [groups.find(place), members]))
  const sheetPins = children(root, 'sheet').flatMap((below) =>
    children(below, 'pin').map((pin) => {
      const place = at(pointOf(pin, 'at'))
      const inside = `${identity}/${textOf(below, 'uuid')}`
      return { text: netText(pin), place, inside, outside: busNames.get(groups.find(place)) }
    }),
  )
  for (const { text, place, inside, outside } of sheetPins) {
    groups.join(place, onSheet(inside, text))
    // The wires of a bus go through a sheet's pin in their order, whatever they are called outside.
    busMembers(text).forEach((member, index) => {
      groups.join(onSheet(identity, (outside ?? [])[index] ?? member), onSheet(inside, member))
    })
  }

  // Since KiCad 7 a power symbol's value names the net, before that its pin did.
  const valueNamesNet = num(root, 'version') > 20211123
  const open = new Set(children(root, 'no_connect').map((mark) => at(pointOf(mark, 'at'))))
  for (const symbol of sheet.symbols) {
    for (const pin of symbol.pins) {
      const place = at([pin.x, pin.y])
      const supplies = symbol.power || (pin.hidden && pin.type === 'power_in')
      if (supplies && pin.type === 'power_in') {
        const text = symbol.power && valueNamesNet ? symbol.value : pin.name
        groups.join(place, everywhere(text))
        name(everywhere(text), text, 0)
      }
      pins.push({ place, pin: { symbol, pin, sheet, noConnect: open.has(place) } })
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

/** More than any real bus has; a typing error must not fill the memory. */
const WIDEST_BUS = 1024

/** The wires of a bus: "D[0..7]" has D0 to D7, "{SCL SDA}" the two it lists. */
export function busMembers(name: string): string[] {
  const range = /^(.*)\[(\d+)\.\.(\d+)\]$/.exec(name)
  if (range) {
    const [from, to] = [Number(range[2]), Number(range[3])]
    const [least, most] = [Math.min(from, to), Math.max(from, to)]
    if (most - least >= WIDEST_BUS) return []
    return Array.from({ length: most - least + 1 }, (_, index) => `${range[1]}${least + index}`)
  }
  const group = /^([^{}~^_]*)\{([^{}]+)\}$/.exec(name)
  if (!group) return []
  const prefix = group[1] ? `${group[1]}.` : ''
  return (group[2] ?? '')
    .split(/\s+/)
    .filter(Boolean)
    .flatMap((member) => {
      const members = busMembers(member)
      return (members.length > 0 ? members : [member]).map((wire) => prefix + wire)
    })
}
