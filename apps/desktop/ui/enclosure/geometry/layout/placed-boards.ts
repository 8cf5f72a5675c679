import { FIT_SLACK, shift } from '@orvenix/common/board-in-case'
import { type EnclosureDesign, matingAllowance } from '@orvenix/model/enclosure'
import type { EnclosureBoardInput } from '@orvenix/model/enclosure-fit'
import { enclosureOpeningClearance, portVerticalBounds, runsAlongY } from '@orvenix/model/enclosure-ports'
import { staysInPlace } from '../design-boards.ts'
import type { LayoutPort, PlacedBoard } from './layout-records.ts'
import { wholeMillimetres } from './spacing.ts'

type Opening = EnclosureDesign['openings'][number]

/** A connector whose plug nobody knows may stand this much farther from the wall than its board has to. */
const UNKNOWN_REACH = 1.5

/** From a port's front to the inside of the wall before it; below 0 where it reaches into the wall. */
export function wallGap(
  port: LayoutPort,
  { x, y }: Pick<PlacedBoard, 'x' | 'y'>,
  width: number,
  depth: number,
): number {
  const room = shift(port.bounds, x, y)
  switch (port.edge) {
    case 'minX':
      return room.minX
    case 'maxX':
      return width - room.maxX
    case 'minY':
      return room.minY
    case 'maxY':
      return depth - room.maxY
  }
}

/** The widest gap before which a port can still be used through the wall. */
export function widestGap({ reach }: LayoutPort, design: EnclosureDesign, margin: number): number {
  return reach === undefined ? margin + UNKNOWN_REACH : reach + FIT_SLACK - design.space.wall - matingAllowance(design)
}

export function reachesWall(
  port: LayoutPort,
  placed: Pick<PlacedBoard, 'x' | 'y'>,
  width: number,
  depth: number,
  margin: number,
  design: EnclosureDesign,
): boolean {
  return wallGap(port, placed, width, depth) <= widestGap(port, design, margin)
}

/** In millimetres: the grip of a plug is mostly longer. */
const GRIP = 12

/**
 * Whether a plug still gets to a port that stands farther back, when its whole grip passes through the wall. The opening is wide
 * enough for it where the core service knows the plug.
 */
function passesGrip(port: LayoutPort, placed: PlacedBoard, width: number, depth: number): boolean {
  const connector = placed.board.features.connectors?.find(({ ref }) => ref === port.ref)
  return port.reach === undefined && connector?.face !== undefined && wallGap(port, placed, width, depth) <= GRIP
}

/** The height inside that the boards need, in whole millimetres. */
export function caseHeight(
  design: EnclosureDesign,
  placed: readonly PlacedBoard[],
  fixed: boolean,
  margin: number,
): number {
  const { height, floor, wall, lid } = design.space
  if (fixed) return height
  const allowance = matingAllowance(design)
  const boards = Math.max(...placed.map(({ top }) => top)) + margin - floor + 1
  const openings = placed.flatMap(({ ports, z, board }) =>
    ports.map((port) => portVerticalBounds(design, port, z, board.features.thicknessMm).max + wall + allowance - floor),
  )
  const screws = design.closure?.kind === 'screws' ? design.closure.screwLength - lid + allowance + 1 : 0
  return wholeMillimetres(Math.max(boards, 0, ...openings, screws))
}

interface Openings {
  openings: Opening[]
  /** A sentence for each port that can't be reached through its wall. */
  unresolved: string[]
}

/** The openings of a case with these boards: those that stay where they are, then one for each port that reaches its wall. */
export function placementOpenings(
  design: EnclosureDesign,
  placed: readonly PlacedBoard[],
  width: number,
  depth: number,
  margin: number,
): Openings {
  const added = placed.map((board) => boardOpenings(design, board, width, depth, margin))
  return {
    openings: [...design.openings.filter(staysInPlace), ...added.flatMap(({ openings }) => openings)],
    unresolved: added.flatMap(({ unresolved }) => unresolved),
  }
}

/** Those of one board. */
export function boardOpenings(
  design: EnclosureDesign,
  placed: PlacedBoard,
  width: number,
  depth: number,
  margin: number,
): Openings {
  const { board, ports, z } = placed
  const { path } = board.placement
  const clearance = enclosureOpeningClearance(design)
  const openings: Opening[] = []
  const unresolved: string[] = []
  for (const port of ports) {
    const { ref, edge, aperture } = port
    if (hasPinnedOpening(design, path, ref)) continue
    if (!reachesWall(port, placed, width, depth, margin, design)) {
      unresolved.push(`${path}: ${ref} cannot reach its facing wall`)
      if (!passesGrip(port, placed, width, depth)) continue
    }
    const { min } = portVerticalBounds(design, port, z, board.features.thicknessMm)
    openings.push({
      name: `${nameOf(path)} · ${ref}`.slice(0, 80),
      boardPath: path,
      ref,
      followBoard: true,
      wall: edge,
      offset: runsAlongY(edge) ? aperture.y + placed.y + design.space.y : aperture.x + placed.x + design.space.x,
      z: min,
      width: aperture.width + 2 * clearance,
      height: aperture.height + 2 * clearance,
      shape: aperture.shape,
    })
  }
  return { openings, unresolved }
}

const nameOf = (path: string) =>
  path
    .slice(path.lastIndexOf('/') + 1)
    .replace(/\.kicad_pcb$/i, '')
    .slice(0, 45)

/** Whether somebody has put an opening for this port where it has to stay. */
export const hasPinnedOpening = ({ openings }: EnclosureDesign, boardPath: string, ref: string): boolean =>
  openings.some((one) => staysInPlace(one) && one.boardPath === boardPath && one.ref === ref)

/** A placed board as it lies in the case. */
export function inCase({ board, x, y, z, rotation }: PlacedBoard, { space }: EnclosureDesign): EnclosureBoardInput {
  return { ...board, placement: { ...board.placement, x: x + space.x, y: y + space.y, z, rotation } }
}
