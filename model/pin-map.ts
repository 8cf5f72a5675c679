import { compareNames } from '@orvenix/common/collate'
import * as z from 'zod'
import { GROUND_NET, isRailNet, namedNet, netName, POWER_NET, railVolts } from './net-names.ts'
import type { PartEndpoint, PartLink, PartPinPair } from './part-links.ts'

/** What two joined pins say about each other by the names of their nets. */
export const PinKind = z.enum(['match', 'differs', 'unnamed', 'conflict'])
export type PinKind = z.infer<typeof PinKind>

export const PinCheckRow = z.object({
  a: z.string(),
  b: z.string(),
  aNet: z.string().optional(),
  bNet: z.string().optional(),
  kind: PinKind,
})
export type PinCheckRow = z.infer<typeof PinCheckRow>

export const PinMapCheck = z.object({
  status: z.enum(['none', 'conflict', 'review', 'agree']),
  rows: z.array(PinCheckRow),
  /** Pins of the first part that have a named net and no partner. */
  unmapped: z.array(z.string()),
})
export type PinMapCheck = z.infer<typeof PinMapCheck>

export interface PartPin {
  pin: string
  net?: string
}

interface PartWithPads {
  pads: PartPin[]
}

interface PartWithNets {
  ref: string
  nets: string[]
}

export function pinKind(aNet: string | undefined, bNet: string | undefined): PinKind {
  const [a, b] = [namedNet(aNet), namedNet(bNet)]
  if (a === null || b === null) return 'unnamed'
  const volts = railVolts(a)
  if (a.toLowerCase() === b.toLowerCase() || (volts !== undefined && volts === railVolts(b))) return 'match'
  const power = [a, b].filter((name) => POWER_NET.test(name)).length
  const ground = [a, b].filter((name) => GROUND_NET.test(name)).length
  return power === 2 || (power === 1 && ground === 1) ? 'conflict' : 'differs'
}

export function checkPinMap(aPads: PartPin[], bPads: PartPin[], pins: PartPinPair[]): PinMapCheck {
  const rows = pins.map(({ a, b }) => {
    const aNet = aPads.find((pad) => pad.pin === a)?.net
    const bNet = bPads.find((pad) => pad.pin === b)?.net
    return { a, b, ...(aNet && { aNet }), ...(bNet && { bNet }), kind: pinKind(aNet, bNet) }
  })
  const mapped = new Set(rows.map((row) => row.a))
  const named = aPads.filter((pad) => namedNet(pad.net) !== null && !mapped.has(pad.pin))
  const unmapped = [...new Set(named.map((pad) => pad.pin))]
  return { status: mapStatus(rows, unmapped), rows, unmapped }
}

function mapStatus(rows: PinCheckRow[], unmapped: string[]): PinMapCheck['status'] {
  if (rows.length === 0) return 'none'
  if (rows.some((row) => row.kind === 'conflict')) return 'conflict'
  return unmapped.length > 0 || rows.some((row) => row.kind !== 'match') ? 'review' : 'agree'
}

/** A part's pins, each once, in natural order. */
export function partPins(part: PartWithPads | undefined): PartPin[] {
  const pins = new Map<string, PartPin>()
  for (const { pin, net } of part?.pads ?? []) if (!pins.has(pin)) pins.set(pin, { pin, ...(net && { net }) })
  return [...pins.values()].toSorted((a, b) => compareNames(a.pin, b.pin))
}

/** Target pins by source pin; a missing or empty one means that the pin isn't connected. */
export type PinMap = Record<string, string>

/** Without a prototype: "constructor" is a pin like any other. */
const emptyPinMap = () => Object.create(null) as PinMap

/** The same map with another target for a pin; without one, the pin isn't connected. */
export function withPinTarget(map: PinMap, pin: string, target: string): PinMap {
  const changed = Object.assign(emptyPinMap(), map)
  if (target) changed[pin] = target
  else delete changed[pin]
  return changed
}

/** Partners by equal net names, with the same pin name where there is a choice. */
export function suggestPinMap(source: PartWithPads | undefined, target: PartWithPads | undefined): PinMap {
  const free = new Map<string, string[]>()
  for (const { pin, net } of partPins(target)) {
    const name = namedNet(net)
    if (name !== null) free.set(name, [...(free.get(name) ?? []), pin])
  }
  const map = emptyPinMap()
  const pins = partPins(source)
  for (const choose of [
    (group: string[], pin: string) => group.indexOf(pin),
    (group: string[]) => (group.length > 0 ? 0 : -1),
  ]) {
    for (const { pin, net } of pins) {
      const group = free.get(namedNet(net) ?? '') ?? []
      const index = pin in map ? -1 : choose(group, pin)
      if (index >= 0) map[pin] = group.splice(index, 1)[0] as string
    }
  }
  return map
}

