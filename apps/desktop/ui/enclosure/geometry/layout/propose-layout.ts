import { FIT_SLACK, overlap } from '@orvenix/common/board-in-case'
import { type EnclosureDesign, matingAllowance, type MechanicalBox } from '@orvenix/model/enclosure'
import { assessCables, cableAssessments } from '@orvenix/model/enclosure-cables'
import type { EnclosureBoardInput } from '@orvenix/model/enclosure-fit'
import { enclosureFitsSizeLimit } from '@orvenix/model/enclosure-lid-screws'
import { portEnvelopes } from '@orvenix/model/enclosure-ports'
import { alignEnclosureMounts, linkEnclosureMounts } from '../mounts.ts'
import { options } from './board-options.ts'
import { boardOrders } from './board-orders.ts'
import { caseSizes } from './case-sizes.ts'
import type { EnclosureLayoutProposal, LayoutGoal, PlacedBoard } from './layout-records.ts'
import { BoardPlacer } from './place-boards.ts'
import { caseHeight, inCase, placementOpenings, reachesWall } from './placed-boards.ts'
import { type Spacing, spacingFor } from './spacing.ts'

const LARGEST = 2000
/** What a layout is worth: for each port that reaches its wall, each wall with ports, and each millimetre of cable. */
const [PORT, WALL, CABLE] = [1e9, 1e7, 5]
const CABLE_IN_ASSEMBLY = 50
/** Smaller differences come from rounding. The layout that was found first stays. */
const TIE = 1e-5

interface Layout {
  placed: PlacedBoard[]
  width: number
  depth: number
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

  let best: Layout | undefined
  let feasible = 0
  for (const [width, depth] of sizes) {
    const isTooLarge = width > LARGEST || depth > LARGEST
    if (isTooLarge || !enclosureFitsSizeLimit({ ...design, space: { ...design.space, width, depth } })) continue
    for (const { order, times } of distinct.values()) {
      const placed = placer.place(order, width, depth)
      const layout = placed && checkedLayout(design, placed, [width, depth], spacing, goal)
      if (!layout) continue
      feasible += times
      if (!best || layout.score < best.score - TIE) best = layout
    }
  }
  if (!best) {
    throw new Error(
      'No collision-free layout found for these boards, ports and lid screws. Try a larger case or print area, or review locked boards, port walls and cable lengths.',
    )
  }

  const { placed, width, depth, matched } = best
  const { openings, unresolved } = placementOpenings(design, placed, width, depth, spacing.margin)
  const [arranged, placedInputs] = filledCase({ ...design, openings }, placed, [width, depth], spacing)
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
): [EnclosureDesign, EnclosureBoardInput[]] {
  const boards = placed.map((board) => inCase(board, design))
  const space = { ...design.space, width, depth, height: caseHeight(design, placed, fixedCase, margin) }
  const filled = { ...design, space, boards: boards.map(({ placement }) => placement) }
  return [alignEnclosureMounts(filled, boards), boards]
}

/** Undefined when a plug or a cable doesn't fit. */
function checkedLayout(
  design: EnclosureDesign,
  placed: PlacedBoard[],
  size: Size,
  spacing: Spacing,
  goal: LayoutGoal,
): Layout | undefined {
  const [width, depth] = size
  const ports = placed.flatMap((board) => board.ports.map((port) => ({ port, board })))
  if (ports.some(({ port }) => port.reach !== undefined) && !plugsFit(design, placed, size, spacing)) return undefined
  const cableLength = design.connections?.length ? cableLengthIn(design, placed, size, spacing) : 0
  if (cableLength === undefined) return undefined
  const matched = ports.filter(({ port, board }) =>
    reachesWall(port, board, width, depth, spacing.margin, design),
  ).length
  const walls = goal === 'ports' ? new Set(ports.map(({ port }) => port.edge)).size : 0
  const score =
    walls * WALL + width * depth + cableLength * (goal === 'assembly' ? CABLE_IN_ASSEMBLY : CABLE) - matched * PORT
  return { placed, width, depth, score, matched }
}

/** Of all cables with their slack; undefined when one is too short or finds no way. */
function cableLengthIn(
  design: EnclosureDesign,
  placed: PlacedBoard[],
  size: Size,
  spacing: Spacing,
): number | undefined {
  const [filled, boards] = filledCase(design, placed, size, spacing)
  let sum = 0
  for (const { reachable, required } of assessCables(filled, boards, true)) {
    if (!reachable) return undefined
    sum += required ?? 0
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
