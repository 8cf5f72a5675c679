import { compareReferences } from '@orvenix/common/collate'
import type { ChangeCounts, PartChange } from '@orvenix/model/board-workspace'
import { isGeneratedNet } from '@orvenix/model/net-names'
import { writtenRef } from '../pcb/drawn-parts.ts'
import { inLibrary } from '../read.ts'
import type { ComparedPart } from './compared-parts.ts'
import { type NetMembers, netMembers, sameNets } from './same-nets.ts'

/** In millimetres and degrees: what lies closer was only written with fewer digits. */
export const SAME = 1e-3

/** What has happened to the parts between two revisions, in the order of their references. */
export function partChanges(older: ComparedPart[], newer: ComparedPart[]): PartChange[] {
  const pairs = pairedParts(older, newer)
  const known = older.map((part) => ({ ...part, ref: pairs.get(part.ref) ?? part.ref }))
  const [before, after] = [netMembers(known), netMembers(newer)]
  const same = sameNets(before, after)
  const joinsNothing = (net: string, members: NetMembers) => (members.get(net)?.size ?? 0) < 2
  // Of a net that somebody has named, the new name is told with each of its parts: nothing else here does.
  const isSameNet = (from: string, to: string) =>
    from === to ||
    (isGeneratedNet(from) &&
      isGeneratedNet(to) &&
      (same.get(from) === to || (joinsNothing(from, before) && joinsNothing(to, after))))
  return changesOf(older, newer, pairs, isSameNet)
}

/** The same with the newer reference of each part that is still there, and another view of which nets are the same. */
export function changesOf(
  older: ComparedPart[],
  newer: ComparedPart[],
  pairs: ReadonlyMap<string, string>,
  isSameNet: SameNet,
): PartChange[] {
  const found = new Set(pairs.values())
  const changes: PartChange[] = [
    ...newer.flatMap(({ ref }) => (found.has(ref) ? [] : [{ kind: 'added' as const, toRef: ref, reasons: [] }])),
    ...older.flatMap((part) =>
      pairs.has(part.ref) ? [] : [{ kind: 'removed' as const, fromRef: part.ref, was: described(part), reasons: [] }],
    ),
  ]
  const newest = new Map(newer.map((part) => [part.ref, part]))
  for (const from of older) {
    const to = newest.get(pairs.get(from.ref) ?? '')
    const change = to && changeOf(from, to, isSameNet)
    if (change) changes.push(change)
  }
  return changes.toSorted((a, b) => compareReferences(a.toRef ?? a.fromRef ?? '', b.toRef ?? b.fromRef ?? ''))
}

function described({ value, footprint, flipped, x, y, angle, pins }: ComparedPart): string {
  const place = `${flipped ? 'back' : 'front'} ${thousandths(x)}, ${thousandths(y)}, ${degrees(angle)}°`
  return [value, footprint, place, pins.map(([pin, net]) => `${pin}=${net || 'none'}`).join(', ')].join(' | ')
}

export function changeCounts(changes: PartChange[]): ChangeCounts {
  const counts = { added: 0, removed: 0, moved: 0, changed: 0, renamed: 0 }
  for (const { kind } of changes) counts[kind]++
  return counts
}

/**
 * The newer reference of each older part that is still there. Where several share one, and for those that have lost theirs,
 * a part is known by what KiCad calls it in the file, or by standing where it stood.
 */
export function pairedParts(older: ComparedPart[], newer: ComparedPart[]): Map<string, string> {
  const pairs = new Map<string, string>()
  const [before, after] = [byReference(older), byReference(newer)]
  const [gone, come]: [Set<ComparedPart>, Set<ComparedPart>] = [new Set(older), new Set(newer)]
  const pair = (from: ComparedPart, to: ComparedPart) => {
    pairs.set(from.ref, to.ref)
    gone.delete(from)
    come.delete(to)
  }
  const pairAll = (parts: Iterable<ComparedPart>, others: Set<ComparedPart>, isSame: IsSame) => {
    for (const part of parts) {
      const same = gone.has(part) && [...others].find((other) => come.has(other) && isSame(part, other))
      if (same) pair(part, same)
    }
  }
  for (const [reference, parts] of before) {
    const others = after.get(reference) ?? []
    const [part, other] = [parts[0], others[0]]
    if (!part || !other) continue
    if (parts.length === 1 && others.length === 1) pair(part, other)
    else for (const isSame of [isSameItem, isInPlace, isAlike]) pairAll(parts, new Set(others), isSame)
  }
  pairAll([...gone], come, (one, other) => isSameItem(one, other) || isInPlace(one, other))
  return pairs
}

