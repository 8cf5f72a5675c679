import { grown } from '@orvenix/common/polygons'
import type { BoardCase } from '@orvenix/model/board-case'
import type { CasedConnector } from './board-features.ts'
import { beyondReach } from './case-warnings.ts'
import { beyond, mm, PLAY } from './misfit-lengths.ts'
import type { PlacedBoard } from './placed-board.ts'
import { spanOf, WALL_NAMES } from './sides.ts'

type Opening = BoardCase['openings'][number]

/** What of a board is no longer reached through the openings of its case. */
export const missedOpenings = (made: BoardCase, board: PlacedBoard): string[] => [
  ...board.connectors.flatMap((connector) => missedInWall(made, connector, board.z) ?? []),
  ...board.unreached
    .filter(({ why }) => why === 'askew')
    .map(({ ref }) => `${ref} looks out at a slant, at no opening.`),
  ...missedInPlates(made, board),
]

/** The opening is made for a plug, which needs more room than what it goes into. */
function missedInWall({ openings, params, inside }: BoardCase, connector: CasedConnector, z: number) {
  const { ref, edge, way, room } = connector
  const [from, to] = spanOf(way, edge)
  const middle = (from + to) / 2
  const here = openings.filter((one) => one.edge === edge)
  const own = here.find((one) => one.ref === ref) ?? here.find((one) => one.from < middle && middle < one.to)
  if (!own) return `There is no opening for ${ref}.`
  const free = joinedWith(own, here)
  const heights = heightsBetween(from, to, here)
  const missing = lacking({
    'beside it': Math.max(free.from - from, to - free.to),
    'above it': z + way.maxZ - Math.min(...heights.map(({ high }) => high)),
    'below it': Math.max(...heights.map(({ low }) => low)) - Math.max(params.floorMm, z + way.minZ),
  })
  if (missing) return `${ref} no longer lies behind its opening: its plug lacks ${missing}.`
  if (!inside) return undefined
  const inWall = edge.startsWith('min') ? inside.room[edge] - room[edge] : room[edge] - inside.room[edge]
  if (own.toRim === false && inWall > PLAY) {
    return `${ref} stands ${mm(inWall)} in the ${WALL_NAMES[edge]} wall, which is closed above it.`
  }
  const tooFar = beyondReach(connector, grown(inside.room, params.wallMm))
  return tooFar > PLAY ? `${ref} lies ${mm(tooFar)} too far behind the wall for most plugs.` : undefined
}

/** From where to where a wall is open: openings that touch are one. */
function joinedWith(own: Opening, openings: Opening[]): Pick<Opening, 'from' | 'to'> {
  let { from, to } = own
  for (const next of [...openings, ...openings.toReversed()]) {
    if (next.from > to + PLAY || next.to < from - PLAY) continue
    from = Math.min(from, next.from)
    to = Math.max(to, next.to)
  }
  return { from, to }
}

/** How low and how high a wall is open along a part of it, wherever it is open there at all. */
function heightsBetween(from: number, to: number, openings: Opening[]): Pick<Opening, 'low' | 'high'>[] {
  const ends = [from, to, ...openings.flatMap((one) => [one.from, one.to])]
  const places = ends.filter((at) => at >= from && at <= to).toSorted((a, b) => a - b)
  return places.flatMap((start, index) => {
    const end = places[index + 1] ?? start
    const open = openings.filter((one) => one.from <= start && one.to >= end)
    if (end - start <= PLAY || open.length === 0) return []
    return [{ low: Math.min(...open.map(({ low }) => low)), high: Math.max(...open.map(({ high }) => high)) }]
  })
}

/** Through lid and floor. Cases of early versions have no such openings. */
const missedInPlates = ({ flatOpenings }: BoardCase, { upright }: PlacedBoard): string[] =>
  (flatOpenings ? upright : []).flatMap(({ ref, room, bottom }) => {
    const { bounds } = flatOpenings?.find((one) => one.ref === ref && one.bottom === bottom) ?? {}
    if (!bounds) return [`There is no opening for ${ref}.`]
    const missing = lacking({ 'beside it': beyond(room, bounds) })
    return missing ? [`${ref} no longer lies behind its opening: it lacks ${missing}.`] : []
  })

/** What is missing around something, in words; nothing where it has room. */
function lacking(around: Record<string, number>): string | undefined {
  const missing = Object.entries(around).filter(([, by]) => by > PLAY)
  return missing.length > 0 ? missing.map(([where, by]) => `${mm(by)} ${where}`).join(' and ') : undefined
}
