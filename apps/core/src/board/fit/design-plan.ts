import { type Box, distanceToBox, grown, type Point } from '@orvenix/common/polygons'
import { type BoardPlacement, type EnclosureDesign, matingAllowance } from '@orvenix/model/enclosure'
import { enclosureOpeningBounds, isWired, portAccessOf, portEnvelopes } from '@orvenix/model/enclosure-ports'
import type { BoardFeatures as FitFeatures } from '@orvenix/model/enclosure-fit'
import { chooseLidScrews } from '@orvenix/model/enclosure-lid-screws'
import type { BoardFeatures, CasedConnector, UprightPart } from '../case/board-features.ts'
import { belowLid, type CasePlan, clipsFor, type Lug } from '../case/case-plan.ts'
import { flatOpening } from '../case/flat-openings.ts'
import { placeBoard, type PlacedBoard } from '../case/placed-board.ts'
import { lipOf, THINNEST } from '../case/shell.ts'
import { spanOf } from '../case/sides.ts'
import { type Post, postsFor, type Rest, restsFor, THINNEST_POST } from '../case/supports.ts'
import { reachesIntoWall, type WallOpening, withSoundWebs } from '../case/wall-openings.ts'
import { planOf } from '../draw/part-boxes.ts'

/** A board of a design, as it is saved now. */
export interface DesignBoard {
  placement: BoardPlacement
  features: BoardFeatures
  fit: FitFeatures
}

/** Thinner walls have no depth for ridges that hold a lid. */
const THIN_WALL = 1.2
/** Around parts beside which the lid reaches down. */
const BESIDE_LID = 0.4

/**
 * The case as somebody has designed it. What the design leaves open is added: posts under the holes of boards that have none,
 * pillars below others, and ways through the lid.
 */
export function planDesign(design: EnclosureDesign, boards: DesignBoard[]): CasePlan {
  const { space, closure } = design
  const placed = boards.map(({ placement, features }) => placeBoard(features, placement))
  const inner: Box = { minX: space.x, minY: space.y, maxX: space.x + space.width, maxY: space.y + space.depth }
  const rim = space.floor + space.height
  const play = matingAllowance(design)
  const laid = boards.map(({ placement }, index) => ({ placement, placed: placed[index]! }))
  const openings = openingsOf(design, laid, inner)
  const designed = postsOf(design, placed)
  const isHeld = (index: number) =>
    design.holders?.some(({ boardPath }) => boardPath === boards[index]?.placement.path) ?? false
  const posts = [
    ...designed,
    ...placed.flatMap((board, index) => {
      const { minX, minY, maxX, maxY } = board.outline
      const hasPosts = designed.some(({ x, y }) => x > minX && x < maxX && y > minY && y < maxY)
      return isHeld(index) || hasPosts ? [] : postsFor(board, placed)
    }),
  ]
  const rests = placed.flatMap((board, index): Rest[] => restsFor(board, isHeld(index) ? [] : posts, placed))
  const flatOpenings = placed.flatMap(({ upright }, index) =>
    upright
      .filter((part) => isReached(design, boards[index]!, part))
      .map((part) => flatOpening(part, inner))
      .filter(({ bounds }) => bounds.minX < bounds.maxX && bounds.minY < bounds.maxY),
  )
  const snap = { snapFit: false }
  const depth = lipOf(snap).depth
  const lidOpenings = flatOpenings.filter(({ bottom }) => !bottom).map(({ bounds }) => bounds)
  const inTheRim = openings.map((opening) => ({ ...opening, toRim: opening.toRim || opening.high > rim - depth }))
  const params: CasePlan['params'] = {
    wallMm: space.wall,
    floorMm: space.floor,
    lidMm: space.lid,
    standoffMm: Math.min(...placed.map(({ z }) => z), space.floor + 3) - space.floor,
    outlineOffsetMm: 0,
    clearanceMm: space.clearance,
    ventPattern: 'none',
    ventFaces: 'lid',
    ...snap,
  }
  return {
    params,
    inner,
    outer: grown(inner, space.wall),
    rim,
    posts,
    rests,
    openings,
    flatOpenings,
    vents: [],
    clips: closure?.kind === 'screws' || space.wall < THIN_WALL ? [] : clipsFor(inner, inTheRim, lidOpenings),
    lugs: lugsOf(design, boards),
    inLidsWay: placed.flatMap((board) =>
      belowLid(board).map(({ room }) => {
        return {
          ...planOf(grown(room, BESIDE_LID + play)),
          minZ: board.z + room.minZ,
          maxZ: board.z + room.maxZ + BESIDE_LID,
        }
      }),
    ),
    notches: placed.flatMap(({ z, below }) =>
      below.map((box) => ({ ...planOf(grown(box, -FLAT_EDGE)), minZ: z - SOLDER, maxZ: z + 1 })),
    ),
    play,
  }
}

