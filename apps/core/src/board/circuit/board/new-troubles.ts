import { apart, type Box, grown } from '@orvenix/common/polygons'
import { checkPcb } from '../../checks/check-pcb.ts'
import type { Finding } from '../../checks/findings.ts'
import type { PcbRule } from '../../checks/rules.ts'
import { Cells } from '../../pcb/close-pairs.ts'
import { isConnectorPart } from '../../pcb/connector-parts.ts'
import { partsByOwnName } from '../../pcb/part-names.ts'
import type { DesignRules } from '../../pcb/rules.ts'
import { sceneNear } from '../../pcb/scene-near.ts'
import type { BoardPart, BoardScene } from '../../pcb/scene.ts'
import { finished } from '../../route/work.ts'
import { turnedSockets } from './turned-sockets.ts'

/** In millimetres: plugs look so far over the edge, and what stands so near to it belongs there. */
const AT_EDGE = 1

/** What a change of a board has done to it that nobody has asked for, by name. Both have their zones filled. */
export async function newTroubles(
  before: BoardScene,
  now: BoardScene,
  rules: DesignRules,
  /** Nets that have another name now. */
  renamed: ReadonlyMap<string, string> = new Map(),
): Promise<string[]> {
  const [old, found] = [await faultsOf(before, rules), await faultsOf(now, rules)]
  return [
    ...covered(pairsIn(before, old), pairsIn(now, found)),
    ...edgeTroubles(before, now),
    ...inwardNote(before, now),
    ...otherFaults(old, found, renamed),
  ]
}

/** In millimetres: nothing keeps farther off others. */
const REACH = 3

/** The same for parts that were only moved, but for what is told of each of them: which nets are open or touched now. */
export async function troublesAround(
  references: string[],
  before: BoardScene,
  now: BoardScene,
  rules: DesignRules,
): Promise<string[]> {
  const rooms = [before, now].flatMap(({ parts }) =>
    [...partsByOwnName(parts)].flatMap(([name, { box }]) => (references.includes(name) ? [grown(box, REACH)] : [])),
  )
  const [wasNear, isNear] = [sceneNear(before, rooms), sceneNear(now, rooms)]
  const faultsNear = async (scene: BoardScene) =>
    (await faultsOf(scene, rules)).filter(({ type }) => type !== 'unconnected_items' && type !== 'shorting_items')
  const [old, found] = [await faultsNear(wasNear), await faultsNear(isNear)]
  return [
    ...covered(pairsIn(wasNear, old), pairsIn(isNear, found)),
    ...inwardNote(before, now),
    ...otherFaults(old, found),
  ]
}

function inwardNote(before: BoardScene, now: BoardScene): string[] {
  const inward = turnedSockets(before, now)
  return inward.length > 0 ? [`No plug gets in, for the board goes on before it: ${listed(inward)}.`] : []
}

async function faultsOf(scene: BoardScene, rules: DesignRules): Promise<Finding<PcbRule>[]> {
  const { violations, unconnected } = await finished(checkPcb(scene, rules))
  return [...unconnected, ...violations.filter(({ severity }) => severity === 'error')]
}

/** Errors as people read of them, the worst first. What isn't here is told in other words. */
const FAULTS: [rule: PcbRule, words: string, advice?: string][] = [
  ['unconnected_items', 'Open now', ' Route the board.'],
  ['shorting_items', 'Short circuits now'],
  ['invalid_outline', 'The outline has a fault now'],
  ['copper_edge_clearance', 'Copper too near to the edge now'],
  ['clearance', 'Copper too near to other copper now'],
  ['hole_clearance', 'Copper too near to a hole now'],
  ['hole_to_hole', 'Holes too near to each other now'],
  ['items_not_allowed', 'In an area that is kept free now'],
  ['zones_intersect', 'Areas that lie on each other now'],
  ['track_width', 'Too narrow now'],
  ['annular_width', 'Too little copper around the hole now'],
  ['drill_out_of_range', 'Hole too small to be drilled now'],
]

function otherFaults(
  before: Finding<PcbRule>[],
  now: Finding<PcbRule>[],
  renamed: ReadonlyMap<string, string> = new Map(),
): string[] {
  return FAULTS.flatMap(([rule, words, advice = '']) => {
    const countsIn = (all: Finding<PcbRule>[], names?: ReadonlyMap<string, string>) =>
      counted(all.flatMap((finding) => (finding.type === rule ? [subjectOf(finding, names)] : [])))
    const old = countsIn(before, renamed)
    const more = [...countsIn(now)].flatMap(([subject, count]) => {
      const added = count - (old.get(subject) ?? 0)
      return added > 0 ? [added > 1 ? `${subject} (${added})` : subject] : []
    })
    return more.length > 0 ? [`${words}: ${listed(more)}.${advice}`] : []
  })
}

/** What an error is about: the nets of copper, or else the parts. */
function subjectOf({ type, description, items }: Finding, renamed?: ReadonlyMap<string, string>): string {
  if (type === 'invalid_outline') return description
  const names = items.map((item) => {
    const net = /\[(.*)\]/.exec(item.description)?.[1]
    return net === undefined ? item.description.replace(/^Footprint /, '') : (renamed?.get(net) ?? net)
  })
  return [...new Set(names)].toSorted().join(' and ')
}

