import { FIT_SLACK, overlap } from '@orvenix/common/board-in-case'
import { type EnclosureDesign, matingAllowance, type MechanicalBox } from '@orvenix/model/enclosure'
import { assessCables, type CableAssessment, cableAssessments } from '@orvenix/model/enclosure-cables'
import type { EnclosureBoardInput } from '@orvenix/model/enclosure-fit'
import { enclosureFitsSizeLimit } from '@orvenix/model/enclosure-lid-screws'
import { portEnvelopes } from '@orvenix/model/enclosure-ports'
import { enclosureFileLabel } from '../board-files.ts'
import { alignEnclosureMounts, linkEnclosureMounts } from '../mounts.ts'
import { options } from './board-options.ts'
import { boardOrders } from './board-orders.ts'
import { caseSizes } from './case-sizes.ts'
import type { EnclosureLayoutProposal, LayoutGoal, PlacedBoard } from './layout-records.ts'
import { BoardPlacer } from './place-boards.ts'
import { caseHeight, inCase, placementOpenings, reachesWall } from './placed-boards.ts'
import { type Spacing, spacingFor, wholeMillimetres } from './spacing.ts'

const LARGEST = 2000
/** What a layout is worth: for each port that reaches its wall, each wall with ports, and each millimetre of cable. */
const [PORT, WALL, CABLE] = [1e9, 1e7, 5]
const CABLE_IN_ASSEMBLY = 50
/** Smaller differences come from rounding. The layout that was found first stays. */
const TIE = 1e-5

const NO_LAYOUT =
  'No collision-free layout found for these boards, ports and lid screws. Try a larger case or print area, or review locked boards, port walls and cable lengths.'

/** A case in which the boards and their plugs have room. */
interface FilledCase {
  placed: PlacedBoard[]
  width: number
  depth: number
  /** How many attempts end like this. */
  times: number
}

interface Layout extends FilledCase {
  score: number
  /** Ports that reach their wall. */
  matched: number
}

/**
 * Arranges the boards of a design, and sizes the case around them unless something in it has to keep its place. The search
 * goes through a fixed list of sizes and orders: the same boards always get the same layout.
 */
export function proposeEnclosureLayout(
  given: EnclosureDesign,
  inputs: readonly EnclosureBoardInput[],
  goal: LayoutGoal = 'compact',
): EnclosureLayoutProposal {
  const boards = boardsOf(given, inputs)
  const design = linkEnclosureMounts(given, boards)
  if (cableAssessments(design, boards).some(({ distance }) => distance === null)) {
    throw new Error('A cable endpoint is missing. Choose both connector references before arranging.')
  }
  if (design.mounts.some(({ boardPath, holeId }) => !boardPath || !holeId)) {
    throw new Error('Link manual posts to PCB holes before arranging boards automatically.')
  }

  const spacing = spacingFor(design, goal)
  const turned = boards.map((board) => options(design, board, spacing.margin, spacing.fixedCase))
  const sizes = caseSizes(design, turned, spacing)
  const orders = boardOrders(design, turned)
  const placer = new BoardPlacer(design, turned, spacing)
  /** How often each order comes: those that are alike end alike. */
  const distinct = new Map<string, { order: number[]; times: number }>()
  for (const order of orders) {
    const key = order.join()
    distinct.set(key, { order, times: (distinct.get(key)?.times ?? 0) + 1 })
  }

  const filled: FilledCase[] = []
  for (const [width, depth] of sizes) {
    const isTooLarge = width > LARGEST || depth > LARGEST
    if (isTooLarge || !enclosureFitsSizeLimit({ ...design, space: { ...design.space, width, depth } })) continue
    for (const { order, times } of distinct.values()) {
      const placed = placer.place(order, width, depth)
      if (placed && plugsFit(design, placed, [width, depth], spacing)) filled.push({ placed, width, depth, times })
    }
  }
  const { best, feasible, headroom, stuck } = bestLayout(design, filled, spacing, goal)
  if (!best) {
    const why = stuck ? wayFor(stuck, design, spacing) : shortPlug(design)
    throw new Error(why ? `${NO_LAYOUT} ${why}` : NO_LAYOUT)
  }

  const { placed, width, depth, matched } = best
  const { openings, unresolved } = placementOpenings(design, placed, width, depth, spacing.margin)
  const [arranged, placedInputs] = filledCase({ ...design, openings }, placed, [width, depth], spacing, headroom)
  const attempts = sizes.length * orders.length
  return {
    goal,
    search: { attempts, feasible, orders: orders.length, dimensions: sizes.length },
    boardGap: spacing.boardGap,
    wallCount: new Set(openings.flatMap(({ boardPath, wall }) => (boardPath ? wall : []))).size,
    cables: cableAssessments(arranged, placedInputs, true),
    design: arranged,
    externalPorts: placed.reduce((sum, { ports }) => sum + ports.length, 0),
    openingsAdded: matched,
    unresolved,
    notes: [
      'External ports are inferred from footprint names; confirm their facing edge and plug clearance.',
      'Optional cable routes reserve obstacle clearance and bend space. Connector exits, cable crossings, ribbon twist, cooling and physical strength still need review.',
      `Compared ${attempts} deterministic layout attempts; ${feasible} passed placement and configured cable checks. This is a bounded search, not a guaranteed global optimum.`,
      ...boards.flatMap(({ placement, modelBounds }) =>
        modelBounds ? [] : `${placement.path}: dimensions use estimated component bounds.`,
      ),
    ],
  }
}

