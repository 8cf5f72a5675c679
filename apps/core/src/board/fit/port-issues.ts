import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { cableAssessments } from '@orvenix/model/enclosure-cables'
import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import {
  connectorAccess,
  enclosureOpeningBounds,
  isQuarterTurn,
  isWired,
  portAccessOf,
  portEnvelopes,
  rotatedEdge,
} from '@orvenix/model/enclosure-ports'
import { spanOf } from '../case/sides.ts'
import { connectorBehind } from './design-plan.ts'
import { type FitQuestion, issue, mm, portName, roomOf, type SeenBoard, tooNear } from './issues.ts'

/** What the flattest plugs take with the bend of their cable. */
const PLUG_ROOM = 5
/** Narrower webs between openings break. */
const THINNEST_WEB = 2

/** Whether what is plugged in from outside reaches its port. Of somebody's own case is known what it has `shutIn`. */
export function portIssues(question: FitQuestion, shutIn?: ReadonlySet<string>): EnclosureFitIssue[] {
  const { design, boards } = question
  return [
    ...openingIssues(question),
    ...boards.flatMap((board) => externalPorts(board, design, shutIn)),
    ...plugIssues(question),
    ...cableIssues(question),
    ...crampedPlugs(question),
  ]
}

function cableIssues({ design, boards }: FitQuestion): EnclosureFitIssue[] {
  const inputs = boards.map(({ placement, fit }) => ({ placement, features: fit }))
  return cableAssessments(design, inputs, true).flatMap((cable): EnclosureFitIssue | [] => {
    const { from, to, a, b, length, required, reachable, route, routing } = cable
    const name = `the cable from ${from.ref} to ${to.ref}`
    const ends = boards.flatMap(({ path, rooms }) =>
      rooms.filter((room) => [from, to].some((end) => end.boardPath === path && end.ref === room.name)),
    )
    const say = (severity: 'error' | 'review', code: string, text: string) =>
      issue(severity, code, `${from.boardPath}: ${text}`, ends)
    if (!a || !b) return say('error', 'cable-endpoint', `${name} has lost a connector.`)
    if (route && !route.route) return say('error', 'cable-route-blocked', `${name} finds no free way.`)
    if (!reachable) return say('error', 'cable-length', `${name} needs ${mm(required ?? 0)} mm and has ${mm(length)}.`)
    return routing ? [] : say('review', 'cable-routing', `${name} was measured straight: it has no thickness yet.`)
  })
}

/** Cables between boards: their plugs need some room before connectors that lie flat. */
function crampedPlugs({ design, boards, inner }: FitQuestion): EnclosureFitIssue[] {
  return boards.flatMap(({ path, placed, rooms }) =>
    placed.connectors.flatMap(({ ref, edge }): EnclosureFitIssue | [] => {
      const body = rooms.find(({ name }) => name === ref)
      if (!body || !isWired(design, path, ref)) return []
      const face = body[edge]
      const outwards = edge === 'minX' || edge === 'minY' ? -1 : 1
      const before = { ...body, [edge]: face + outwards * PLUG_ROOM }
      const others = boards.flatMap((other) => (other.path === path ? [] : other.rooms))
      const isOpen = design.openings.some((opening) => opening.boardPath === path && opening.ref === ref)
      const isAtWall = !isOpen && (inner[edge] - face) * outwards < PLUG_ROOM
      const other = others.find((room) => tooNear(before, room, 0))
      if (!isAtWall && !other) return []
      const text = `${path}: the plug of ${ref} needs room for itself and its cable, and there is ${other ? 'another board' : 'a wall'} less than ${PLUG_ROOM} mm before it.`
      return issue('review', 'plug-collision', text, [body])
    }),
  )
}

function openingIssues({ design, boards, inner }: FitQuestion): EnclosureFitIssue[] {
  const { openings, space } = design
  const rooms = enclosureOpeningBounds(design).map(roomOf)
  const [low, high] = [space.floor, space.floor + space.height]
  return openings.flatMap((opening, index) => {
    const { name, wall, offset, width, z, height, followBoard } = opening
    const room = rooms[index]!
    const [first, last] = spanOf(inner, wall)
    // Around a connector as wide as its wall, that is simply open from end to end.
    const connector = followBoard && connectorBehind(opening, boards)
    const [from, to] = connector ? spanOf(connector.room, wall) : [offset - width / 2, offset + width / 2]
    const isOut = from < first - 0.01 || to > last + 0.01 || z + height <= low || z >= high
    const neighbour = openings
      .slice(index + 1)
      .find(
        (other) =>
          other.wall === wall &&
          z < other.z + other.height &&
          other.z < z + height &&
          Math.abs(other.offset - offset) < (width + other.width) / 2 + THINNEST_WEB &&
          Math.abs(other.offset - offset) > (width + other.width) / 2,
      )
    return [
      ...(isOut
        ? [issue('error', 'opening-bounds', `The opening ${name} goes past the end of its wall.`, [room])]
        : []),
      ...(neighbour
        ? [
            issue(
              'review',
              'opening-web',
              `The wall between ${name} and ${neighbour.name} is too thin to print: both become one opening.`,
              [room],
            ),
          ]
        : []),
    ]
  })
}

