import {
  arc,
  boardOutline,
  bounds,
  circle,
  curve,
  joinPieces,
  rect,
  type Box,
  type Outline,
  type Point,
  type Polygon,
} from '../polygons.ts'
import { pose, transform, type Pose } from './pose.ts'
import { child, children, num, q, val, type KicadList } from './tree.ts'

export interface FootprintPad {
  number: string
  /** smd, thru_hole, np_thru_hole or connect. */
  type: string
  /** rect, roundrect, circle, oval, trapezoid or custom. */
  shape: string
  x: number
  y: number
  /** Relative to the footprint. */
  angle: number
  w: number
  h: number
  /** NaN for a slot. */
  drill: number
  net: string
  /** How far other copper has to keep away, where the pad or its footprint asks for more than the board does; else 0. */
  clearance: number
  node: KicadList
}

export interface FootprintShape {
  type: string
  layer: string
  /** The centre of a circle, whose `end` is a point on it. */
  start: Point
  end: Point
  mid: Point
  points: Point[]
}

/** What stands in a footprint, in its own coordinates. */
export interface FootprintGeometry {
  pads: FootprintPad[]
  shapes: FootprintShape[]
  /** The room that the part takes. */
  contours: Polygon[]
  /** On which side each courtyard takes it: a switch can have its pads on one, itself on the other. */
  contourSides?: ('F' | 'B')[]
  geometrySource: 'courtyard' | 'incomplete courtyard; fallback' | 'fabrication/pad fallback'
  bounds: Box
}

export interface FootprintPart extends Pose, FootprintGeometry {
  id: string
  ref: string
  value: string
  /** Library and name. */
  footprint: string
  /** The angle at which pads and texts were read. */
  originalAngle: number
  side: 'F' | 'B'
  locked: boolean
  node: KicadList
}

const SHAPES = new Set(['fp_line', 'fp_rect', 'fp_circle', 'fp_poly', 'fp_arc'])

export function partFromNode(node: KicadList, index: number): FootprintPart {
  const at = pose(node)
  return {
    id: String(index),
    ref: namedText(node, 'Reference') || `FP${index + 1}`,
    value: namedText(node, 'Value'),
    footprint: val(node[1]),
    ...at,
    originalAngle: at.angle,
    side: layerOf(node).startsWith('B.') ? 'B' : 'F',
    locked: isLocked(node),
    node,
    ...geometry(node),
  }
}

export const isLocked = (node: KicadList): boolean =>
  node.includes('locked') || val(child(node, 'locked')?.[1]) === 'yes'

/** A property's text, or that of the `fp_text` which older files have in its place. */
export function namedText(node: KicadList, name: 'Reference' | 'Value'): string {
  const property = children(node, 'property').find((entry) => val(entry[1]) === name)
  return val(property?.[2]) || val(children(node, 'fp_text').find((entry) => entry[1] === name.toLowerCase())?.[2])
}

/** Writes a part's reference or value wherever the footprint has it. */
export function setNamedText(node: KicadList, name: 'Reference' | 'Value', text: string): void {
  const property = children(node, 'property').find((entry) => val(entry[1]) === name)
  const older = children(node, 'fp_text').find((entry) => entry[1] === name.toLowerCase())
  if (property) property[2] = q(text)
  if (older) older[2] = q(text)
  if (!property && !older) node.push(['property', q(name), q(text)])
}

export function geometry(node: KicadList): FootprintGeometry {
  const { angle } = pose(node)
  const clearance = num(node, 'clearance')
  const pads = children(node, 'pad').map((pad) => footprintPad(pad, angle, clearance))
  const shapes = node.filter((item): item is KicadList => SHAPES.has(String(item[0]))).map(footprintShape)
  const room = footprintContours(node, pads, fallbackBox(pads, shapes))
  return { pads, shapes, ...room, bounds: bounds(room.contours) }
}

function footprintPad(node: KicadList, footprintAngle: number, footprintClearance: number): FootprintPad {
  return {
    number: val(node[1]),
    type: val(node[2]),
    shape: val(node[3]),
    x: num(node, 'at'),
    y: num(node, 'at', 2),
    angle: num(node, 'at', 3) - footprintAngle,
    w: num(node, 'size', 1, 1),
    h: num(node, 'size', 2, 1),
    drill: num(node, 'drill'),
    net: val(child(node, 'net')?.at(-1)),
    clearance: num(node, 'clearance', 1, footprintClearance),
    node,
  }
}

function footprintShape(node: KicadList): FootprintShape {
  const type = String(node[0])
  return {
    type,
    layer: layerOf(node),
    start: pointOf(node, type === 'fp_circle' ? 'center' : 'start'),
    end: pointOf(node, 'end'),
    mid: pointOf(node, 'mid'),
    points: polyPoints(node),
  }
}

