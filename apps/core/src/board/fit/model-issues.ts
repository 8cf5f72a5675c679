/*
 * Finds collisions that boxes can't show, by intersecting the solids of parts with the solids of
 * the case and with those of other boards. Each part is first moved to its place in the case and
 * sorted by whether its model is usable, missing or not closed. Only usable ones are compared, and
 * the other two groups end up in notes of their own. Between boards, the boxes choose the pairs
 * for which the costlier comparison of solids is made.
 */
import { placePoint } from '@orvenix/common/board-in-case'
import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import type { Manifold, ManifoldToplevel } from 'manifold-3d'
import type { Body } from '../case/body.ts'
import type { Builder, CaseSolids } from '../case/case-solids.ts'
import { listed } from '../case/case-warnings.ts'
import { solidOf } from './existing-case.ts'
import { type FitQuestion, issue, mm, type NamedRoom, type SeenBoard, tooNear } from './issues.ts'

/** The real shapes of parts by their references, for each board by its path. */
export type PartModels = ReadonlyMap<string, ReadonlyMap<string, Body>>

/** In cubic millimetres: what merely touches is no collision. */
const LEAST = 0.05

interface Part {
  room: NamedRoom
  solid: Manifold
}

/** Compares the real shapes of parts with the case, and with those of other boards. */
export function modelIssues(
  library: ManifoldToplevel,
  build: Builder,
  solids: Partial<CaseSolids>,
  { boards, clearance }: FitQuestion,
  models: PartModels,
): EnclosureFitIssue[] {
  // All boards are prepared before any is compared, since each one needs the solids of those after
  // it. That way a pair of boards is looked at once and told under the earlier board.
  const seen = boards.map((board) => ({ board, ...partsOf(library, build, board, models.get(board.path)) }))
  const material = Object.values(solids)
  return seen.flatMap(({ board: { path, rooms }, parts, missing, open }, index) => {
    // An empty list of rooms gives no issue, so the calls below need no conditions of their own.
    const say = (severity: 'error' | 'review', code: string, text: string, at: NamedRoom[]) =>
      at.length > 0 ? [issue(severity, code, `${path}: ${text}`, at)] : []
    const names = (at: NamedRoom[]) => listed(at.map(({ name }) => name))
    // With neither a usable nor an open model, one note at the first room, the board itself,
    // replaces a list of all its parts.
    if (parts.length + open.length === 0) {
      return say('review', 'detailed-unavailable', 'no 3D models of its parts are there to compare.', rooms.slice(0, 1))
    }
    // An overlap of 0.2 × 0.2 × 1 mm is 0.04 mm³ and still passes as touching.
    const inCase = parts.filter(({ solid }) => material.some((one) => build.common(one, solid).volume() > LEAST))
    const hit = inCase.map(({ room }) => room)
    return [
      ...say('error', 'shell-surface', `the 3D models of ${names(hit)} reach into the case.`, hit),
      ...seen.slice(index + 1).flatMap((other) => {
        const near = parts.flatMap((part) =>
          other.parts.filter(({ room }) => tooNear(part.room, room, clearance)).map((next) => ({ part, next })),
        )
        const shared = near.filter(({ part, next }) => build.common(part.solid, next.solid).volume() > LEAST)
        // The search for a gap ends at the clearance, so parts further apart give the clearance
        // itself and pass. With 0.5 mm, a gap of 0.495 passes too, while 0.48 is told. Pairs that
        // intersect are left out, or they would be told twice.
        const close = near.filter((pair) => {
          return !shared.includes(pair) && pair.part.solid.minGap(pair.next.solid, clearance) < clearance - 0.01
        })
        // A part may be in several pairs. The set keeps its room once, which works because each
        // pair holds the same room object.
        const both = (pairs: typeof near) => [...new Set(pairs.flatMap(({ part, next }) => [part.room, next.room]))]
        const [meeting, closeBy] = [both(shared), both(close)]
        const gap = `come nearer than ${mm(clearance)} mm to each other.`
        return [
          ...say('error', 'detailed-collision', `${names(meeting)} intersect (${other.board.path}).`, meeting),
          ...say('review', 'detailed-clearance', `${names(closeBy)} ${gap}`, closeBy),
        ]
      }),
      ...say('review', 'detailed-open', `the 3D models of ${names(open)} have gaps and weren't compared.`, open),
      ...say('review', 'detailed-missing', `${names(missing)} have no 3D model and were checked as boxes.`, missing),
    ]
  })
}

function partsOf(
  library: ManifoldToplevel,
  build: Builder,
  board: SeenBoard,
  models: ReadonlyMap<string, Body> | undefined,
) {
  const parts: Part[] = []
  const [missing, open]: [NamedRoom[], NamedRoom[]] = [[], []]
  const { placement } = board
  // The first room is the board itself, which has no model.
  for (const room of board.rooms.slice(1)) {
    const body = models?.get(room.name)
    // A copy is moved, so the given models stay in the coordinates of their board.
    const placed = body && {
      ...body,
      points: body.points.map(([x, y, z]): [number, number, number] => {
        const at = placePoint(placement, x, y)
        return [at.x, at.y, z + placement.z]
      }),
    }
    // Undefined either without a model or when its surface isn't closed; the body tells the two
    // apart below.
    const solid = placed && solidOf(library, placed)
    if (solid) parts.push({ room, solid: build.kept(solid) })
    else (body ? open : missing).push(room)
  }
  return { parts, missing, open }
}