/** In the order of the design, at the places that it gives them. */
function boardsOf(design: EnclosureDesign, inputs: readonly EnclosureBoardInput[]): EnclosureBoardInput[] {
  const boards = design.boards.flatMap((placement) => {
    const input = inputs.find((one) => one.placement.path === placement.path)
    return input ? { ...input, placement } : []
  })
  if (inputs.length === 0 || inputs.length !== design.boards.length || boards.length !== inputs.length) {
    throw new Error('Load every board before arranging the enclosure.')
  }
  return boards
}

type Size = [width: number, depth: number]

/** The design with its boards at these places, and the boards as they lie there. */
function filledCase(
  design: EnclosureDesign,
  placed: readonly PlacedBoard[],
  [width, depth]: Size,
  { fixedCase, margin }: Spacing,
  headroom: number,
): [EnclosureDesign, EnclosureBoardInput[]] {
  const boards = placed.map((board) => inCase(board, design))
  const height = caseHeight(design, placed, fixedCase, margin) + headroom
  const space = { ...design.space, width, depth, height }
  const filled = { ...design, space, boards: boards.map(({ placement }) => placement) }
  return [alignEnclosureMounts(filled, boards), boards]
}

interface Found {
  /** The best layout in which all cables are long enough. */
  best?: Layout
  feasible: number
  /** What the cables need above the boards. */
  headroom: number
  /** Without any layout: the cable that found no way when the most others did. */
  stuck?: StuckCable
}

interface StuckCable {
  cable: CableAssessment
  /** How many cables come before it. */
  index: number
}

function bestLayout(design: EnclosureDesign, filled: readonly FilledCase[], spacing: Spacing, goal: LayoutGoal): Found {
  let stuck: StuckCable | undefined
  for (const headroom of headroomsForCables(design, spacing)) {
    let best: Layout | undefined
    let feasible = 0
    for (const one of filled) {
      const cables = design.connections?.length ? cableLengthIn(design, one, spacing, headroom) : 0
      if (typeof cables !== 'number') {
        if (!stuck || isNearer(cables, stuck)) stuck = cables
        continue
      }
      feasible += one.times
      const layout = { ...one, ...worthOf(design, one, spacing, goal, cables) }
      if (!best || layout.score < best.score - TIE) best = layout
    }
    if (best) return { best, feasible, headroom }
  }
  return { feasible: 0, headroom: 0, ...(stuck && { stuck }) }
}

const isNearer = (one: StuckCable, other: StuckCable): boolean =>
  one.index > other.index ||
  (one.index === other.index && (one.cable.required ?? Infinity) < (other.cable.required ?? Infinity))

/** More layers of cables above each other make towers of flat cases. */
const MOST_LAYERS = 4

/**
 * How much higher than its boards need it a case is tried. Cables that are led around other parts mostly have to bend above
 * the boards, where flat cases have no room.
 */
