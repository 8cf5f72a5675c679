/*
 * Turns one board of a design into the ways it may stand in a case: four quarter turns for a free
 * board, its own rotation for a fixed one. Ports, posts and screws are first gathered for the
 * unturned board; from them come its box with parts, the wall it needs, its height and the regions
 * it blocks. Only then is all of it turned about the board's origin, with heights left alone.
 * Screws of an unfit length and a fixed board at an odd angle throw instead.
 */
import { enclosureComponents, rotateRect, turn } from '@orvenix/common/board-in-case'
import { type Box, boxAround, grown } from '@orvenix/common/polygons'
import { type EnclosureDesign, matingAllowance } from '@orvenix/model/enclosure'
import type { EnclosureBoardInput } from '@orvenix/model/enclosure-fit'
import {
  connectorAccess,
  connectorOpening,
  enclosureOpeningClearance,
  isOnBottom,
  isQuarterTurn,
  portAccessOf,
  portBounds,
  portVerticalBounds,
  rotatedEdge,
  runsAlongY,
} from '@orvenix/model/enclosure-ports'
import type { LayoutOption, LayoutPort, Region } from './layout-records.ts'

/** How far a board's holder stands out around it, without play. */
export const HOLDER_BAND = 1.75
/**
 * In millimetres from the floor to the underside: with a floor of 2, a free board never lies lower
 * than 5.
 */
const LEAST_STANDOFF = 3

/** The ways in which a board may be turned, and the room that it needs in each of them. */
export function options(
  design: EnclosureDesign,
  board: EnclosureBoardInput,
  margin: number,
  fixedCase: boolean,
): LayoutOption[] {
  const { placement, features, modelBounds } = board
  const { path } = placement
  const { outline, thicknessMm } = features
  const { wall, floor, height, lid, clearance } = design.space
  const allowance = matingAllowance(design)
  // An opening that doesn't follow its board pins the port it names; called without a ref, this
  // tells whether any port is pinned, which fixes the whole board.
  const isPinned = (ref?: string) =>
    design.openings.some(
      (opening) =>
        opening.boardPath === path && opening.followBoard === false && (ref === undefined || opening.ref === ref),
    )
  const fixed = Boolean(placement.locked) || isPinned()
  const parts = enclosureComponents(features)
  const ports = portsOf(design, board)
  const supports = supportsOf(design, board)
  checkScrews(supports, board, fixed ? placement.z - floor : undefined)

  // Posts and screw heads can stand out past the outline: a head of 8 mm about a hole at 3, 3
  // takes the box to -1.
  const rect = boxAround([
    outline,
    ...parts.map(({ bounds }) => bounds),
    ...(modelBounds ? [modelBounds] : []),
    ...supports.map(({ hole, mount }) => square(hole, Math.max(mount.outer, mount.headDiameter ?? 0))),
  ])
  /** What remains of a wall beside an opening. */
  const web = fixedCase ? 0 : wall + allowance
  const wallRect = boxAround([
    rect,
    ...ports.flatMap(({ ref, edge, aperture: { x, y, width } }) => {
      if (isPinned(ref)) return []
      // The margin is kept around boards anyway, so it comes off. An aperture of 24 with a
      // clearance of 0.4, a web of 2 and a margin of 1 needs 12 + 0.4 + 2 - 1 = 13.4 to each side
      // of its centre; a small one may leave the box as it is.
      const half = Math.max(0, width / 2 + enclosureOpeningClearance(design) + web - margin)
      return runsAlongY(edge)
        ? { ...rect, minY: y - half, maxY: y + half }
        : { ...rect, minX: x - half, maxX: x + half }
    }),
  ])

  // The greatest need wins: clearance below parts and model, a web below openings, and posts as
  // long as the screws that enter them. An opening that ends 4.8 below the underside needs 2 + 4.8
  // = 6.8 with a web of 2.
  const standoff = Math.max(
    LEAST_STANDOFF,
    ...parts.flatMap((part) => (part.bottom ? part.heightMm + clearance + allowance : [])),
    clearance + allowance - (modelBounds?.minZ ?? 0),
    ...ports.map((port) => web - portVerticalBounds(design, port, 0, thicknessMm).min),
    ...supports.map(({ mount }) => (mount.screwLength ?? 0) - thicknessMm + allowance),
  )
  const z = fixed ? placement.z : floor + standoff
  const surface = z + thicknessMm
  const top = Math.max(
    surface,
    ...parts.flatMap((part) => (part.bottom ? [] : surface + part.heightMm)),
    ...supports.map(({ mount }) => surface + (mount.headHeight ?? 0)),
    z + (modelBounds?.maxZ ?? 0),
  )

  const isHeld = design.holders?.some(({ boardPath }) => boardPath === path)
  // Heights are those in the case, while x and y stay about the board's origin. A held board also
  // blocks a band around its outline from the floor to the top of the lid.
  const regions: Region[] = [
    region(outline, z, surface),
    ...parts.map(({ bounds, heightMm, bottom }) =>
      bottom ? region(bounds, z - heightMm, z) : region(bounds, surface, surface + heightMm),
    ),
    ...(modelBounds ? [region(modelBounds, z + modelBounds.minZ, z + modelBounds.maxZ)] : []),
    ...supports.flatMap(({ hole, mount: { outer, headDiameter, headHeight } }) => [
      region(square(hole, outer), floor, z),
      ...(headDiameter && headHeight ? [region(square(hole, headDiameter), surface, surface + headHeight)] : []),
    ]),
    ...(isHeld ? [region(grown(outline, HOLDER_BAND + allowance), floor, floor + height + lid)] : []),
  ]

  // A free board may come with any angle, as its own rotation isn't used.
  if (fixed && !isQuarterTurn(placement.rotation)) {
    throw new Error(`Set ${path} to a quarter-turn rotation before locking it for automatic layout.`)
  }
  // Quarter turns keep the area, the aperture widths and the heights, so callers may read those
  // from the first option alone.
  return (fixed ? [placement.rotation] : [0, 90, 180, 270]).map((rotation) => ({
    fixed,
    board,
    rotation,
    rect: rotateRect(rect, rotation),
    wallRect: rotateRect(wallRect, rotation),
    z,
    top,
    obstacleRegions: regions.map((one) => ({ ...one, ...rotateRect(one, rotation) })),
    ports: ports.map((port) => turnedPort(port, rotation)),
  }))
}

