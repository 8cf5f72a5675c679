import { child, children, type KicadList, type KicadNode, val } from '@orvenix/common/kicad/tree'
import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import { bounds, inside, type Point } from '@orvenix/common/polygons'
import type { Circuit } from '../circuit.ts'
import type { FootprintLibrary } from '../parts/footprint-library.ts'
import { missingConnections } from '../../pcb/copper/connections.ts'
import type { DesignRules } from '../../pcb/rules.ts'
import { partsByOwnName } from '../../pcb/part-names.ts'
import { boardAreas, type BoardScene, onBoard, type Track, type Via } from '../../pcb/scene.ts'
import { asIfFilled } from '../../pcb/zones/moved-ground.ts'
import { shapeOf } from '../../read.ts'
import type { BoardDraft } from '../../route/board-draft.ts'
import { groupsOf, joinedCopper } from '../../route/joints.ts'
import { finished } from '../../route/work.ts'
import { listed } from './new-troubles.ts'
import { extent } from './part-room.ts'
import { boardRoom } from './taken-room.ts'

const POINTS = new Set(['start', 'mid', 'end', 'xy'])
/** In millimetres: a zone whose corners all lie so near to the board's edges fills it. */
const INSET = 2

/** In millimetres: what a part needs around it for its tracks. */
const AROUND = 3.5

/** Rather wide than high: the longest part lies along the width. */
export async function usualSize({ parts }: Circuit, footprints: FootprintLibrary) {
  const nodes = await Promise.all(parts.map(({ footprint }) => footprints.find(footprint)))
  const sizes = nodes.flatMap((node) => {
    if (!node) return []
    const [left, top, right, bottom] = extent(node, '.Fab', '.Cu')
    return [[right - left, bottom - top].toSorted((a, b) => b - a) as [long: number, short: number]]
  })
  const area = sizes.reduce((sum, [long, short]) => sum + (long + AROUND) * (short + AROUND), 0)
  const most = (side: 0 | 1) => Math.max(...sizes.map((size) => size[side]))
  const width = Math.max(Math.sqrt(area * 1.5), most(0) + 8, 22.5)
  const height = Math.max(area / width, most(1) + 4, 15)
  return { width: Math.ceil(width / 5) * 5, height: Math.ceil(height / 5) * 5 }
}

/**
 * Moves the right and the lower edge of a rectangular board, with the zones that fill it. All else stays, also the copper that is
 * in these zones by now.
 */
export function resized(draft: BoardDraft, size: { width: number; height: number }): BoardDraft {
  const board = draft.scene.root
  const [left, top, right, bottom] = boardRoom(board)
  const [right2, down2] = [left + size.width - right, top + size.height - bottom]
  if (Math.abs(right2) < 0.001 && Math.abs(down2) < 0.001) return draft
  const isAtEdge = ([x = NaN, y = NaN]: readonly number[], reach = 0.01) =>
    [x - left, x - right, y - top, y - bottom].some((far) => Math.abs(far) < reach)
  /** Everything in the right and the lower half moves, so that corners keep their form. */
  const moved = (item: KicadList): KicadList =>
    item.map((entry): KicadNode => {
      if (typeof entry === 'string' || entry[0] === 'filled_polygon') return entry
      if (!POINTS.has(String(entry[0]))) return moved(entry)
      const [x, y] = [Number(entry[1]), Number(entry[2])]
      const at = [x > (left + right) / 2 ? x + right2 : x, y > (top + bottom) / 2 ? y + down2 : y]
      return [String(entry[0]), ...at.map((value) => String(Math.round(value * 1e6) / 1e6))]
    })
  // Older arcs name their middle first.
  const endsOf = (item: KicadNode) => {
    const points = (typeof item === 'string' ? undefined : shapeOf(item))?.points ?? []
    return [points[0], points.at(-1)].flatMap((point) => (point ? [point] : []))
  }
  const edge = board.filter(
    (item): item is KicadList =>
      /^gr_(?:line|arc|rect)$/.test(String(item[0])) &&
      val(child(item as KicadList, 'layer')?.[1]) === OUTLINE_LAYER &&
      endsOf(item).some((place) => isAtEdge(place)),
  )
  if (edge.length === 0 || !edge.flatMap(endsOf).every((place) => isAtEdge(place)))
    throw new Error("The board isn't a rectangle. Change its edge in KiCad.")
  const fills = (zone: KicadList) => {
    const corners = children(child(child(zone, 'polygon') ?? [], 'pts') ?? [], 'xy')
    const places = corners.map(([, x, y]): Point => [Number(x), Number(y)])
    if (places.length === 0 || !places.every((place) => isAtEdge(place, INSET))) return false
    const { minX, minY, maxX, maxY } = bounds([places])
    return [minX - left, right - maxX, minY - top, bottom - maxY].every((far) => far < INSET)
  }
  const following = new Set([...edge, ...children(board, 'zone').filter(fills)])
  return draft.withLists((list) => (following.has(list) ? moved(list) : list))
}