/** What is soldered below a board reaches so far down, and is flat at its edge. */
const [SOLDER, FLAT_EDGE] = [3, 0.2]

/** Beside what is soldered below the board, posts are as thick as there is room. */
export const postsOf = ({ mounts, space }: EnclosureDesign, boards: PlacedBoard[]): Post[] =>
  mounts.map(({ x, y, diameter, outer, height }) => ({
    x,
    y,
    hole: diameter,
    diameter: Math.max(diameter + 2 * THINNEST_POST, Math.min(outer, 2 * roomBelow([x, y], boards))),
    screw: '',
    top: space.floor + height,
  }))

/** How far from a place under a board the next thing is soldered. */
export const roomBelow = (place: Point, boards: Pick<PlacedBoard, 'below'>[]): number =>
  Math.min(...boards.flatMap(({ below }) => below.map((box) => distanceToBox(box, ...place)))) - 0.1

/** A board of a design where it lies in the case. */
type LaidBoard = Pick<DesignBoard, 'placement'> & { placed: PlacedBoard }

/** The connector for which an opening is made. */
export const connectorBehind = (
  { boardPath, ref }: EnclosureDesign['openings'][number],
  boards: LaidBoard[],
): CasedConnector | undefined =>
  boards.find(({ placement }) => placement.path === boardPath)?.placed.connectors.find((one) => one.ref === ref)

export function openingsOf(design: EnclosureDesign, boards: LaidBoard[], inner: Box): WallOpening[] {
  const { space, openings } = design
  const rim = space.floor + space.height
  const isInWall = (opening: EnclosureDesign['openings'][number]) => {
    const connector = connectorBehind(opening, boards)
    return connector !== undefined && reachesIntoWall(opening.wall, connector.room, inner)
  }
  return withSoundWebs(
    openings.map((opening) => {
      const high = Math.min(rim, opening.z + opening.height)
      const [first, last] = spanOf(inner, opening.wall)
      return {
        ref: opening.ref ?? opening.name,
        edge: opening.wall,
        from: Math.max(first, opening.offset - opening.width / 2),
        to: Math.min(last, opening.offset + opening.width / 2),
        low: Math.max(space.floor, opening.z),
        high,
        toRim: isInWall(opening) || rim - high < THINNEST,
        isRound: opening.shape === 'rounded',
      }
    }),
  )
}

/** Buttons, lights and plugs from above get a way through the lid, but not where a cable stays in the case. */
function isReached(design: EnclosureDesign, { placement: { path } }: DesignBoard, { ref, kind }: UprightPart) {
  if (kind !== 'connector') return true
  return !isWired(design, path, ref) && portAccessOf(design, path, ref)?.access !== 'internal'
}

/** What the screws of a lid must keep free. */
export const accessBoxes = (design: EnclosureDesign, boards: DesignBoard[]) => [
  ...enclosureOpeningBounds(design),
  ...portEnvelopes(
    design,
    boards.map(({ placement, fit }) => ({ placement, features: fit })),
  ).flatMap(({ plug }) => plug ?? []),
  ...design.obstacles,
]

function lugsOf(design: EnclosureDesign, boards: DesignBoard[]): Lug[] {
  const { closure } = design
  if (closure?.kind !== 'screws') return []
  return chooseLidScrews(design, accessBoxes(design, boards)).points.map(([x, y]) => ({
    x,
    y,
    diameter: closure.bossDiameter,
    pilot: closure.pilotDiameter,
    hole: closure.clearanceDiameter,
    screwLength: closure.screwLength,
  }))
}
