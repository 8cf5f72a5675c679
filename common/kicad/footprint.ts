import {
  boardOutline,
  bounds,
  circle,
  joinPieces,
  rect,
  type Box,
  type Outline,
  type Point,
  type Polygon,
} from '../polygons.ts'
import { areaOutlines, drawnArea, sidesOf, specialAreas, type CopperArea, type Sides } from './copper.ts'
import { outlinePiece, pointOf, polyPoints } from './drawing.ts'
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
  /** How much wider its opening in the solder mask is, where the pad or its footprint says so. */
  maskMargin?: number
  /** Where it has copper, or a hole. */
  sides: Sides
  /** What it covers of its footprint, where its shape and size don't tell. */
  areas?: CopperArea[]
  node: KicadList
}

/** What else other copper keeps away from: copper that is drawn, and holes in the board that aren't drilled. */
export interface FootprintObstacle {
  sides: Sides
  areas: CopperArea[]
  isCutout: boolean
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
  obstacles: FootprintObstacle[]
  /** Its own lines complete the edge of the board, which would be open without them. */
  completesEdge: boolean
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
  const pads = children(node, 'pad').map((pad) => footprintPad(pad, angle, node))
  const drawn = node.filter((item): item is KicadList => SHAPES.has(String(item[0])))
  const shapes = drawn.map(footprintShape)
  const room = footprintContours(node, pads, fallbackBox(pads, shapes))
  return { pads, ...obstaclesOf(drawn), shapes, ...room, bounds: bounds(room.contours) }
}

function footprintPad(node: KicadList, footprintAngle: number, footprint: KicadList): FootprintPad {
  const at = { x: num(node, 'at'), y: num(node, 'at', 2), angle: num(node, 'at', 3) - footprintAngle }
  const [type, w, h] = [val(node[2]), num(node, 'size', 1, 1), num(node, 'size', 2, 1)]
  const areas = specialAreas(node, at, w, h)
  const maskMargin = num(node, 'solder_mask_margin', 1, num(footprint, 'solder_mask_margin', 1, Number.NaN))
  return {
    number: val(node[1]),
    type,
    shape: val(node[3]),
    ...at,
    w,
    h,
    drill: num(node, 'drill'),
    net: val(child(node, 'net')?.at(-1)),
    clearance: num(node, 'clearance', 1, num(footprint, 'clearance')),
    ...(Number.isFinite(maskMargin) && { maskMargin }),
    sides: type.endsWith('thru_hole') ? 'FB' : sidesOf(node),
    ...(areas && { areas }),
    node,
  }
}

function obstaclesOf(drawn: KicadList[]): Pick<FootprintGeometry, 'obstacles' | 'completesEdge'> {
  const copper = drawn.flatMap((item): FootprintObstacle[] => {
    const sides = sidesOf(item)
    return sides ? [{ sides, areas: [drawnArea(item)], isCutout: false }] : []
  })
  const edge = outlineContours(drawn.filter((item) => layerOf(item) === 'Edge.Cuts'))
  const completesEdge = edge.open > 0
  const cutouts = completesEdge ? [] : edge.loops
  const holes = cutouts.map((points): FootprintObstacle => {
    return { sides: 'FB', areas: [{ points, round: 0 }], isCutout: true }
  })
  return { obstacles: [...copper, ...holes], completesEdge }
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
  const contours = [...fabrication, ...pads.flatMap(padContours)]
  if (contours.length === 0) contours.push(rect([fallback.minX, fallback.minY], [fallback.maxX, fallback.maxY]))
  return {
    contours,
    geometrySource: courtyard.length > 0 ? 'incomplete courtyard; fallback' : 'fabrication/pad fallback',
  }
}

function padContours(pad: FootprintPad): Polygon[] {
  if (pad.areas) return pad.areas.flatMap(areaOutlines)
  const [x, y] = [pad.w / 2, pad.h / 2]
  return [transform(pad.shape === 'circle' ? circle([0, 0], x) : rect([-x, -y], [x, y]), pad)]
}

/** The closed loops that lines and curves of a footprint make; what doesn't close is only counted. */
export function outlineContours(shapes: KicadList[]): Outline {
  const { loops, open } = joinPieces(shapes.map(outlinePiece))
  return { loops, open: open.length }
}

/** The outline that lines and curves make around a board. */
export const drawnOutline = (shapes: KicadList[]): Outline => boardOutline(shapes.map(outlinePiece))

const layerOf = (node: KicadList) => val(child(node, 'layer')?.[1])