function externalPorts(
  { path, placement, fit, placed, rooms }: SeenBoard,
  design: EnclosureDesign,
  shutIn: ReadonlySet<string> | undefined,
): EnclosureFitIssue[] {
  return (fit.connectors ?? []).flatMap((connector) => {
    const { ref } = connector
    const chosen = portAccessOf(design, path, ref)
    const isBehindCase = shutIn?.has(portName(path, ref)) ?? false
    const at = rooms.filter(({ name }) => name === ref)
    const say = (severity: 'error' | 'review', code: string, text: string) =>
      issue(severity, code, `${path}: ${text}`, at)
    if (connectorAccess(design, path, connector) === 'internal') {
      const isShutIn = isBehindCase || (design.mode === 'generated' && placed.connectors.some((one) => one.ref === ref))
      return !isShutIn || chosen || isWired(design, path, ref)
        ? []
        : [
            say(
              'review',
              'connector-opening',
              `${ref} looks at a closed wall. Open it if something is plugged in from outside.`,
            ),
          ]
    }
    if (!isQuarterTurn(placement.rotation)) {
      return [say('error', 'port-wall', `${ref} looks at no wall. Turn the board by whole quarters.`)]
    }
    const wall = rotatedEdge(chosen?.face ?? connector.edge, placement.rotation)
    const found: EnclosureFitIssue[] = []
    if (chosen?.wall && chosen.wall !== wall) {
      found.push(say('error', 'port-wall', `${ref} looks at another wall than the one that you prefer.`))
    }
    if (isBehindCase) {
      found.push(
        say('error', 'connector-opening', `${ref} stands behind the material of your case. Match its opening to it.`),
      )
    }
    if (design.mode === 'generated') {
      const opening = design.openings.find((one) => one.boardPath === path && one.ref === ref)
      const body = placed.connectors.find((one) => one.ref === ref)?.way
      const [from, to] = body ? spanOf(body, wall) : [0, 0]
      if (!opening)
        found.push(say('review', 'connector-opening', `${ref} is shut in: the wall before it has no opening.`))
      else if (opening.wall !== wall) found.push(say('error', 'port-wall', `the opening of ${ref} is in another wall.`))
      else if (body && Math.abs(opening.offset - (from + to) / 2) > opening.width / 2) {
        found.push(say('error', 'connector-opening', `${ref} stands beside its opening.`))
      }
    }
    const isKnown = [chosen?.aperture?.evidence, chosen?.plug?.evidence].some((one) => one && one.kind !== 'estimate')
    if (!isKnown && connector.face?.source === 'fabrication-outline') {
      found.push(say('review', 'port-measurements', `the size of ${ref} and its plug is estimated.`))
    }
    return found
  })
}

function plugIssues({ design, boards }: FitQuestion): EnclosureFitIssue[] {
  const inputs = boards.map(({ placement, fit }) => ({ placement, features: fit }))
  const ports = portEnvelopes(design, inputs)
  const plugs = ports.flatMap(({ boardPath, ref, plug }) => (plug ? [{ boardPath, ref, room: roomOf(plug) }] : []))
  const obstacles = design.obstacles.map(roomOf)
  return [
    ...ports.flatMap(({ boardPath, ref, gap, reach }) => {
      const way = gap + design.space.wall
      if (reach === null || reach >= way - 1e-3) return []
      const text = `${boardPath}: the plug of ${ref} reaches ${mm(reach)} mm in, but its port lies ${mm(way)} mm behind the outside.`
      const at = boards.find(({ path }) => path === boardPath)?.rooms.filter(({ name }) => name === ref)
      return [issue('error', 'plug-reach', text, at)]
    }),
    ...plugs.flatMap(({ boardPath, ref, room }, index) => {
      const other = plugs.slice(index + 1).find((one) => tooNear(room, one.room, 0))
      const obstacle = obstacles.find((one) => tooNear(room, one, 0))
      const what = other ? `that of ${other.ref}` : obstacle?.name
      return what
        ? [issue('error', 'plug-collision', `${boardPath}: the plug of ${ref} and ${what} take the same room.`, [room])]
        : []
    }),
  ]
}
