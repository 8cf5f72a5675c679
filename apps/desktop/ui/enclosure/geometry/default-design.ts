/*
 * Derives a first, unconfirmed design from the features of one board. The parts on the underside
 * decide how high the board lies, and this placement then sets the height of openings and posts,
 * so it has to be known before both. The inner room comes from the outline and all part bounds
 * together, because parts may stick out over the edge.
 */
import { enclosureComponents, mountAtHole } from '@orvenix/common/board-in-case'
import { boxAround, grown } from '@orvenix/common/polygons'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { BoardFeatures } from '@orvenix/model/enclosure-fit'
import {
  connectorOpening,
  DEFAULT_OPENING_CLEARANCE,
  heightOnBoard,
  isOnBottom,
  usualAccess,
} from '@orvenix/model/enclosure-ports'
import { mountingCandidates } from './board-files.ts'
import { openingAround } from './openings.ts'

/** The project's own board. */
const path = 'board.kicad_pcb'

/**
 * The clearance also counts in the standoff and in the height of the room.
 */
const SHELL = { wall: 2, floor: 2, lid: 2, clearance: 1 }
/** Between the board with its parts and the walls. */
const MARGIN = 2
const LEAST_STANDOFF = 3
const LEAST_HEIGHT = 20

/** A case around the project's own board, which keeps its coordinates in it. Without a board it is empty. */
export function defaultEnclosureDesign(features: BoardFeatures | null): EnclosureDesign {
  const start = { version: 1, mode: 'generated', confirmed: false, source: null, obstacles: [] } as const
  if (!features) {
    const space = { x: 0, y: 0, width: 100, depth: 70, height: LEAST_HEIGHT, ...SHELL }
    return { ...start, obstacles: [], space, boards: [], mounts: [], openings: [] }
  }

  const { outline, thicknessMm, connectors = [] } = features
  const parts = enclosureComponents(features)
  const tallest = (bottom: boolean) =>
    Math.max(0, ...parts.flatMap((part) => (part.bottom === bottom ? part.heightMm : [])))
  // A part that hangs down 5 mm needs 5 + 1 = 6 mm, which puts the board at z = 2 + 6 = 8. With
  // nothing below, 3 mm remain.
  const standoff = Math.max(LEAST_STANDOFF, tallest(true) + SHELL.clearance)
  const placement = { path, x: 0, y: 0, z: SHELL.floor + standoff, rotation: 0 }

  const inside = grown(boxAround([outline, ...parts.map(({ bounds }) => bounds)]), MARGIN)
  // Measured from the top of the floor, so the floor's thickness isn't in it: 6 + 1.6 + 3.2 + 1 =
  // 11.8 is raised to 20.
  const height = Math.max(LEAST_HEIGHT, standoff + thicknessMm + tallest(false) + SHELL.clearance)

  const openings = connectors.flatMap((connector) => {
    const { ref, footprint, edge } = connector
    // Nobody knows what a connector without a name is for: an opening too many is seen, one that is missing isn't.
    if (footprint && usualAccess(connector) === 'internal') return []
    const aperture = connectorOpening(connector)
    const center = heightOnBoard(placement.z, thicknessMm, aperture.centerZ, isOnBottom(features, ref))
    const opening = openingAround(aperture, edge, center, DEFAULT_OPENING_CLEARANCE)
    return { name: ref, boardPath: path, ref, followBoard: true, ...opening }
  })
  // Stricter than the candidates: unclassified holes get no post, and holes without a purpose get
  // one unless they belong to a part.
  const holes = mountingCandidates(features).filter(
    ({ purpose, ref }) => purpose === 'mounting' || (purpose === undefined && !parts.some((part) => part.ref === ref)),
  )
  const mounts = holes.map((hole) => mountAtHole({ placement }, hole, SHELL.floor))
  const space = {
    x: inside.minX,
    y: inside.minY,
    width: inside.maxX - inside.minX,
    depth: inside.maxY - inside.minY,
    height,
    ...SHELL,
  }
  return { ...start, obstacles: [], space, boards: [placement], mounts, openings }
}
