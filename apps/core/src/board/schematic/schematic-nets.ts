import { remembered } from '@orvenix/common/remembered'
import { num } from '@orvenix/common/kicad/tree'
import type { Point } from '@orvenix/common/polygons'
import { Groups } from '../groups.ts'
import type { Schematic, SchematicSheet } from './schematic.ts'
import { unitLetters } from './sheet-variables.ts'
import {
  RANKS,
  joinSheet,
  placeKey,
  netText,
  type Joints,
  type NetLabel,
  type NetPin,
  type WrittenLabel,
} from './sheet-joints.ts'

export interface SchematicNet {
  /** As KiCad names it: by a label, with the sheets above it, or else by one of its pins. */
  name: string
  /** Whether somebody gave it its name. */
  named: boolean
  pins: NetPin[]
  /** Pins of power symbols and flags. */
  supplies: NetPin[]
}

const jointsOf = remembered((schematic: Schematic) => {
  const joints: Joints = { groups: new Groups(), labels: [], pins: [], open: [], written: [] }
  const top = schematic.sheets.find(({ hierarchyPath }) => hierarchyPath === '/')
  const version = top ? num(top.root, 'version') : 0
  for (const sheet of schematic.sheets) joinSheet(sheet, schematic.busAliases, version, joints)
  // The mark may stand at the end of a wire, also on the sheet above.
  const { groups } = joints
  const open = new Set(joints.open.map((place) => groups.find(place)))
  const pins = joints.pins.map(({ place, touched, pin }) => {
    return { net: groups.find(place), pin: { ...pin, noConnect: open.has(groups.find(touched)) } }
  })
  return { ...joints, pins }
})

/** Labels that join nothing: their net has at most one pin, which isn't marked as open. */
export function looseLabels(schematic: Schematic): WrittenLabel[] {
  const { groups, pins, written } = jointsOf(schematic)
  const reached = new Map<string, number>()
  for (const { net, pin } of pins) {
    reached.set(net, (reached.get(net) ?? 0) + (pin.noConnect ? 2 : 1))
  }
  return written.flatMap(({ place, label }) => {
    return label.isAlone || (reached.get(groups.find(place)) ?? 0) < 2 ? [label] : []
  })
}

/** The strongest name of each net that has one. */
function bestLabels({ groups, labels }: Pick<Joints, 'groups' | 'labels'>): Map<string, NetLabel> {
  const best = new Map<string, NetLabel>()
  for (const { place, label } of labels) {
    const net = groups.find(place)
    const known = best.get(net)
    if (!known || before(label, known)) best.set(net, label)
  }
  return best
}

/** By which name a label on this sheet joins a net, by the names of nets on the board. */
export function namesOnSheet(schematic: Schematic, sheet: SchematicSheet): Map<string, string> {
  const joints = jointsOf(schematic)
  const best = bestLabels(joints)
  const names = new Map<string, string>()
  for (const { place, label, sheet: own } of joints.labels) {
    const net = best.get(joints.groups.find(place))
    if (own.identity !== sheet.identity || label.rank === RANKS.indexOf('sheet pin') || !net) continue
    const text = label.name.startsWith('/') ? label.name.slice(sheet.hierarchyPath.length) : label.name
    if (!names.has(net.name) || label === net) names.set(net.name, text)
  }
  return names
}

/** All nets that reach a part's pin, by what stands for them among the places. */
const netsByGroup = remembered((schematic: Schematic): Map<string, SchematicNet> => {
  const joints = jointsOf(schematic)
  const labels = bestLabels(joints)
  const [nets, supplies] = [new Map<string, NetPin[]>(), new Map<string, NetPin[]>()]
  for (const { net, pin } of joints.pins) {
    const known = pin.symbol.power ? supplies : nets
    const members = known.get(net)
    if (members) members.push(pin)
    else known.set(net, [pin])
  }
  return new Map(
    [...nets].map(([net, pins]) => {
      const label = labels.get(net)
      const name = label?.name ?? generatedName(pins)
      return [net, { name, named: label !== undefined, pins, supplies: supplies.get(net) ?? [] }]
    }),
  )
})

/** The netlist: all nets of a schematic that reach a part's pin. */
export const schematicNets = (schematic: Schematic): SchematicNet[] => [...netsByGroup(schematic).values()]

/** The name of the net that lies at a place of a sheet; undefined where no part is joined. */
export const netAt = (schematic: Schematic, { identity }: SchematicSheet, place: Point): string | undefined =>
  netsByGroup(schematic).get(jointsOf(schematic).groups.find(`${identity}@${placeKey(place)}`))?.name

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
