/*
 * Turns one fit issue into targets for review, each with a point and boxes in case coordinates.
 * Valid regions that the issue brings win; otherwise the board whose path the message gives is
 * searched for parts that the message names, and if none is found, its whole plate is the target.
 * The last two ways need that board among the checked ones, so without it the list is empty. Part
 * positions start relative to the board, and worldPoint and worldBounds move them into the case.
 */
import { enclosureComponents, type Placement, placePoint, placeRect } from '@orvenix/common/board-in-case'
import type { Box } from '@orvenix/common/polygons'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { BoardConnector, BoardFeatures, CheckedBoard, EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import { heightOnBoard, isOnBottom, portBounds } from '@orvenix/model/enclosure-ports'
import type { FitReviewTarget } from '../design/designer-state.ts'
import { BOARD_MODEL } from '../scene/model-ids.ts'
import { unlocated } from './issue-codes.ts'
import { fitIssueBoardPath } from './issue-groups.ts'

// Where in the case a fit issue is: at the places that it gives, else at the parts that it names.

type Region = FitReviewTarget['regions'][number]
type Point = FitReviewTarget['point']

export function enclosureReviewTargets(
  issue: EnclosureFitIssue,
  design: EnclosureDesign,
  boards: readonly CheckedBoard[],
): FitReviewTarget[] {
  // These codes get no target even if the issue carries regions.
  if (unlocated.has(issue.code)) return []
  const path = fitIssueBoardPath(
    issue.message,
    design.boards.map((board) => board.path),
  )
  // Empty rather than undefined fields, so that spreading it adds no keys to a target without a
  // board.
  const owner = path === null ? {} : { boardPath: path, modelId: `${BOARD_MODEL}${path}` }
  // Regions that aren't finite or have no volume are dropped; if none is left, the search goes on
  // with the named parts.
  const regions = (issue.regions ?? []).filter(validRegion)
  if (regions.length > 0) {
    return regions.map((region) => ({ kind: 'regions', point: center(region), regions: [region], ...owner }))
  }
  const board = boards.find(({ placement }) => placement.path === path)
  if (path === null || !board) return []
  const { placement, features } = board
  // Skips as many characters as the path has, so that a folder io in it isn't taken for a part
  // called IO.
  const named = namedParts(issue.message.slice(path.length), placement, features)
  if (named.length > 0) return named.map((target) => ({ ...target, ...owner }))
  const plate = worldBounds(placement, features.outline, 0, features.thicknessMm, 'PCB')
  return plate ? [{ kind: 'board', point: center(plate), regions: [plate], ...owner }] : []
}

/** The first of them, with the places of all. */
export function enclosureReviewTarget(...of: Parameters<typeof enclosureReviewTargets>): FitReviewTarget | null {
  // Kind, point and reference come from the first target; just the regions are merged.
  const targets = enclosureReviewTargets(...of)
  const [first] = targets
  return first ? { ...first, regions: targets.flatMap(({ regions }) => regions) } : null
}

function namedParts(message: string, placement: Placement, features: BoardFeatures): FitReviewTarget[] {
  const connectors = (features.connectors ?? []).filter(({ ref }) => mentions(message, ref))
  // A connector may also be listed as a component. It is reported once, as a connector.
  const isConnector = new Set(connectors.map(({ ref }) => ref))
  const parts = enclosureComponents(features).filter(({ ref }) => !isConnector.has(ref) && mentions(message, ref))
  const { thicknessMm } = features
  return [
    ...connectors.map((connector) => connectorTarget(connector, placement, features)),
    ...parts.map(({ ref, bounds, heightMm, bottom }): FitReviewTarget => {
      // Heights count from the board's underside. On a 1.6 mm board, a 5 mm part spans 1.6 to 6.6
      // on top, and -5 to 0 below.
      const region = worldBounds(placement, bounds, bottom ? -heightMm : thicknessMm, heightMm, ref)
      const { x, y } = middle(bounds)
      const point = worldPoint(placement, x, y, bottom ? -heightMm / 2 : thicknessMm + heightMm / 2)
      return { kind: 'component', point, regions: region ? [region] : [], reference: ref }
    }),
  ].filter(({ point }) => point.every(Number.isFinite))
}

/** Points to where it is plugged in. */
function connectorTarget(connector: BoardConnector, placement: Placement, features: BoardFeatures): FitReviewTarget {
  const { ref, edge, face, heightMm } = connector
  const body = portBounds(connector)
  const height = face?.heightMm ?? heightMm
  const z = heightOnBoard(0, features.thicknessMm, face?.centerZ ?? heightMm / 2, isOnBottom(features, ref))
  // Without a usable body, the connector's own position has to do, and the target has no region.
  const { x, y } = body && validRect(body) ? atEdge(body, edge) : connector
  const region = worldBounds(placement, body, z - height / 2, height, ref)
  return {
    kind: 'connector',
    point: worldPoint(placement, x, y, z),
    regions: region ? [region] : [],
    reference: ref,
  }
}

const middle = ({ minX, minY, maxX, maxY }: Box) => ({ x: (minX + maxX) / 2, y: (minY + maxY) / 2 })

/**
 * Keeps the middle along the edge and replaces the other coordinate: a body from 98 to 104 by 57
 * to 63 with edge minX gives x 98, y 60.
 */
const atEdge = (box: Box, edge: BoardConnector['edge']) => ({
  ...middle(box),
  [edge.endsWith('X') ? 'x' : 'y']: box[edge],
})

/** Whether a message names a part. J1 is neither J10 nor J1.2 nor U3-J1. */
export function mentions(message: string, reference: string): boolean {
  // An empty reference would make a pattern that matches almost anywhere.
  if (!reference) return false
  const literal = reference.replaceAll(/[$()*+./?[\\\]^{|}]/g, String.raw`\$&`)
  // A full stop after the name is allowed unless the name goes on behind it, so "J1." at the end
  // of a sentence counts. Case is ignored.
  return new RegExp(String.raw`(?<![\p{L}\p{N}_.\-])${literal}(?![\p{L}\p{N}_\-]|\.[\p{L}\p{N}_\-])`, 'iu').test(
    message,
  )
}

function worldPoint(placement: Placement, x: number, y: number, z: number): Point {
  const placed = placePoint(placement, x, y)
  return [placed.x, placed.y, placement.z + z]
}

/** The room in the case that a box on the board takes; null for none. */
function worldBounds(
  placement: Placement,
  rect: Box | undefined,
  z: number,
  height: number,
  name: string,
): Region | null {
  if (!rect || !validRect(rect)) return null
  const { minX: x, minY: y, maxX, maxY } = placeRect(placement, rect)
  const region = { name, x, y, z: placement.z + z, width: maxX - x, depth: maxY - y, height }
  // A part of height 0 has no region, though its point may still be shown.
  return validRegion(region) ? region : null
}

const center = ({ x, y, z, width, depth, height }: Region): Point => [x + width / 2, y + depth / 2, z + height / 2]

const validRegion = ({ x, y, z, width, depth, height }: Region): boolean =>
  [x, y, z, width, depth, height].every(Number.isFinite) && width > 0 && depth > 0 && height > 0

const validRect = ({ minX, minY, maxX, maxY }: Box): boolean =>
  [minX, minY, maxX, maxY].every(Number.isFinite) && maxX > minX && maxY > minY
