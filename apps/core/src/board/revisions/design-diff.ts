import { compareNames, compareReferences } from '@orvenix/common/collate'
import type { BoardDiff, BoardDiffSummary, NetNode } from '@orvenix/model/board-diff'
import type { PartChange } from '@orvenix/model/board-workspace'
import { isGeneratedNet } from '@orvenix/model/net-names'
import type { ComparedPart } from './compared-parts.ts'
import { changesOf, pairedParts } from './part-changes.ts'
import type { Pair } from './pair.ts'
import { type NetMembers, netMembers, sameNets } from './same-nets.ts'

/**
 * The parts of a PCB or a schematic in two revisions. Both call the same part and the same net alike: as the newer one does,
 * unless somebody has given a net its name.
 */
export interface ComparedDocument {
  older: ReadonlyMap<string, ComparedPart>
  newer: ReadonlyMap<string, ComparedPart>
  /** What has changed of the parts that are in both, as far as anything has. */
  reasons: ReadonlyMap<string, string[]>
  /** What they call a part of the older one. */
  refOf: (ref: string) => string
  /** What they call a net of either. */
  netOf: (net: string, side: 'older' | 'newer') => string
}

/** `named` are the parts of another document that tell what to call the nets that nobody has named. */
export function comparedDocument({ older, newer }: Pair<ComparedPart[]>, named?: ComparedPart[]): ComparedDocument {
  const aliases = named && sameNets(netMembers(newer), netMembers(named))
  const aliasOf = (net: string) => generated(aliases?.get(net)) ?? net
  const latest = newer.map((part) => withNets(part, (net) => (isGeneratedNet(net) ? aliasOf(net) : net)))

  const pairs = pairedParts(older, latest)
  const refOf = (ref: string) => pairs.get(ref) ?? ref
  const known = older.map((part) => ({ ...part, ref: refOf(part.ref) }))
  const [before, after] = [netMembers(known), netMembers(latest)]
  const same = sameNets(before, after)
  const joins = (net: string, members: NetMembers) => (members.get(net)?.size ?? 0) > 1
  const isSameNet = (from: string, to: string) =>
    from === to || same.get(from) === to || (!joins(from, before) && !joins(to, after))
  const olderName = (net: string) => (isGeneratedNet(net) && generated(same.get(net))) || net
  const byRef = (parts: ComparedPart[]) => new Map(parts.map((part) => [part.ref, part]))
  const changes = new Map(changesOf(older, latest, pairs, isSameNet).map((change) => [nameOf(change), change]))
  const now = byRef(latest)
  const reasons = known.flatMap((part) => {
    const found = now.has(part.ref) ? reasonsOf(changes.get(part.ref)) : []
    return found.length > 0 ? [[part.ref, found] as const] : []
  })
  return {
    older: byRef(known.map((part) => withNets(part, olderName))),
    newer: now,
    reasons: new Map(reasons),
    refOf,
    netOf: (net, side) => (side === 'older' ? olderName(net) : isGeneratedNet(net) ? aliasOf(net) : net),
  }
}

const generated = (net: string | undefined) => (net !== undefined && isGeneratedNet(net) ? net : undefined)

const withNets = (part: ComparedPart, netOf: (net: string) => string): ComparedPart => ({
  ...part,
  pins: part.pins.map(([pin, net]) => [pin, netOf(net)]),
})

const nameOf = ({ toRef, fromRef }: PartChange) => toRef ?? fromRef ?? ''

const reasonsOf = (change: PartChange | undefined): string[] => [
  ...(change?.kind === 'renamed' ? [`was ${change.fromRef}`] : []),
  ...(change?.reasons ?? []).map((reason) => (reason === 'moved' ? `moved ${change?.distance} mm` : reason)),
]

/** What of a design can be compared. */
export interface ComparedDesign {
  pcb?: ComparedDocument | undefined
  schematic?: ComparedDocument | undefined
}

