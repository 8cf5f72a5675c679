import { grown } from '@orvenix/common/polygons'
import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import { enclosureFitsSizeLimit } from '@orvenix/model/enclosure-lid-screws'
import { connectorAccess } from '@orvenix/model/enclosure-ports'
import { listed } from '../case/case-warnings.ts'
import { clashes, type FitQuestion, issue, mm, type NamedRoom, roomOf, type SeenBoard, tooNear } from './issues.ts'

/** Whether boards, parts and obstacles have room in the case. */
export function roomIssues(question: FitQuestion): EnclosureFitIssue[] {
  const { design, boards, clearance } = question
  if (boards.length === 0) {
    return [issue('error', 'no-board', 'Add a board: the case is made around it.'), ...sizeIssues(question)]
  }
  const obstacles = design.obstacles.map(roomOf)
  return [
    ...boards.flatMap((board) => outlineIssues(board)),
    ...boards.flatMap((board) => outside(board, question)),
    ...boards.flatMap((board, index) =>
      boards.slice(index + 1).flatMap((other) => {
        const { found, pair } = clashes(board.rooms, other.rooms, clearance)
        if (found.length === 0) return []
        const message = `${board.path} and ${other.path} are too close: ${pair} need ${mm(clearance)} mm between them.`
        return [issue('error', 'board-collision', message, found)]
      }),
    ),
    ...boards.flatMap((board) =>
      obstacles.flatMap((obstacle) => {
        const { found } = clashes(board.rooms, [obstacle], clearance)
        if (found.length === 0) return []
        const names = listed(found.map(({ name }) => name))
        return [issue('error', 'obstacle', `${board.path}: ${obstacle.name} is in the way of ${names}.`, found)]
      }),
    ),
    ...strayObstacles(question),
    ...sizeIssues(question),
  ]
}

/** What has no part in the case may lie beside it, but then nobody has made room for it. */
function strayObstacles({ design, inner }: FitQuestion): EnclosureFitIssue[] {
  const { floor, height, lid, wall } = design.space
  const whole = { ...grown(inner, wall), minZ: 0, maxZ: floor + height + lid }
  return design.obstacles.map(roomOf).flatMap((room) => {
    const { name, minX, minY, maxX, maxY, minZ, maxZ } = room
    const gaps = [minX - inner.minX, minY - inner.minY, inner.maxX - maxX, inner.maxY - maxY]
    if (Math.min(...gaps, minZ - floor, floor + height - maxZ) > -1e-3) return []
    return tooNear(room, whole, 0)
      ? [issue('error', 'outside-space', `${name} reaches into the case itself. Move it, or enlarge the case.`, [room])]
      : [
          issue('review', 'outside-space', `${name} lies outside the case. If it belongs inside, enlarge the case.`, [
            room,
          ]),
        ]
  })
}

function sizeIssues({ design }: FitQuestion): EnclosureFitIssue[] {
  if (design.mode === 'imported' || enclosureFitsSizeLimit(design)) return []
  const { layoutLimit } = design
  if (!layoutLimit) return [issue('error', 'closure-size', 'The walls are too short for the screws of the lid.')]
  const area = `${mm(layoutLimit.width)} × ${mm(layoutLimit.depth)} mm`
  return [issue('error', 'case-size-limit', `The case is larger than the print area of ${area}.`)]
}

const outlineIssues = ({ path, features, rooms }: SeenBoard) =>
  features.hasOutline
    ? []
    : [issue('review', 'board-geometry', `${path}: the outline on Edge.Cuts isn't closed.`, rooms.slice(0, 1))]

/** Ports may reach into their wall, which has an opening there; all else keeps its distance to walls, floor and lid. */
function outside(board: SeenBoard, { design, inner, clearance }: FitQuestion): EnclosureFitIssue[] {
  const { floor, height } = design.space
  const { fit, placed, path } = board
  const isPort = (ref: string) => {
    const connector = fit.connectors?.find((one) => one.ref === ref)
    return connector !== undefined && connectorAccess(design, path, connector) === 'external'
  }
  let least = Infinity
  /** What would have room if its wall had an opening. */
  const shutIn: string[] = []
  const found = board.rooms.filter((room) => {
    const wall = placed.connectors.find(({ ref }) => ref === room.name)?.edge
    const gaps = {
      minX: room.minX - inner.minX,
      minY: room.minY - inner.minY,
      maxX: inner.maxX - room.maxX,
      maxY: inner.maxY - room.maxY,
    }
    if (wall && isPort(room.name)) gaps[wall] = Infinity
    const free = Math.min(...Object.values(gaps), floor + height - room.maxZ)
    // What is soldered may come near the floor, for nothing moves there.
    const gap = Math.min(free - clearance, room.minZ - floor)
    least = Math.min(least, gap)
    const isTight = gap < -1e-3
    if (isTight && wall && gaps[wall] === free) shutIn.push(room.name)
    return isTight
  })
  if (found.length === 0) return []
  const names = listed(found.map(({ name }: NamedRoom) => (name === 'Board' ? 'the board' : name)))
  const ways = [
    'move the board',
    ...(design.mode === 'generated' ? ['enlarge the case'] : []),
    ...(design.mode === 'imported' && -least < clearance ? ['lower the minimum clearance'] : []),
    ...(shutIn.length > 0 ? [`open the wall before ${listed(shutIn)}`] : []),
  ]
  const message = `${path}: ${mm(-least)} mm more room is needed for ${names}. What helps: ${ways.join(', or ')}.`
  return [issue('error', 'outside-space', message, found)]
}