/** The pads that can carry a net. */
export function electricalPads(node: KicadList): KicadList[] {
  return children(node, 'pad').filter((pad) => pad[2] !== 'np_thru_hole' && val(pad[1]) !== '')
}

/** The box of the courtyard or else of the fabrication drawing, with all pads. */
function fallbackBox(pads: FootprintPad[], shapes: FootprintShape[]): Box {
  const courtyard = shapes.filter((shape) => shape.layer.endsWith('CrtYd'))
  const drawn = courtyard.length > 0 ? courtyard : shapes.filter((shape) => shape.layer.endsWith('Fab'))
  const points = drawn.flatMap((shape) => (shape.type === 'fp_poly' ? shape.points : [shape.start, shape.end]))
  for (const { x, y, w, h, angle } of pads) {
    const [cos, sin] = [Math.abs(Math.cos((angle * Math.PI) / 180)), Math.abs(Math.sin((angle * Math.PI) / 180))]
    const [halfWidth, halfHeight] = [(cos * w + sin * h) / 2, (sin * w + cos * h) / 2]
    points.push([x - halfWidth, y - halfHeight], [x + halfWidth, y + halfHeight])
  }
  return points.length > 0 ? bounds([points]) : { minX: -1, minY: -1, maxX: 1, maxY: 1 }
}

/** The outlines that a footprint must not share with others: its courtyard, or what stands in for one. */
export function footprintContours(
  node: KicadList,
  pads: FootprintPad[],
  fallback: Box,
): Pick<FootprintGeometry, 'contours' | 'contourSides' | 'geometrySource'> {
  const items = node.filter((item): item is KicadList => typeof item !== 'string')
  const courtyard = items.filter((item) => layerOf(item).endsWith('CrtYd'))
  const onBack = (item: KicadList) => layerOf(item).startsWith('B.')
  const front = outlineContours(courtyard.filter((item) => !onBack(item)))
  const back = outlineContours(courtyard.filter(onBack))
  const drawn = [...front.loops, ...back.loops]
  if (drawn.length > 0 && front.open + back.open === 0) {
    const contourSides = drawn.map((_, index) => (index < front.loops.length ? 'F' : 'B'))
    return { contours: drawn, contourSides, geometrySource: 'courtyard' }
  }
  const fabrication = outlineContours(items.filter((item) => layerOf(item).endsWith('.Fab'))).loops
  const contours = [...fabrication, ...pads.map(padContour)]
  if (contours.length === 0) contours.push(rect([fallback.minX, fallback.minY], [fallback.maxX, fallback.maxY]))
  return {
    contours,
    geometrySource: courtyard.length > 0 ? 'incomplete courtyard; fallback' : 'fabrication/pad fallback',
  }
}

function padContour(pad: FootprintPad): Polygon {
  const [x, y] = [pad.w / 2, pad.h / 2]
  return transform(pad.shape === 'circle' ? circle([0, 0], x) : rect([-x, -y], [x, y]), pad)
}

/** The closed loops that lines and curves of a footprint make; what doesn't close is only counted. */
export function outlineContours(shapes: KicadList[]): Outline {
  const { loops, open } = joinPieces(shapes.map(outlinePiece))
  return { loops, open: open.length }
}

/** The outline that lines and curves make around a board. */
export const drawnOutline = (shapes: KicadList[]): Outline => boardOutline(shapes.map(outlinePiece))

function outlinePiece(shape: KicadList): Point[] {
  const [start, end] = [pointOf(shape, 'start'), pointOf(shape, 'end')]
  switch (String(shape[0]).replace(/^.*_/, '')) {
    case 'line':
      return [start, end]
    case 'arc':
      return arc(start, pointOf(shape, 'mid'), end)
    case 'rect':
      return [...rect(start, end), start]
    case 'circle': {
      const centre = pointOf(shape, 'center')
      return closed(circle(centre, Math.hypot(end[0] - centre[0], end[1] - centre[1])))
    }
    case 'poly':
      return closed(polyPoints(shape))
    case 'curve':
      return curve(polyPoints(shape))
    default:
      return []
  }
}

const closed = (polygon: Polygon) => [...polygon, ...polygon.slice(0, 1)]

const layerOf = (node: KicadList) => val(child(node, 'layer')?.[1])

const pointOf = (node: KicadList, head: string): Point => [num(node, head), num(node, head, 2)]

/** The corners of a polygon, in which arcs may stand between points. */
function polyPoints(node: KicadList): Point[] {
  return (child(node, 'pts') ?? []).flatMap((item): Point[] => {
    if (item[0] === 'xy') return [[Number(item[1] ?? 0), Number(item[2] ?? 0)]]
    if (item[0] !== 'arc') return []
    const part = item as KicadList
    return arc(pointOf(part, 'start'), pointOf(part, 'mid'), pointOf(part, 'end'))
  })
}