function byReference(parts: ComparedPart[]): Map<string, ComparedPart[]> {
  const found = new Map<string, ComparedPart[]>()
  for (const part of parts) {
    const reference = writtenRef(part.ref)
    const known = found.get(reference)
    if (known) known.push(part)
    else found.set(reference, [part])
  }
  return found
}

type IsSame = (a: ComparedPart, b: ComparedPart) => boolean

const isAlike: IsSame = (a, b) => a.footprint === b.footprint
const isSameItem: IsSame = (a, b) => isAlike(a, b) && a.uuid !== '' && a.uuid === b.uuid
const isInPlace: IsSame = (a, b) =>
  isAlike(a, b) && a.value === b.value && a.flipped === b.flipped && distanceOf(a, b) < SAME

const distanceOf = (a: ComparedPart, b: ComparedPart) => Math.hypot(b.x - a.x, b.y - a.y)

type SameNet = (from: string, to: string) => boolean

function changeOf(from: ComparedPart, to: ComparedPart, isSameNet: SameNet): PartChange | undefined {
  const distance = distanceOf(from, to)
  const turned = turnBetween(from.angle, to.angle)
  const placing = [
    distance >= SAME && 'moved',
    from.flipped !== to.flipped
      ? `on the ${to.flipped ? 'back' : 'front'}`
      : turned >= SAME && `turned ${degrees(turned)}°`,
  ].filter((reason) => reason !== false)
  const pins = otherNets(from, to, isSameNet)
  const others = [
    from.value !== to.value && fromTo('value', from.value, to.value),
    from.footprint !== to.footprint
      ? fromTo('footprint', inLibrary(from.footprint).name, inLibrary(to.footprint).name)
      : from.pads !== to.pads && 'pads',
    pins.length > 0 && 'nets',
    from.fitted !== to.fitted && `${to.fitted ? 'now' : 'no longer'} fitted`,
    from.listed !== to.listed && `${to.listed ? 'now' : 'no longer'} in the parts list`,
  ].filter((reason) => reason !== false)
  const isRenamed = writtenRef(from.ref) !== writtenRef(to.ref)
  const reasons = [...placing, ...others]
  if (!isRenamed && reasons.length === 0) return undefined
  return {
    kind: isRenamed ? 'renamed' : others.length > 0 ? 'changed' : 'moved',
    fromRef: from.ref,
    toRef: to.ref,
    ...(distance >= SAME && {
      distance: thousandths(distance),
      places: { from: [thousandths(from.x), thousandths(from.y)], to: [thousandths(to.x), thousandths(to.y)] },
    }),
    ...(pins.length > 0 && { pins }),
    reasons,
  }
}

const thousandths = (mm: number) => Math.round(mm * 1000) / 1000

const fromTo = (what: string, from: string, to: string) =>
  from === to ? what : `${what} ${from || 'none'} → ${to || 'none'}`

/** From 0 to 180. */
export function turnBetween(from: number, to: number): number {
  const turn = (((to - from) % 360) + 360) % 360
  return Math.min(turn, 360 - turn)
}

const degrees = (turn: number) => Math.round(turn * 10) / 10

/** Pins that belong to another net now, as in "3: VCC → GND". */
function otherNets(from: ComparedPart, to: ComparedPart, isSameNet: SameNet): string[] {
  const nets = new Map(from.pins)
  // Other pins are another footprint, which is told already.
  return to.pins.flatMap(([pin, net]) => {
    const before = nets.get(pin)
    return before === undefined || isSameNet(before, net) ? [] : [`${pin}: ${before || 'none'} → ${net || 'none'}`]
  })
}
