/*
 * Turns the outline, drawing and pads of a part into canvas paths in footprint coordinates, where
 * the part's own place on the board plays no role. partPaths looks a part up by its contours array
 * and has makePaths build the paths only when none are kept for it. The add helpers append to a
 * path they are given, so many shapes end up in one path that can be painted at once.
 */
import { areaOutlines } from '@orvenix/common/kicad/copper'
import { arc, type Polygon } from '@orvenix/common/polygons'
import type { FootprintPad, FootprintShape } from '@orvenix/common/kicad/footprint'
import type { PlacementPart } from '../geometry/board/session.ts'

/** What is drawn of a footprint, in its own coordinates. */
export interface PartPaths {
  body: Path2D
  /** Silkscreen and fabrication drawing. */
  lines: Path2D
  pads: Path2D
  holes: Path2D
  pin1: Path2D | null
}

const PIN_1_RADIUS = 0.25
const DRAWN_LAYERS = /(?:SilkS|Fab)$/

/** Copies of a session share what footprints look like, so a part that moves keeps its paths. */
const known = new WeakMap<Polygon[], PartPaths>()

export function partPaths(part: PlacementPart): PartPaths {
  // The key is the array itself, not its content: shapes or pads changed behind the same contours
  // would go on showing the old paths.
  let paths = known.get(part.contours)
  if (!paths) known.set(part.contours, (paths = makePaths(part)))
  return paths
}

function makePaths({ contours, shapes, pads }: PlacementPart): PartPaths {
  const [lines, padPath, holes] = [new Path2D(), new Path2D(), new Path2D()]
  for (const shape of shapes) if (DRAWN_LAYERS.test(shape.layer)) addShape(lines, shape)
  for (const pad of pads) {
    addPad(padPath, pad)
    if (pad.drill > 0) addDisc(holes, pad, pad.drill / 2)
  }
  const first = pads.find((pad) => pad.number === '1')
  const pin1 = first ? new Path2D() : null
  if (first && pin1) addDisc(pin1, first, PIN_1_RADIUS)
  return { body: closedPath(contours), lines, pads: padPath, holes, pin1 }
}

export function closedPath(polygons: Polygon[]): Path2D {
  const path = new Path2D()
  for (const polygon of polygons) addPoints(path, polygon, true)
  return path
}

function addPoints(path: Path2D, points: Polygon, closes: boolean): void {
  const [first, ...rest] = points
  if (!first) return
  path.moveTo(...first)
  for (const point of rest) path.lineTo(...point)
  if (closes) path.closePath()
}

function addDisc(path: Path2D, { x, y }: { x: number; y: number }, radius: number): void {
  // Without this step, arc would draw a line from the end of the shape before to the start of the
  // circle.
  path.moveTo(x + radius, y)
  path.arc(x, y, radius, 0, 2 * Math.PI)
}

function addShape(path: Path2D, { type, start, mid, end, points }: FootprintShape): void {
  if (type === 'fp_line') addPoints(path, [start, end], false)
  if (type === 'fp_rect') path.rect(start[0], start[1], end[0] - start[0], end[1] - start[1])
  if (type === 'fp_circle') {
    // The end lies on the circle: from (0, 0) to (3, 4) the radius is 5.
    addDisc(path, { x: start[0], y: start[1] }, Math.hypot(end[0] - start[0], end[1] - start[1]))
  }
  if (type === 'fp_arc') addPoints(path, arc(start, mid, end), false)
  if (type === 'fp_poly') addPoints(path, points, true)
}

function addPad(path: Path2D, { x, y, w, h, angle, shape, areas }: FootprintPad): void {
  for (const outline of areas?.flatMap(areaOutlines) ?? []) addPoints(path, outline, true)
  if (areas) return
  // A negative size would make ellipse throw.
  const [width, height] = [Math.abs(w), Math.abs(h)]
  const outline = new Path2D()
  if (shape === 'circle') outline.ellipse(0, 0, width / 2, height / 2, 0, 0, 2 * Math.PI)
  else {
    const radius = shape === 'oval' || shape === 'roundrect' ? Math.min(width, height) / 4 : 0
    outline.roundRect(-width / 2, -height / 2, width, height, radius)
  }
  // The outline lies around the origin, so it turns about the pad's own centre and is then moved
  // to its place. The angle is negated because canvas angles turn clockwise and KiCad's
  // counterclockwise.
  path.addPath(outline, new DOMMatrix().translateSelf(x, y).rotateSelf(-angle))
}
