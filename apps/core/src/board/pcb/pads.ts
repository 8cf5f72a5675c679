import { worldPoint, type Pose } from '@orvenix/common/kicad/pose'
import { child, children, num, type KicadList } from '@orvenix/common/kicad/tree'
import { inside, type Point } from '@orvenix/common/polygons'
import { plainText, shapeOf } from '../read.ts'
import {
  circlePoints,
  filled,
  flatten,
  inked,
  line,
  mapPoints,
  placed,
  rectPoints,
  type PathPoint,
  type Shape,
} from '../shapes.ts'

export interface BoardPad extends Pose {
  /** The pin's name; empty for pads without one. */
  number: string
  type: 'smd' | 'thru_hole' | 'np_thru_hole' | 'connect'
  net: string
  /** Names of layers; no wildcards. */
  layers: string[]
  width: number
  height: number
  hole?: Hole
  /** How much wider and higher, on each side, its opening in the solder mask is. */
  maskMargin: Point
  /** The same for its opening in the stencil; mostly 0 or less. */
  pasteMargin: Point
  node: KicadList
}

/** A drilled hole, long for a slot. */
export interface Hole extends Pose {
  width: number
  height: number
  plated: boolean
}

/** The copper of a pad on the board, or its opening in another layer when it is to be larger or smaller by `grow`. */
export function padShapes(pad: BoardPad, grow: Point = [0, 0]): Shape[] {
  const [offsetX, offsetY] = padOffset(pad.node)
  return localShapes(pad, grow).map((shape) => {
    const moved = { ...shape, points: mapPoints(shape.points, (x, y): Point => [x + offsetX, y + offsetY]) }
    return placed(moved, pad)
  })
}

/** By how much a pad is larger or smaller on a layer than its copper. */
export function openingOn(layer: string, { maskMargin, pasteMargin }: BoardPad): Point | undefined {
  if (layer.endsWith('.Mask')) return maskMargin
  return layer.endsWith('.Paste') ? pasteMargin : undefined
}

/** Some pads stand beside their hole: how far, in the pad's own directions. */
export function padOffset(node: KicadList): Point {
  const offset = child(child(node, 'drill') ?? [], 'offset')
  return offset ? [Number(offset[1]), Number(offset[2])] : [0, 0]
}

function localShapes(pad: BoardPad, [growX, growY]: Point): Shape[] {
  const { node } = pad
  const [width, height] = [pad.width + 2 * growX, pad.height + 2 * growY]
  if (width <= 0 || height <= 0) return []
  const grow = Math.min(growX, growY)
  // Openings have the pad's proportions, also in their corners.
  const smaller = Math.min(width, height)
  switch (plainText(node[3])) {
    case 'circle':
      return [filled(circlePoints([0, 0], width / 2))]
    case 'oval':
      return [filled(rectPoints(width, height, Math.min(width, height) / 2))]
    case 'roundrect': {
      const corner = smaller * Math.min(0.5, num(node, 'roundrect_rratio'))
      const chamfered = child(node, 'chamfer')
      if (!chamfered) return [filled(rectPoints(width, height, corner))]
      return [filled(chamfer(width, height, smaller * num(node, 'chamfer_ratio'), corner, chamfered))]
    }
    case 'trapezoid':
      return [filled(trapezoid(width, height, num(node, 'rect_delta'), num(node, 'rect_delta', 2)))]
    case 'custom':
      return customShapes(node, width, height, grow)
    default:
      // Larger openings keep the same distance from the corners, too.
      return [filled(rectPoints(width, height, Math.max(0, grow)))]
  }
}

/** A rectangle with some corners cut off and the others rounded. */
function chamfer(width: number, height: number, cut: number, radius: number, corners: KicadList): PathPoint[] {
  const [x, y] = [width / 2, height / 2]
  const bend = radius * (1 - Math.SQRT1_2)
  /** `right` and `down` are -1 or 1; the way turns from an upright side to a level one, or the other way. */
  const corner = (name: string, right: number, down: number): PathPoint[] => {
    const isCut = corners.includes(name)
    const size = isCut ? cut : radius
    if (size <= 0) return [[right * x, down * y]]
    const upright: Point = [right * x, down * (y - size)]
    const level: Point = [right * (x - size), down * y]
    const [from, to] = right === down ? [upright, level] : [level, upright]
    return isCut ? [from, to] : [from, [...to, right * (x - bend), down * (y - bend)]]
  }
  return [
    ...corner('top_left', -1, -1),
    ...corner('top_right', 1, -1),
    ...corner('bottom_right', 1, 1),
    ...corner('bottom_left', -1, 1),
  ]
}

function trapezoid(width: number, height: number, deltaX: number, deltaY: number): PathPoint[] {
  const [x, y, dx, dy] = [width / 2, height / 2, deltaX / 2, deltaY / 2]
  return [
    [-x - dy, y + dx],
    [x + dy, y - dx],
    [x - dy, dx - y],
    [dy - x, -dx - y],
  ]
}

