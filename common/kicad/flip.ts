import { decimal, type Pose, pose, setPose, worldPoint } from './pose.ts'
import { child, clone, type KicadList, type KicadNode, q, val } from './tree.ts'

/** Places in the footprint's own coordinates. */
const LOCAL = new Set(['at', 'start', 'mid', 'end', 'center', 'xy', 'offset', 'rect_delta'])
/** What stands in a footprint in those of the board. */
const ON_BOARD = new Set(['zone', 'render_cache'])
/** What isn't drawn. */
const AS_IT_IS = new Set(['model', 'descr', 'tags', 'path', 'sheetname', 'sheetfile', 'net', 'uuid', 'tstamp'])

/**
 * A footprint on the other side of its board, in its place: turned over from top to bottom, as KiCad does it. `opposite` has the
 * layers that the board calls otherwise than KiCad does, each with the one on the other side.
 */
export function flipped(
  node: KicadList,
  version: number,
  opposite: ReadonlyMap<string, string> = new Map(),
): KicadList {
  const from = pose(node)
  const to: Pose = { ...from, angle: from.angle === 0 ? 0 : 360 - from.angle }
  const turned = turnOver(clone(node), { from, to, isOnBoard: false, opposite }, true)
  setPose(turned, to, version, 6)
  return turned
}

/** A footprint as a library keeps it, turned over for a part on the back. */
export function mirrorBack(node: KicadList): KicadList {
  const origin = { x: 0, y: 0, angle: 0 }
  return turnOver(node, { from: origin, to: origin, isOnBoard: false, opposite: new Map() }, true)
}

interface Turn {
  from: Pose
  to: Pose
  isOnBoard: boolean
  opposite: ReadonlyMap<string, string>
}

function turnOver(list: KicadList, turn: Turn, isRoot = false): KicadList {
  const head = String(list[0])
  if (AS_IT_IS.has(head)) return list
  if (LOCAL.has(head)) return turnPlace(list, turn, head)
  if (head === 'layer' || head === 'layers')
    return [head, ...list.slice(1).map((layer) => otherSide(layer, turn.opposite))]
  if (head === 'justify') return turnText(list)
  if (head === 'angle') return [head, decimal(-Number(list[1]))]
  if (head === 'chamfer') return list.map((corner) => (typeof corner === 'string' ? otherEdge(corner) : corner))
  const inner = { ...turn, isOnBoard: turn.isOnBoard || ON_BOARD.has(head) }
  const items = list.map((item): KicadNode =>
    // The footprint's own place is set apart.
    typeof item === 'string' || (isRoot && ['at', 'transform'].includes(String(item[0])))
      ? item
      : turnOver(item, inner),
  )
  // Texts on the back are written in mirror writing, also where nothing was said of their sides.
  if (head === 'effects' && !child(items, 'justify')) items.push(['justify', 'mirror'])
  return items
}

function turnPlace(list: KicadList, { from, to, isOnBoard }: Turn, head: string): KicadList {
  const [x, y] = [Number(list[1]), Number(list[2])]
  if (isOnBoard) {
    const [right, down] = worldPoint({ x: 0, y: 0, angle: -from.angle }, x - from.x, y - from.y)
    return [head, ...worldPoint(to, right, -down).map((value) => decimal(value, 6)), ...list.slice(3)]
  }
  const rest = list.slice(3)
  // Angles count from the board's edge: the part's own is in them.
  const angle =
    head === 'at' && typeof rest[0] === 'string' && !Number.isNaN(Number(rest[0])) ? Number(rest[0]) : undefined
  const turned = (((to.angle - (angle ?? 0) + from.angle) % 360) + 360) % 360
  const more = head === 'at' && (angle !== undefined || turned !== 0) ? [decimal(turned)] : []
  return [head, decimal(x, 6), decimal(-y, 6), ...more, ...(angle === undefined ? rest : rest.slice(1))]
}

function otherSide(layer: KicadNode, opposite: ReadonlyMap<string, string>): KicadNode {
  const name = val(layer)
  const usual = name.startsWith('F.') ? `B.${name.slice(2)}` : name.startsWith('B.') ? `F.${name.slice(2)}` : name
  const other = opposite.get(name) ?? usual
  return other === name ? layer : q(other)
}

const turnText = (justify: KicadList): KicadList =>
  justify.includes('mirror') ? justify.filter((item) => item !== 'mirror') : [...justify, 'mirror']

const otherEdge = (corner: string) =>
  corner.startsWith('top_')
    ? `bottom_${corner.slice(4)}`
    : corner.startsWith('bottom_')
      ? `top_${corner.slice(7)}`
      : corner