/**
 * Turns the place and the edge of a port, but not `wall`, which names a wall of the case. The
 * aperture's centre moves, from 37, 10 to -10, 37 at 90 degrees, while its width runs along the
 * edge and stays the same.
 */
function turnedPort(port: LayoutPort, rotation: number): LayoutPort {
  const { bounds, edge, aperture } = port
  return {
    ...port,
    bounds: rotateRect(bounds, rotation),
    edge: rotatedEdge(edge, rotation),
    aperture: { ...aperture, ...turn(aperture.x, aperture.y, rotation) },
  }
}

/** The external connectors of a board that isn't turned. */
function portsOf(design: EnclosureDesign, { placement: { path }, features }: EnclosureBoardInput): LayoutPort[] {
  return (features.connectors ?? []).flatMap((connector): LayoutPort | [] => {
    const bounds = portBounds(connector)
    if (!bounds || connectorAccess(design, path, connector) === 'internal') return []
    const { ref, heightMm } = connector
    const chosen = portAccessOf(design, path, ref)
    // A face chosen in the design goes before the connector's own edge, and the aperture is worked
    // out for the edge that results.
    const edge = chosen?.face ?? connector.edge
    return {
      ref,
      bounds,
      edge,
      aperture: connectorOpening(connector, edge, chosen?.aperture),
      ...(chosen?.wall && { wall: chosen.wall }),
      ...(chosen?.plug && { reach: chosen.plug.reach }),
      height: heightMm,
      bottom: isOnBottom(features, ref),
    }
  })
}

type Support = ReturnType<typeof supportsOf>[number]

/** The posts below a board, each with its hole. */
function supportsOf(design: EnclosureDesign, { placement, features }: EnclosureBoardInput) {
  return design.mounts.flatMap((mount) => {
    // A mount that names no hole, or one that this board lacks, yields no post, no region and no
    // screw check.
    if (mount.boardPath !== placement.path || !mount.holeId) return []
    const hole = features.holes.find(({ id }) => id === mount.holeId)
    return hole ? { mount, hole } : []
  })
}

/** `postHeight` is that of a board that keeps its place; others are put high enough for their screws. */
function checkScrews(supports: Support[], { placement, features }: EnclosureBoardInput, postHeight?: number): void {
  const { thicknessMm } = features
  for (const {
    mount: { screwLength },
  } of supports) {
    if (screwLength === undefined) continue
    // A screw just as long as the board is thick is refused too, since none of it would enter the
    // post.
    if (screwLength <= thicknessMm) {
      throw new Error(`Choose a longer board screw for ${placement.path}; it must reach below the PCB into its post.`)
    }
    // The screw may end level with the foot of the post: 1.6 of board and 10 of post admit 11.6
    // but not 11.7.
    if (postHeight !== undefined && screwLength > thicknessMm + postHeight) {
      throw new Error(
        `The board screw for ${placement.path} extends below its post. Unlock and raise the board, or choose a shorter screw.`,
      )
    }
  }
}

/**
 * Takes the four sides by name, so that other fields, such as the outline's widthMm, stay out of
 * the region.
 */
const region = ({ minX, minY, maxX, maxY }: Box, minZ: number, maxZ: number): Region => ({
  minX,
  minY,
  maxX,
  maxY,
  minZ,
  maxZ,
})

/**
 * `side` is the full width, half of it to each side of the point.
 */
const square = ({ x, y }: { x: number; y: number }, side: number): Box => ({
  minX: x - side / 2,
  minY: y - side / 2,
  maxX: x + side / 2,
  maxY: y + side / 2,
})
