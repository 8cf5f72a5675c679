import { placePoint } from '@orvenix/common/board-in-case'
import type { Edge, EnclosureDesign } from '@orvenix/model/enclosure'
import type { CheckedBoard } from '@orvenix/model/enclosure-fit'
import {
  connectorAccess,
  connectorOpening,
  enclosureOpeningClearance,
  heightOnBoard,
  isOnBottom,
  isQuarterTurn,
  type PortAperture,
  portAccessOf,
  rotatedEdge,
  runsAlongY,
} from '@orvenix/model/enclosure-ports'

type Opening = EnclosureDesign['openings'][number]

/** What an aperture cuts out of a wall. Its centre lies at `x` and `y` of the case, `center` high. */
export function openingAround(
  { x, y, width, height, shape }: Omit<PortAperture, 'centerZ' | 'source'>,
  wall: Edge,
  center: number,
  clearance: number,
): Pick<Opening, 'wall' | 'offset' | 'z' | 'width' | 'height' | 'shape'> {
  return {
    wall,
    offset: runsAlongY(wall) ? y : x,
    z: center - height / 2 - clearance,
    width: width + 2 * clearance,
    height: height + 2 * clearance,
    shape,
  }
}

/** Brings the openings that follow their boards to where their connectors are now. */
export function refreshEnclosureOpenings(design: EnclosureDesign, boards: readonly CheckedBoard[]): EnclosureDesign {
  return { ...design, openings: design.openings.flatMap((opening) => refreshed(design, boards, opening) ?? []) }
}

/** The same, with openings for ports that have none although somebody wants to reach them from outside. */
export function withPortOpenings(design: EnclosureDesign, boards: readonly CheckedBoard[]): EnclosureDesign {
  const missing = (design.portAccess ?? []).flatMap(({ boardPath, ref, access }): Opening | [] => {
    const isOpen = design.openings.some((opening) => opening.boardPath === boardPath && opening.ref === ref)
    const placement = design.boards.find(({ path }) => path === boardPath)
    const features = boards.find((board) => board.placement.path === boardPath)?.features
    // Settings outlive connectors that are taken off their board. What looks at no wall is told by the fit check.
    const hasWall =
      placement && isQuarterTurn(placement.rotation) && features?.connectors?.some((one) => one.ref === ref)
    if (access === 'internal' || isOpen || !hasWall) return []
    return { name: ref, boardPath, ref, followBoard: true, wall: 'minX', offset: 0, z: 0, width: 1, height: 1 }
  })
  return refreshEnclosureOpenings({ ...design, openings: [...design.openings, ...missing] }, boards)
}

/** Undefined for the opening of a connector that is internal by now. */
function refreshed(design: EnclosureDesign, boards: readonly CheckedBoard[], opening: Opening): Opening | undefined {
  const { name, boardPath, ref, followBoard } = opening
  if (!followBoard || !boardPath || !ref) return opening
  const features = boards.find((board) => board.placement.path === boardPath)?.features
  const placement = design.boards.find(({ path }) => path === boardPath)
  const connector = features?.connectors?.find((one) => one.ref === ref)
  if (!features || !placement || !connector) {
    throw new Error(`Reload ${name}'s board before updating its port opening.`)
  }
  if (connectorAccess(design, boardPath, connector) === 'internal') return undefined
  if (!isQuarterTurn(placement.rotation)) {
    throw new Error(`Turn ${name}'s board to 0°, 90°, 180° or 270° so its port faces a wall, or use a custom opening.`)
  }
  const chosen = portAccessOf(design, boardPath, ref)
  const edge = chosen?.face ?? connector.edge
  const aperture = connectorOpening(connector, edge, chosen?.aperture)
  const center = heightOnBoard(placement.z, features.thicknessMm, aperture.centerZ, isOnBottom(features, ref))
  const placed = { ...aperture, ...placePoint(placement, aperture.x, aperture.y) }
  const wall = rotatedEdge(edge, placement.rotation)
  return {
    name,
    boardPath,
    ref,
    followBoard,
    ...openingAround(placed, wall, center, enclosureOpeningClearance(design)),
  }
}