function counted(subjects: string[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const subject of subjects) counts.set(subject, (counts.get(subject) ?? 0) + 1)
  return counts
}

/** So many are named. */
const MOST = 12

/** Names in a sentence, however many there are. */
export const listed = (names: string[]) =>
  names.length > MOST ? `${names.slice(0, MOST).join(', ')} and ${names.length - MOST} more` : names.join(', ')

/** Parts that stand on others since. */
function covered(before: Pair[], now: Pair[]): string[] {
  // Which of them is larger may have changed, as by a turn.
  const nameOf = (pair: Pair) => pair.toSorted().join()
  const known = new Set(before.map(nameOf))
  const pairs = now.filter((pair) => !known.has(nameOf(pair)))
  const countOf = (ref: string) => pairs.filter((pair) => pair.includes(ref)).length
  const covering = new Map<string, string[]>()
  for (const [one, other] of pairs) {
    const [large, small] = countOf(other) > countOf(one) ? [other, one] : [one, other]
    covering.set(large, [...(covering.get(large) ?? []), small])
  }
  return [...covering].map(([ref, others]) => `${ref} covers ${others.join(', ')} now.`)
}

type Pair = [one: string, other: string]

const pairsIn = (scene: BoardScene, faults: Finding<PcbRule>[]): Pair[] => [
  ...faults.flatMap(({ type, items }): Pair[] => {
    const [one = '', other = ''] = items.map(({ description }) => description.replace(/^Footprint /, ''))
    return type === 'courtyards_overlap' ? [[one, other]] : []
  }),
  ...stacked(scene),
]

/** Of the shorter side: so near to their corners, boxes around parts are often empty. */
const RIM = 0.15
/** In millimetres: small parts have hardly more than one neighbour in such a square. */
const CELL = 2

/** Parts on each other of which no check tells, since one has no courtyard, as in most old designs. The larger comes first. */
function stacked({ parts, box: board }: BoardScene): Pair[] {
  const sidesOf = ({ minX, minY, maxX, maxY }: Box) => [maxX - minX, maxY - minY] as const
  const sizeOf = ({ box }: BoardPart) => sidesOf(box)[0] * sidesOf(box)[1]
  const ranked = parts.filter(({ pads }) => pads.length > 0).toSorted((a, b) => sizeOf(b) - sizeOf(a))
  const middles = ranked.map(({ box }) => [(box.minX + box.maxX) / 2, (box.minY + box.maxY) / 2] as const)
  const cells = new Cells(board, CELL)
  for (const [index, [x, y]] of middles.entries()) cells.add(index, x, y, x, y)
  return ranked.flatMap((one, index) => {
    const { minX, minY, maxX, maxY } = grown(one.box, -RIM * Math.min(...sidesOf(one.box)))
    const covered: Pair[] = []
    cells.visit(minX, minY, maxX, maxY, (at) => {
      const [other, [x, y]] = [ranked[at]!, middles[at]!]
      if (at <= index || one.flipped !== other.flipped || (one.hasCourtyard && other.hasCourtyard)) return
      if (x > minX && x < maxX && y > minY && y < maxY) covered.push([one.ref, other.ref])
    })
    return covered
  })
}

/** Parts that reach over the edge since, or that have lost it. */
function edgeTroubles(before: BoardScene, now: BoardScene): string[] {
  // Many marks and holes share a reference or have none; a part with another footprint has another id.
  const known = new Map(before.parts.flatMap((part) => [part.ref, part.uuid].map((name) => [name, part] as const)))
  const places = now.parts.flatMap((part) => {
    if (!part.uuid && !part.ref) return []
    const old = known.get(part.uuid || part.ref) ?? known.get(part.ref || part.uuid)
    const isMoved = old && (old.x !== part.x || old.y !== part.y)
    return [{ part, isMoved, was: old && farOut(old, before), is: farOut(part, now) }]
  })
  // New parts without room stand beside the board, and whoever has put them there says so.
  const over = places.filter(({ part, was, is }) =>
    was === undefined ? is > AT_EDGE && !apart(part.box, now.box) : was <= AT_EDGE && is > AT_EDGE,
  )
  const left = places
    .filter(({ part, isMoved, was, is }) => {
      return !isMoved && was !== undefined && was > -AT_EDGE && is <= -AT_EDGE && !isAnywhere(part)
    })
    .toSorted((a, b) => Number(isConnectorPart(b.part)) - Number(isConnectorPart(a.part)))
  const called = new Map([...partsByOwnName(now.parts)].map(([name, part]) => [part, name]))
  const names = (some: typeof places) => listed(some.map(({ part }) => called.get(part) ?? part.footprint))
  return [
    ...(over.length > 0 ? [`Over the edge of the board now: ${names(over)}.`] : []),
    ...(left.length > 0 ? [`No longer at the edge: ${names(left)}.`] : []),
  ]
}

/** Whether a part stands near an edge by chance: a drawing, a mark, or what nobody plugs in or presses. */
const isAnywhere = ({ ref, pads }: BoardPart) => pads.length === 0 || /^(R|C|L|FB|FID|TP)\d/i.test(ref)

/** How far a part reaches over the edge, or how far inside it ends. */
const farOut = ({ box }: BoardPart, { box: board }: BoardScene) =>
  Math.max(board.minX - box.minX, board.minY - box.minY, box.maxX - board.maxX, box.maxY - board.maxY)