/** A check in one line. */
export function pinCheckLabel({ status, rows, unmapped }: PinMapCheck): string {
  if (status === 'none') return 'No pins stated yet'
  const count = (kind: PinKind) => rows.filter((row) => row.kind === kind).length
  const findings: [number, string][] = [
    [count('conflict'), count('conflict') === 1 ? 'power conflict' : 'power conflicts'],
    [count('differs'), 'with different names'],
    [count('unnamed'), 'without a net name'],
    [unmapped.length, unmapped.length === 1 ? 'named pin not mapped' : 'named pins not mapped'],
  ]
  const found = findings.filter(([number]) => number > 0).map(([number, words]) => `${number} ${words}`)
  return found.length > 0 ? found.join(', ') : `All ${rows.length} pins agree by net name`
}

export function sameEndpoint(a: PartEndpoint | null | undefined, b: PartEndpoint | null | undefined): boolean {
  return !!a && !!b && a.boardPath === b.boardPath && a.ref === b.ref
}

type LinkPins = Pick<PartLink, 'a' | 'b' | 'pins'>

/** The pins of a link as seen from one of its ends: [source pin, target pin]. */
function pinsFrom(link: LinkPins, source: PartEndpoint): [string, string][] {
  const fromA = sameEndpoint(link.a, source)
  return (link.pins ?? []).map(({ a, b }) => (fromA ? [a, b] : [b, a]))
}

/** A map holds one target for each source pin, so a link that joins a pin to several can't be edited as one. */
export function canEditLinkPins(link: LinkPins, source: PartEndpoint): boolean {
  const pins = pinsFrom(link, source).map(([pin]) => pin)
  return new Set(pins).size === pins.length
}

export function linkPinMap(link: LinkPins, source: PartEndpoint): PinMap {
  const map = emptyPinMap()
  for (const [pin, target] of pinsFrom(link, source)) map[pin] = target
  return map
}

export function pinPairsForLink(map: PinMap, sourceIsA: boolean): PartPinPair[] {
  const pairs = Object.entries(map).filter(([, target]) => target)
  return pairs.map(([pin, target]) => (sourceIsA ? { a: pin, b: target } : { a: target, b: pin }))
}

/** The names of the nets that carry signals: neither generated nor rails. */
export function signalNetNames(nets: string[] | undefined): Set<string> {
  return new Set((nets ?? []).filter((net) => namedNet(net) !== null && !isRailNet(net)).map(netName))
}

export function sharedSignalNetCount(source: PartWithNets | undefined, part: PartWithNets): number {
  const names = signalNetNames(source?.nets)
  return [...signalNetNames(part.nets)].filter((name) => names.has(name)).length
}

export function sharedNetLabel(count: number): string {
  if (count === 0) return 'No shared net names'
  return count === 1 ? '1 shared net name' : `${count} shared net names`
}

/** By the letters of its reference. */
export const isConnector = (ref: string): boolean => /^(?:J|P|CN|CON|X|FPC|USB)\d/i.test(ref)

/** What sends and receives: it belongs to an edge, or stands out over it, without wanting a plug. */
export const isAntenna = ({ ref, footprint, value }: Record<'ref' | 'footprint' | 'value', string>): boolean =>
  /^(ANT|AE)\d/i.test(ref) ||
  /antenna|ESP(32|8266|-)|WROOM|WROVER|RF_Module|Bluetooth|Pico_?W|\b(BLE|LoRa)\b/i.test(`${footprint} ${value}`)

/** Connectors first, each group in natural order. */
export function sortedBoardParts<T extends { ref: string }>(parts: T[]): T[] {
  const rank = ({ ref }: T) => (isConnector(ref) ? 0 : 1)
  return parts.toSorted((a, b) => rank(a) - rank(b) || compareNames(a.ref, b.ref))
}

/** Parts with the number of signal names that they share with the source, most first. */
function byShared<T extends PartWithNets>(source: PartWithNets | undefined, parts: T[]) {
  const shared = parts.map((part) => ({ part, count: sharedSignalNetCount(source, part) }))
  return shared.toSorted((a, b) => b.count - a.count)
}

export function rankConnectionTargets<T extends PartWithNets>(source: PartWithNets | undefined, parts: T[]): T[] {
  return byShared(source, sortedBoardParts(parts)).map(({ part }) => part)
}

/** The likeliest partners of a part, with the number of signal names that they share with it. */
export function connectionCandidates(
  source: PartWithNets | undefined,
  parts: PartWithNets[],
  limit = 12,
): Map<string, number> {
  const candidates = byShared(source, parts).filter(({ count }) => count > 0)
  return new Map(candidates.slice(0, limit).map(({ part, count }) => [part.ref, count]))
}