/** Tracks and vias that the edge of a board now cuts off, or whose copper it comes nearer to than this. */
export function cutOff(before: BoardScene, now: BoardScene, clearance?: number): (Track | Via)[] {
  const [wasOn, isOn] = [onBoard(before), onBoard(now)]
  const isCut = (points: readonly (readonly number[])[], size: number) => {
    const reach = clearance === undefined ? 0 : clearance + size / 2
    return points.some(([x = 0, y = 0]) =>
      [0, reach, -reach].some((far) =>
        [
          { x: x + far, y },
          { x, y: y + far },
        ].some((place) => wasOn(place) && !isOn(place)),
      ),
    )
  }
  return [
    ...now.tracks.filter(({ points, width }) => isCut(points, width)),
    ...now.vias.filter(({ x, y, size }) => isCut([[x, y]], size)),
  ]
}

/**
 * A board that became smaller, without the tracks and vias at and beyond its new edge that no part needs: many vias only join
 * filled areas.
 */
export async function withoutCutOff(
  before: BoardScene,
  draft: BoardDraft,
  { edgeClearance }: DesignRules,
): Promise<{ draft: BoardDraft; gone: ReadonlySet<KicadNode> }> {
  const laid = cutOff(before, draft.scene, edgeClearance)
  if (laid.length === 0) return { draft, gone: new Set() }
  const rest = draft.without(new Set(laid.map(({ node }) => node)))
  const [old, now] = [await openNets(draft.scene), await openNets(rest.scene)]
  const needed = new Set([...now].flatMap(([net, count]) => (count > (old.get(net) ?? 0) ? [net] : [])))
  const gone = new Set(laid.flatMap(({ net, node }) => (needed.has(net) ? [] : [node])))
  return { draft: draft.without(gone), gone }
}

/** How many connections each net lacks. */
async function openNets(scene: BoardScene): Promise<Map<string, number>> {
  const { copper, joints } = await finished(joinedCopper(asIfFilled(scene)))
  const counts = new Map<string, number>()
  for (const { net } of await finished(missingConnections(copper, groupsOf(copper, joints)))) {
    counts.set(net, (counts.get(net) ?? 0) + 1)
  }
  return counts
}

/** Refuses an edge that cuts off tracks, vias or cut-outs that were on the board before. */
export function refuseCutOff(
  before: BoardScene,
  now: BoardScene,
  { width, height }: { width: number; height: number },
) {
  const laid = cutOff(before, now)
  const holes = boardAreas(before).flatMap((area) => area.holes)
  const cutHoles = holes.filter(
    (hole) => !boardAreas(now).some(({ edge }) => hole.every((point) => inside(point, edge, false))),
  )
  if (laid.length + cutHoles.length === 0) return
  const nets = [...new Set(laid.map(({ net }) => net || 'no net'))]
  const there = [
    laid.length > 0 && `${laid.length} tracks and vias (${listed(nets)})`,
    cutHoles.length > 0 && `${cutHoles.length} cut-outs of the board`,
  ].filter(Boolean)
  const [wasOn, isOn] = [onBoard(before), onBoard(now)]
  const beyond = [...partsByOwnName(now.parts)].flatMap(([name, part]) => (wasOn(part) && !isOn(part) ? [name] : []))
  const parts = beyond.length > 0 ? ` and leave out ${listed(beyond)}` : ''
  const advice =
    cutHoles.length > 0
      ? 'Choose a size that leaves them whole, or change them in KiCad.'
      : 'With "arrange", pcb_edit moves parts inside and takes away tracks that are in the way, and route_run lays them anew.'
  throw new Error(`With ${width} x ${height} mm, the edge would cut off ${there.join(' and ')}${parts}. ${advice}`)
}