function headroomsForCables({ connections = [] }: EnclosureDesign, { clearance, fixedCase }: Spacing): number[] {
  const planned = fixedCase ? [] : connections.flatMap(({ routing }) => routing ?? [])
  const layer = Math.max(...planned.map(({ diameter, bendRadius }) => 2 * (bendRadius + clearance) + diameter))
  return [0, ...planned.slice(0, MOST_LAYERS).map((_, below) => wholeMillimetres((below + 1) * layer))]
}

/** What would help a cable, for whoever reads that there is no layout. */
function wayFor({ cable }: StuckCable, { mode }: EnclosureDesign, { fixedCase }: Spacing): string {
  const { from, to, required } = cable
  const [start, end] = [from, to].map(({ boardPath, ref }) => `${enclosureFileLabel(boardPath)} · ${ref}`)
  const name = `The boards fit, but the cable ${start} → ${end}`
  if (required !== null) return `${name} would have to be ${wholeMillimetres(required)} mm long.`
  const height = fixedCase && mode === 'generated' ? ' or a higher case' : ''
  return `${name} finds no way: it needs a smaller bend radius${height}.`
}

/** A plug that doesn't even pass the wall keeps every layout from being one. */
function shortPlug({ portAccess = [], space, ...design }: EnclosureDesign): string | undefined {
  const wall = space.wall + matingAllowance(design)
  const short = portAccess.find(({ access, plug }) => access === 'external' && plug && plug.reach < wall)
  if (!short?.plug) return undefined
  const name = `${enclosureFileLabel(short.boardPath)} · ${short.ref}`
  return `The plug of ${name} reaches ${short.plug.reach} mm in, and the wall alone takes ${wholeMillimetres(wall)} mm: set its reach.`
}

function worthOf(
  design: EnclosureDesign,
  { placed, width, depth }: FilledCase,
  { margin }: Spacing,
  goal: LayoutGoal,
  cables: number,
): Pick<Layout, 'score' | 'matched'> {
  const ports = placed.flatMap((board) => board.ports.map((port) => ({ port, board })))
  const matched = ports.filter(({ port, board }) => reachesWall(port, board, width, depth, margin, design)).length
  const walls = goal === 'ports' ? new Set(ports.map(({ port }) => port.edge)).size : 0
  const score = walls * WALL + width * depth + cables * (goal === 'assembly' ? CABLE_IN_ASSEMBLY : CABLE)
  return { matched, score: score - matched * PORT }
}

/** Of all cables with their slack, or the first that is too short or finds no way. */
function cableLengthIn(
  design: EnclosureDesign,
  { placed, width, depth }: FilledCase,
  spacing: Spacing,
  headroom: number,
): number | StuckCable {
  const [filled, boards] = filledCase(design, placed, [width, depth], spacing, headroom)
  let sum = 0
  let index = 0
  for (const cable of assessCables(filled, boards, true)) {
    if (!cable.reachable) return { cable, index }
    sum += cable.required ?? 0
    index++
  }
  return sum
}

/** Whether all plugs reach in through the walls, and none is in the way of another or of an obstacle. */
function plugsFit(
  design: EnclosureDesign,
  placed: PlacedBoard[],
  [width, depth]: Size,
  { clearance }: Spacing,
): boolean {
  const space = { ...design.space, width, depth }
  if (!placed.some(({ ports }) => ports.some(({ reach }) => reach !== undefined))) return true
  const boards = placed.map((board) => inCase(board, design))
  const envelopes = portEnvelopes({ ...design, space }, boards)
  const widest = space.wall + matingAllowance(design)
  if (envelopes.some(({ reach, gap }) => reach !== null && reach + FIT_SLACK < gap + widest)) return false
  const plugs = envelopes.flatMap(({ plug }) => plug ?? [])
  return plugs.every((plug, index) =>
    [...plugs.slice(index + 1), ...design.obstacles].every((other) => !comeClose(plug, other, clearance)),
  )
}

function comeClose(a: MechanicalBox, b: MechanicalBox, gap: number): boolean {
  const plan = ({ x, y, width, depth }: MechanicalBox) => ({ minX: x, minY: y, maxX: x + width, maxY: y + depth })
  return overlap(plan(a), plan(b), gap) && a.z < b.z + b.height + gap && a.z + a.height + gap > b.z
}
