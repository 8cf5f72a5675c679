import type { AssemblyNode, AssemblyScene } from '../../../data/inspections/assembly.ts'
import type { DrawingBox, Point, Rect } from '../../drawings/viewer/svg-geometry.ts'

/** Of the viewport, in pixels. */
export interface Size {
  width: number
  height: number
}

export const clamp = (value: number, low: number, high: number): number => Math.max(low, Math.min(high, value))

export const shortened = (value: string, length = 25): string =>
  value.length > length ? `${value.slice(0, length - 1)}…` : value

/** The smallest box of the aspect around the bounds. */
export function fitBox(bounds: DrawingBox, aspect: number): DrawingBox {
  const width = Math.max(bounds.width, bounds.height * aspect)
  const height = width / aspect
  return {
    x: bounds.x + (bounds.width - width) / 2,
    y: bounds.y + (bounds.height - height) / 2,
    width,
    height,
  }
}

const FURTHEST = 1_000_000

/** A place on the map as it is saved: to a tenth, and no further out than a saved place may lie. */
export const mapCoordinate = (value: number): number => clamp(Math.round(value * 10) / 10, -FURTHEST, FURTHEST)

/** The board that lies next in the direction of an arrow key, one straight ahead before one to the side. */
export function nextBoard(
  nodes: readonly AssemblyNode[],
  from: AssemblyNode,
  { x, y }: Point,
): AssemblyNode | undefined {
  let nearest: AssemblyNode | undefined
  let least = Infinity
  for (const node of nodes) {
    const [across, down] = [node.x - from.x, node.y - from.y]
    const ahead = across * x + down * y
    if (ahead <= 0) continue
    const distance = ahead + 2 * Math.abs(across * y + down * x)
    if (distance >= least) continue
    least = distance
    nearest = node
  }
  return nearest
}

type Side = 'left' | 'right' | 'top' | 'bottom'

/** A connection as it is drawn: the path, and the points at which it leaves one card and reaches the other. */
export interface LinkShape {
  path: string
  start: Point
  end: Point
}

interface LinkEnd {
  node: AssemblyNode
  other: AssemblyNode
  side: Side
  point: Point
}

/** From a card to the middle of a connection's port. */
const PORT_GAP = 6

/**
 * The connections of a map. Those that leave a card at the same side share it, in the order in which they arrive. One that
 * would run behind a card of the same row or column goes round it.
 */
export function linkShapes({ nodes, links }: Pick<AssemblyScene, 'nodes' | 'links'>): LinkShape[] {
  const pairs = links.map(({ a, b }): [LinkEnd, LinkEnd] => {
    const [sideA, sideB] = sidesOf(a, b, nodes)
    return [
      { node: a, other: b, side: sideA, point: a },
      { node: b, other: a, side: sideB, point: b },
    ]
  })
  const edges = new Map<string, LinkEnd[]>()
  for (const end of pairs.flat()) {
    const key = `${end.side} ${end.node.instance.id}`
    const edge = edges.get(key)
    if (edge) edge.push(end)
    else edges.set(key, [end])
  }
  for (const ends of edges.values()) {
    const along = isUpright(ends[0]!.side) ? 'y' : 'x'
    ends.sort((a, b) => a.other[along] - b.other[along])
    for (const [index, end] of ends.entries()) end.point = portPoint(end, (index + 1) / (ends.length + 1))
  }
  return pairs.map(([a, b]) => ({ path: curve(a, b), start: a.point, end: b.point }))
}

const isUpright = (side: Side): boolean => side === 'left' || side === 'right'

function sidesOf(a: AssemblyNode, b: AssemblyNode, nodes: readonly AssemblyNode[]): [Side, Side] {
  if (a === b) return ['right', 'right']
  const isCovered = (along: 'x' | 'y', aside: 'x' | 'y', breadth: 'width' | 'height') => {
    const half = a[breadth] / 2
    if (Math.abs(a[aside] - b[aside]) >= 2 * half) return false // no card reaches both
    const [low, high] = [Math.min(a[along], b[along]), Math.max(a[along], b[along])]
    return nodes.some(
      (node) =>
        node[along] > low &&
        node[along] < high &&
        Math.abs(node[aside] - a[aside]) < half &&
        Math.abs(node[aside] - b[aside]) < half,
    )
  }
  if (isCovered('x', 'y', 'height')) return ['bottom', 'bottom']
  if (isCovered('y', 'x', 'width')) return ['right', 'right']
  const across = Math.max(b.x - a.x - a.width, a.x - b.x - b.width)
  const down = Math.max(b.y - a.y - a.height, a.y - b.y - b.height)
  if (down > across) return b.y > a.y ? ['bottom', 'top'] : ['top', 'bottom']
  return b.x > a.x ? ['right', 'left'] : ['left', 'right']
}

function portPoint({ node: { x, y, width, height }, side }: LinkEnd, share: number): Point {
  switch (side) {
    case 'left':
      return { x: x - PORT_GAP, y: y + height * share }
    case 'right':
      return { x: x + width + PORT_GAP, y: y + height * share }
    case 'top':
      return { x: x + width * share, y: y - PORT_GAP }
    case 'bottom':
      return { x: x + width * share, y: y + height + PORT_GAP }
  }
}

const OUTWARD: Record<Side, Point> = {
  left: { x: -1, y: 0 },
  right: { x: 1, y: 0 },
  top: { x: 0, y: -1 },
  bottom: { x: 0, y: 1 },
}

/** How far a connection bends out that goes round a card: it stays between two rows. */
const DETOUR = 28

function curve(a: LinkEnd, b: LinkEnd): string {
  const span = isUpright(a.side) ? b.point.x - a.point.x : b.point.y - a.point.y
  const bend = a.side === b.side ? DETOUR : Math.abs(span) / 2
  const handle = ({ side, point }: LinkEnd) => pair(point.x + OUTWARD[side].x * bend, point.y + OUTWARD[side].y * bend)
  return `M${pair(a.point.x, a.point.y)}C${handle(a)} ${handle(b)} ${pair(b.point.x, b.point.y)}`
}

const pair = (x: number, y: number) => `${Math.round(x * 10) / 10},${Math.round(y * 10) / 10}`

/** Where the tools of the selection stand over the map, in pixels from its upper left corner. */
export interface ToolsPlace {
  left: number
  top: number
  maxWidth: number
}

const SIDE_GAP = 16
const TARGET_GAP = 12
/** Above a card that lies further down, else below it. */
const ROOM_ABOVE = 170
/** For the tools that stand at the foot of the map. */
const FOOT = 90
const USUAL_TOP = 184
const USUAL_HEADING = 158

export function toolsPlace(
  host: Rect,
  bar: Size,
  target: Rect | null | undefined,
  heading: Rect | null | undefined,
): ToolsPlace {
  const maxWidth = host.width - 2 * SIDE_GAP
  const width = Math.min(bar.width, maxWidth)
  const centre = target ? target.left - host.left + target.width / 2 : host.width / 2
  const wanted = !target
    ? USUAL_TOP
    : target.top - host.top > ROOM_ABOVE
      ? target.top - host.top - bar.height - TARGET_GAP
      : target.top + target.height - host.top + TARGET_GAP
  const highest = (heading ? heading.top + heading.height - host.top : USUAL_HEADING) + TARGET_GAP
  return {
    maxWidth,
    left: Math.max(SIDE_GAP, Math.min(centre - width / 2, host.width - width - SIDE_GAP)),
    top: Math.max(highest, Math.min(wanted, host.height - bar.height - FOOT)),
  }
}