function customShapes(node: KicadList, width: number, height: number, grow: number): Shape[] {
  const anchor = child(child(node, 'options') ?? [], 'anchor')?.[1]
  const centre = anchor === 'rect' ? rectPoints(width, height, 0) : circlePoints([0, 0], width / 2)
  const drawn = (child(node, 'primitives') ?? []).flatMap((item) => {
    const written = typeof item === 'string' ? undefined : shapeOf(item, 0)
    if (!written) return []
    const shape = inked(written)
    return shape.filled || shape.closed
      ? [{ ...shape, width: Math.max(0, shape.width + 2 * grow) }]
      : [line(shape.points, shape.width + 2 * grow)]
  })
  return [filled(centre), ...drawn]
}

/** How much larger than their copper pads are in mask and stencil. Footprints and pads may have sizes of their own. */
export interface Openings {
  maskMargin: number
  pasteMargin: number
  /** Of the pad's size, on top of the margin. */
  pasteRatio: number
}

const AS_DRAWN: Openings = { maskMargin: 0, pasteMargin: 0, pasteRatio: 0 }

export const openingsOf = (node: KicadList, usual: Openings): Openings => ({
  maskMargin: num(node, 'solder_mask_margin', 1, usual.maskMargin),
  pasteMargin: num(node, 'solder_paste_margin', 1, usual.pasteMargin),
  // Footprints of older boards call it by the second name.
  pasteRatio: num(node, 'solder_paste_margin_ratio', 1, num(node, 'solder_paste_ratio', 1, usual.pasteRatio)),
})

/** What a footprint's pad is on the board. `layersOf` gives the layers for a name such as "*.Cu". */
export function readPad(
  node: KicadList,
  footprint: Pose,
  openings: Openings,
  board: { layersOf: (name: string) => string[]; netOf: (node: KicadList) => string },
): BoardPad {
  const [x, y] = worldPoint(footprint, num(node, 'at'), num(node, 'at', 2))
  const angle = num(node, 'at', 3)
  const [width, height] = [num(node, 'size'), num(node, 'size', 2)]
  const type = plainText(node[2]) as BoardPad['type']
  const drill = child(node, 'drill')
  const sizes = (drill ?? []).slice(1).map(Number).filter(Number.isFinite)
  const layers = [...new Set((child(node, 'layers') ?? []).slice(1).flatMap((name) => board.layersOf(plainText(name))))]
  // An opening without copper under it is as large as it was drawn.
  const margins = layers.some((layer) => layer.endsWith('.Cu')) ? openingsOf(node, openings) : AS_DRAWN
  const { maskMargin, pasteMargin, pasteRatio } = margins
  return {
    number: plainText(node[1]),
    type,
    net: board.netOf(node),
    layers,
    x,
    y,
    angle,
    width,
    height,
    ...(sizes[0] && {
      hole: { x, y, angle, width: sizes[0], height: sizes[1] ?? sizes[0], plated: type !== 'np_thru_hole' },
    }),
    maskMargin: [maskMargin, maskMargin],
    pasteMargin: [pasteMargin + pasteRatio * width, pasteMargin + pasteRatio * height],
    node,
  }
}

/** The shape of a drilled hole. */
export function holeShape(hole: Hole): Shape {
  const points =
    hole.width === hole.height
      ? circlePoints([0, 0], hole.width / 2)
      : rectPoints(hole.width, hole.height, Math.min(hole.width, hole.height) / 2)
  return placed(filled(points), hole)
}

/** Whether a pad carries nothing but a hole. */
export const isBareHole = (pad: BoardPad) =>
  pad.type === 'np_thru_hole' &&
  pad.hole !== undefined &&
  pad.hole.width >= pad.width &&
  pad.hole.height >= pad.height &&
  !child(pad.node, 'primitives')

/** In millimetres: no wire goes through a hole that is as small as this. */
const LARGEST_VIA = 0.5
/** Nor does one fill a hole that is larger than this. */
const LARGEST_WIRE = 2.5

/**
 * The pads through which wires of their part go. Others are for pegs and screws, or vias that lead the heat away from a larger pad
 * around them.
 */
export function wirePads(pads: BoardPad[]): BoardPad[] {
  const flat = pads.filter(({ type }) => type === 'smd')
  const areas = new Map<BoardPad, Point[][]>()
  const areasOf = (pad: BoardPad) => {
    const known = areas.get(pad) ?? padShapes(pad).map(({ points }) => flatten(points))
    areas.set(pad, known)
    return known
  }
  const isVia = ({ hole, number, x, y }: BoardPad) =>
    hole !== undefined &&
    Math.max(hole.width, hole.height) <= LARGEST_VIA &&
    flat.some((pad) => (number === '' || pad.number === number) && areasOf(pad).some((area) => inside([x, y], area)))
  const isForPeg = ({ hole, width }: BoardPad) =>
    hole !== undefined && (Math.min(hole.width, hole.height) > LARGEST_WIRE || width <= hole.width)
  return pads.filter((pad) => pad.type === 'thru_hole' && !isForPeg(pad) && !isVia(pad))
}

export const padsOf = (footprint: KicadList) => children(footprint, 'pad')