/** What has changed between two revisions of a design, each part and each net told once. */
export function designDiff(design: ComparedDesign): { diff: BoardDiff; summary: BoardDiffSummary } {
  const components: BoardDiff['components'] = { added: [], removed: [], changed: [] }
  let moved = 0
  const documents = [design.pcb, design.schematic].filter((document) => document !== undefined)
  const refs = new Set(documents.flatMap(({ older, newer }) => [...older.keys(), ...newer.keys()]))
  for (const ref of [...refs].toSorted(compareReferences)) {
    const reasons = allReasons(ref, design)
    if (reasons.length === 0) continue
    const [part] = documents.flatMap(({ older, newer }) => newer.get(ref) ?? older.get(ref) ?? [])
    const listed = { ref, ...(part?.value && { value: part.value }) }
    const state = stateOf(documents.map(({ older, newer }) => [older.has(ref), newer.has(ref)]))
    if (state === 'added') components.added.push(listed)
    else if (state === 'removed') components.removed.push(listed)
    else {
      components.changed.push({ ref, reasons })
      if (reasons.every(isPlacing)) moved++
    }
  }
  const nets = netDiff(documents)
  return {
    diff: { components, nets },
    summary: {
      added: components.added.length,
      removed: components.removed.length,
      changed: components.changed.length - moved,
      moved,
      netsAdded: nets.added.length,
      netsRemoved: nets.removed.length,
      netsChanged: nets.changed.length,
    },
  }
}

/** What has come or gone in any document is new or gone, unless another one tells it otherwise. */
function stateOf(documents: [before: boolean, after: boolean][]): 'added' | 'removed' | 'changed' {
  const [isAdded, isRemoved] = [
    documents.some(([before, after]) => after && !before),
    documents.some(([before, after]) => before && !after),
  ]
  return isAdded === isRemoved ? 'changed' : isAdded ? 'added' : 'removed'
}

const isPlacing = (reason: string) => /^(?:moved|turned|on the (?:back|front)$)/.test(reason)

/** What has changed of a part. What both documents have to agree on is told with the one in which it has changed. */
function allReasons(ref: string, { pcb, schematic }: ComparedDesign): string[] {
  const onBoard = pcb && reasonsIn(ref, pcb, 'on the board')
  const inSchematic = schematic && reasonsIn(ref, schematic, 'in the schematic')
  const isInBoth = pcb?.newer.has(ref) && schematic?.newer.has(ref)
  return [
    ...(onBoard ?? []).map((reason) =>
      isInBoth && isShared(reason) && !inSchematic?.includes(reason) ? `${reason} on the board only` : reason,
    ),
    ...(inSchematic ?? []).flatMap((reason) => {
      if (onBoard?.includes(reason)) return []
      return [isInBoth && isShared(reason) ? `${reason} in the schematic only` : reason]
    }),
  ]
}

/** What a PCB takes over from its schematic. */
const isShared = (reason: string) => /^(?:value|footprint|nets|was|now|no longer)\b/.test(reason)

function reasonsIn(ref: string, { older, newer, reasons }: ComparedDocument, place: string): string[] {
  if (older.has(ref) !== newer.has(ref)) return [older.has(ref) ? `no longer ${place}` : `new ${place}`]
  return reasons.get(ref) ?? []
}

/** A net has changed when any of the documents says so. One that joins nothing says nothing. */
function netDiff(documents: ComparedDocument[]): BoardDiff['nets'] {
  const nets: BoardDiff['nets'] = { added: [], removed: [], changed: [] }
  const members = documents.map(({ older, newer }) => ({
    before: netMembers([...older.values()]),
    after: netMembers([...newer.values()]),
  }))
  const names = new Set(members.flatMap(({ before, after }) => [...before.keys(), ...after.keys()]))
  for (const name of [...names].toSorted(compareNames)) {
    const pins = members.map((of) => ({ before: of.before.get(name), after: of.after.get(name) }))
    const before = new Set(pins.flatMap((of) => [...(of.before ?? [])]))
    const after = new Set(pins.flatMap((of) => [...(of.after ?? [])]))
    const added = new Set(pins.flatMap((of) => [...(of.after ?? [])].filter((pin) => !of.before?.has(pin))))
    const removed = new Set(pins.flatMap((of) => [...(of.before ?? [])].filter((pin) => !of.after?.has(pin))))
    if (added.size + removed.size === 0 || Math.max(before.size, after.size) < 2) continue
    const state = stateOf(pins.map((of) => [of.before !== undefined, of.after !== undefined]))
    if (state === 'added') nets.added.push({ name, nodes: nodesOf(after) })
    else if (state === 'removed') nets.removed.push({ name, nodes: nodesOf(before) })
    else {
      nets.changed.push({
        name,
        addedNodes: nodesOf(added),
        removedNodes: nodesOf(removed),
        before: { nodes: nodesOf(before) },
        after: { nodes: nodesOf(after) },
      })
    }
  }
  return nets
}

const nodesOf = (pins: Iterable<string>): NetNode[] =>
  [...pins].map((key) => {
    const [ref = '', pin = ''] = key.split('\0')
    return { ref, pin }
  })
