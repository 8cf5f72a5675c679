import { randomUUID } from 'node:crypto'
import { decimal } from '@orvenix/common/kicad/pose'
import { child, type KicadList, type KicadNode, q, val } from '@orvenix/common/kicad/tree'
import { edges, encloses, joinPieces, pointDistance, type Point, type Polygon, turning } from '@orvenix/common/polygons'
import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import { settledBoard } from '../circuit/board/settled-board.ts'
import { designRules } from '../pcb/rules.ts'
import type { BoardScene } from '../pcb/scene.ts'
import { shapeOf } from '../read.ts'
import { BoardDraft } from '../route/board-draft.ts'
import { closedWay } from '../shapes.ts'

/** A new edge around a board, or a round hole through it. */
export type OutlineEdit = { outline: { x: number; y: number }[] } | { holes: Hole[] }

interface Hole {
  x: number
  y: number
  diameter: number
}

/**
 * Cut-outs, parts and tracks stay where they are; the filled areas keep away from the new edges. The notes tell what has become
 * worse by them.
 */
export async function withOutlineEdit(
  text: string,
  edit: OutlineEdit,
  settings: unknown,
): Promise<{ text: string; notes: string[] }> {
  const given = BoardDraft.of(text)
  const { scene } = given
  const { outline } = scene
  const replaced = 'outline' in edit ? outerEdge(scene) : new Set<KicadNode>()
  if ('holes' in edit && !edit.holes.every((hole) => liesOn(outline.loops, hole))) {
    throw new Error('The hole would not lie inside the board. Choose a place with board all around it.')
  }
  const drawn =
    'outline' in edit
      ? edit.outline.map((from, index) => line(from, edit.outline[(index + 1) % edit.outline.length]!))
      : edit.holes.map(circle)
  const draft = given.withLists((list) => (replaced.has(list) ? undefined : list), drawn)
  return settledBoard(scene, draft, designRules(scene.root, settings), { edge: true })
}

/** Across an edge, a circle would be no hole but leave the board without a closed outline; beside it, a second board. */
function liesOn(loops: Polygon[], { x, y, diameter }: Hole): boolean {
  const isOnBoard = loops.filter((loop) => encloses(loop, [x, y])).length % 2 === 1
  return isOnBoard && loops.flatMap(edges).every(([a, b]) => pointDistance([x, y], a, b) > diameter / 2)
}

/** In millimetres: lines whose ends lie closer to each other go on in each other. */
const JOINED = 0.01

/** What draws the board's own edge, and none of its cut-outs. */
function outerEdge({ root, outline }: BoardScene): Set<KicadNode> {
  const drawn = new Map(
    root.flatMap((item): [KicadNode, Point[]][] => {
      if (typeof item === 'string' || val(child(item, 'layer')?.[1]) !== OUTLINE_LAYER) return []
      const shape = shapeOf(item)
      return shape && shape.points.length > 0 ? [[item, closedWay(shape)]] : []
    }),
  )
  const [outer, ...inner] = outline.loops.toSorted((a, b) => Math.abs(turning(b)) - Math.abs(turning(a)))
  // Where the edge is open, all that is closed is a cut-out.
  const cutouts = outer ? inner : joinPieces([...drawn.values()]).loops
  const isEdge = (points: Point[]) => {
    const toCutout = Math.min(...cutouts.map((loop) => distance(points, loop)))
    return outer ? distance(points, outer) <= toCutout : toCutout > JOINED
  }
  return new Set([...drawn].flatMap(([item, points]) => (isEdge(points) ? [item] : [])))
}

/** How far the first point of a line lies from the nearest corner of a loop. */
const distance = ([first = [0, 0]]: Point[], loop: Polygon) =>
  Math.min(...loop.map(([x, y]) => Math.hypot(x - first[0], y - first[1])))

const STYLE: KicadNode[] = [
  ['stroke', ['width', '0.1'], ['type', 'solid']],
  ['layer', q(OUTLINE_LAYER)],
]

const place = (name: string, { x, y }: { x: number; y: number }): KicadList => [name, decimal(x, 6), decimal(y, 6)]

const line = (from: { x: number; y: number }, to: { x: number; y: number }): KicadList => [
  'gr_line',
  place('start', from),
  place('end', to),
  ...STYLE,
  ['uuid', q(randomUUID())],
]

const circle = ({ x, y, diameter }: Hole): KicadList => [
  'gr_circle',
  place('center', { x, y }),
  place('end', { x: x + diameter / 2, y }),
  ...STYLE.slice(0, 1),
  ['fill', 'no'],
  ...STYLE.slice(1),
  ['uuid', q(randomUUID())],
]
