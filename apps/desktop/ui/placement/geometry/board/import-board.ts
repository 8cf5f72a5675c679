import { outlineContours, partFromNode } from '@orvenix/common/kicad/footprint'
import { worldPoint } from '@orvenix/common/kicad/pose'
import { child, children, parse, val, type KicadList } from '@orvenix/common/kicad/tree'
import { circleThrough, sweep, type Point } from '@orvenix/common/polygons'
import { worldBounds } from '../collisions/parts.ts'
import type { BoardRectangle, PlacementPart, PlacementSession } from './session.ts'

/** What is written anew for parts that have moved, or has to be drawn anew around them. */
const WITH_PARTS = new Set(['footprint', 'segment', 'arc', 'via', 'zone', 'group', 'generated'])
const NO_PARTS = 'No footprints found. Legacy module boards are not supported.'
const SAVE_ANEW = ' Save the board once in KiCad 6 or later to arrange it here.'
/** Room around the parts of a board that has no outline. */
const AROUND_PARTS = 3

export function importBoard(text: string, fileName = 'board.kicad_pcb'): PlacementSession {
  const board = parse(text)
  if (board[0] !== 'kicad_pcb') throw new Error('Open a .kicad_pcb board, or a saved Vurodizav Odi JSON.')
  const parts = children(board, 'footprint').map(partFromNode)
  if (parts.length === 0) throw new Error(children(board, 'module').length > 0 ? NO_PARTS + SAVE_ANEW : NO_PARTS)
  const outline = board.filter(isOutline)
  // Some connectors bring the edge into which they are set: the board's own lines close only with theirs.
  if (outlineContours(outline).open > 0) outline.push(...parts.flatMap(edgeOnBoard))
  const drawn = outline.flatMap(outlinePoints)
  return {
    schema: 'placement-lab/v5',
    name: fileName.replace(/\.[^.]+$/, ''),
    root: withoutParts(board),
    parts,
    board: rectangleAround(drawn.length > 0 ? drawn : cornersOf(parts)),
    outline,
    outlineInferred: outline.length === 0,
    resized: false,
    clearance: 0,
    edgeClearance: 0,
    spacingGuidelines: { enabled: false, courtyard: 0, edge: 0 },
  }
}

export const isOutline = (item: KicadList | string): item is KicadList =>
  typeof item !== 'string' && val(child(item, 'layer')?.[1]) === 'Edge.Cuts'

/** The lines with which a part completes the board's outline. */
export const edgeOfBoard = ({ completesEdge, node }: PlacementPart): KicadList[] =>
  completesEdge ? node.filter(isOutline) : []

function edgeOnBoard(part: PlacementPart): KicadList[] {
  const placed = (item: KicadList): KicadList =>
    item.map((entry) => {
      if (typeof entry === 'string' || !PLACES.has(String(entry[0]))) return entry
      return [entry[0]!, ...worldPoint(part, Number(entry[1]), Number(entry[2])).map(String)]
    })
  return edgeOfBoard(part).map(placed)
}

const PLACES = new Set(['start', 'mid', 'end', 'center'])

export const withoutParts = (board: KicadList): KicadList =>
  board.filter((item) => typeof item === 'string' || !WITH_PARTS.has(String(item[0])))

/** A place that is no number makes a rectangle of none, which is refused. */
function rectangleAround(points: Point[]): BoardRectangle {
  const extreme = (of: typeof Math.min, axis: 0 | 1) =>
    points.reduce((value, point) => of(value, point[axis]), points[0]![axis])
  const [x, y] = [extreme(Math.min, 0), extreme(Math.min, 1)]
  return { x, y, w: Math.max(1, extreme(Math.max, 0) - x), h: Math.max(1, extreme(Math.max, 1) - y) }
}

function cornersOf(parts: PlacementPart[]): Point[] {
  return parts.map(worldBounds).flatMap(({ minX, minY, maxX, maxY }): Point[] => [
    [minX - AROUND_PARTS, minY - AROUND_PARTS],
    [maxX + AROUND_PARTS, maxY + AROUND_PARTS],
  ])
}

/** Points between which an item of the outline lies. Texts and dimensions on that layer have none. */
function outlinePoints(item: KicadList): Point[] {
  const at = (head: string) => pointsOf(child(item, head))
  switch (item[0]) {
    case 'gr_circle': {
      const [[x, y] = [0, 0]] = at('center')
      const [end = [0, 0]] = at('end')
      const radius = Math.hypot(end[0] - x, end[1] - y)
      return [
        [x - radius, y - radius],
        [x + radius, y + radius],
      ]
    }
    case 'gr_arc':
      return arcPoints(item)
    case 'gr_poly':
    case 'gr_curve':
      return (child(item, 'pts') ?? []).flatMap((point) => {
        if (typeof point === 'string') return []
        return point[0] === 'arc' ? arcPoints(point) : pointsOf(point)
      })
    default:
      return [...at('start'), ...at('end')]
  }
}

const pointsOf = (list: KicadList | undefined): Point[] => (list ? [[Number(list[1] ?? 0), Number(list[2] ?? 0)]] : [])

/** Close enough to tell how far an arc reaches. */
function arcPoints(item: KicadList): Point[] {
  const [start = [0, 0], mid = [0, 0], end = [0, 0]] = ['start', 'mid', 'end'].flatMap((head) =>
    pointsOf(child(item, head)),
  )
  const centre = circleThrough(start, mid, end)
  if (!centre) return [start, mid, end]
  const angle = sweep(centre, start, mid, end)
  const count = Math.max(12, Math.ceil(16 * Math.abs(angle)))
  const [x, y] = [start[0] - centre[0], start[1] - centre[1]]
  return Array.from({ length: count + 1 }, (_, index) => {
    const [cos, sin] = [Math.cos((angle * index) / count), Math.sin((angle * index) / count)]
    return [centre[0] + x * cos - y * sin, centre[1] + x * sin + y * cos]
  })
}
