import { child, children, point, property, value } from '@orvenix/common/kicad/design'
import { pose, worldPoint } from '@orvenix/common/kicad/pose'
import type { KicadList } from '@orvenix/common/kicad/tree'
import { bounds as boundsOf, circleThrough, hull, type Point, rect, sweep } from '@orvenix/common/polygons'

// Where the parts of a board and its sheets lie on their drawings. What is drawn on any layer counts, texts don't.

/** A part that can be clicked on a drawing; on a sheet, one unit of it. Millimetres of the board or sheet, y downwards. */
export interface SelectionPart {
  ref: string
  uuid: string
  /** Only on sheets. */
  unit?: number
  box: { x: number; y: number; width: number; height: number }
  /** Around what is drawn, without the box's margin. Fewer than three points have no area. */
  hull: { x: number; y: number }[]
}

/** Where a point of a footprint or a library symbol lies on the drawing. */
type Place = (x: number, y: number) => Point

const MARGIN = 0.4
const ANGLE_SLACK = 1e-9
const FOOTPRINT_ITEMS = new Set(['fp_line', 'fp_rect', 'fp_circle', 'fp_arc', 'fp_poly'])
const SYMBOL_ITEMS = new Set(['rectangle', 'polyline', 'circle', 'arc', 'pin'])

/** Of references that several footprints have, none can be told from the other: they are left out. */
export function pcbSelectionParts(pcb: KicadList): SelectionPart[] {
  const parts = [...children(pcb, 'footprint'), ...children(pcb, 'module')].flatMap(footprintPart)
  const counts = countBy(parts, ({ ref }) => ref)
  return parts.filter(({ ref }) => counts.get(ref) === 1)
}

function footprintPart(footprint: KicadList): SelectionPart[] {
  const oldText = children(footprint, 'fp_text').find((text) => text[1] === 'reference')?.[2]
  const ref = property(footprint, 'Reference') || String(oldText ?? '')
  const at = pose(footprint)
  const isPlaced = child(footprint, 'transform') || child(footprint, 'at')
  if (!isPart(ref) || !isPlaced) return []

  const place: Place = (x, y) => worldPoint(at, x, y)
  const drawn = itemsOf(footprint, FOOTPRINT_ITEMS).flatMap((item) => geometry(item, place))
  const points = [...drawn, ...children(footprint, 'pad').flatMap((pad) => padCorners(pad, place))]
  const uuid = value(footprint, 'uuid') || value(footprint, 'tstamp')
  return partAround(points, points, { ref, uuid })
}

/** The corners of the box around a pad. Its angle in the file has the footprint's already in it. */
function padCorners(pad: KicadList, place: Place): Point[] {
  const [at, size] = [pointOf(pad, 'at'), pointOf(pad, 'size')]
  if (!at || !size) return []
  const angle = -radians(child(pad, 'at')?.[3])
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const [offsetX, offsetY] = pointOf(child(pad, 'drill') ?? [], 'offset') ?? [0, 0]
  const [placedX, placedY] = place(...at)
  const [x, y] = [placedX + offsetX * cos - offsetY * sin, placedY + offsetX * sin + offsetY * cos]

  const [halfWidth, halfHeight] = [size[0] / 2, size[1] / 2]
  const shape = pad[3]
  if (shape === 'circle') return around([x, y], halfWidth, halfHeight)
  const radius = Math.min(...size) * cornerRatio(pad)
  const [flatX, flatY] = [halfWidth - radius, halfHeight - radius]
  const [c, s] = [Math.abs(cos), Math.abs(sin)]
  return around([x, y], flatX * c + flatY * s + radius, flatX * s + flatY * c + radius)
}

function cornerRatio(pad: KicadList): number {
  if (pad[3] === 'oval') return 0.5
  return pad[3] === 'roundrect' ? Math.min(0.5, Math.max(0, Number(value(pad, 'roundrect_rratio')) || 0)) : 0
}

/**
 * The parts of a sheet at one of the places where its file is used. `identity` names the sheets on the way there, joined by
 * "/", and `root` is the schematic's first sheet.
 */
export function schematicSelectionParts(sheet: KicadList, identity: string, root: KicadList): SelectionPart[] {
  const sheetPath = identity.split('/').slice(1)
  const libraries = new Map(children(child(sheet, 'lib_symbols') ?? [], 'symbol').map((symbol) => [symbol[1], symbol]))
  const annotationOf = annotations(root, sheetPath)
  const parts = children(sheet, 'symbol').flatMap((symbol) => {
    const annotation = annotationOf(symbol)
    const library = libraries.get(value(symbol, 'lib_name') || value(symbol, 'lib_id'))
    return annotation && library ? symbolPart(symbol, library, annotation) : []
  })
  const counts = countBy(parts, ({ ref, unit }) => `${unit} ${ref}`)
  const ambiguous = new Set(parts.flatMap(({ ref, unit }) => (counts.get(`${unit} ${ref}`) === 1 ? [] : ref)))
  return parts.filter(({ ref }) => !ambiguous.has(ref))
}

interface Annotation {
  ref: string
  unit: number
}

/**
 * Finds what a symbol is called on the sheet in question: the symbol itself tells it for each place, in KiCad 6 the root
 * sheet does, and before that it has one name only.
 */
function annotations(root: KicadList, sheetPath: string[]): (symbol: KicadList) => Annotation | undefined {
  const path = ['', value(root, 'uuid'), ...sheetPath].join('/')
  const listed = new Map(children(child(root, 'symbol_instances') ?? [], 'path').map((entry) => [entry[1], entry]))
  return (symbol) => {
    const named = (ref: string, entry: KicadList = []) => ({
      ref,
      unit: Number(value(entry, 'unit') || value(symbol, 'unit') || 1),
    })
    const instances = child(symbol, 'instances')
    if (!instances) {
      const entry = listed.get(['', ...sheetPath, value(symbol, 'uuid')].join('/'))
      return named((entry && value(entry, 'reference')) || property(symbol, 'Reference'), entry)
    }
    const places = children(instances, 'project').flatMap((project) => children(project, 'path'))
    const [here, another] = places.filter((place) => place[1] === path)
    return here && !another ? named(value(here, 'reference'), here) : undefined
  }
}

function symbolPart(symbol: KicadList, library: KicadList, { ref, unit }: Annotation): SelectionPart[] {
  const at = pointOf(symbol, 'at')
  if (!isPart(ref) || !at) return []
  const units = children(library, 'symbol').filter((part) => {
    const drawnFor = /_(\d+)_\d+$/.exec(String(part[1]))?.[1]
    return drawnFor !== undefined && (Number(drawnFor) === 0 || Number(drawnFor) === unit)
  })
  const items = units.flatMap((part) => itemsOf(part, SYMBOL_ITEMS))
  const place = symbolPlace(symbol, at)
  const body = items.filter((item) => item[0] !== 'pin').flatMap((item) => geometry(item, place))
  const points = items.flatMap((item) => geometry(item, place))
  return partAround(points, body.length >= 3 ? body : points, { ref, uuid: value(symbol, 'uuid'), unit })
}

/** KiCad turns a symbol first and mirrors it then. In libraries y grows upwards. */
function symbolPlace(symbol: KicadList, [atX, atY]: Point): Place {
  const angle = radians(child(symbol, 'at')?.[3])
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const mirror = value(symbol, 'mirror')
  const [towardsX, towardsY] = [mirror === 'y' ? -1 : 1, mirror === 'x' ? -1 : 1]
  return (x, y) => [atX + towardsX * (x * cos - y * sin), atY - towardsY * (x * sin + y * cos)]
}

/** Points on the drawing whose box and hull are those of a graphic item. */
export function geometry(item: KicadList, place: Place = (x, y) => [x, y]): Point[] {
  const shape = String(item[0]).replace(/^fp_/, '')
  const start = pointOf(item, 'start')
  const mid = pointOf(item, 'mid')
  const end = pointOf(item, 'end')
  const centre = pointOf(item, 'center')
  if (shape === 'circle' && centre) {
    const radius = child(item, 'radius') ? Number(value(item, 'radius')) : end && distance(centre, end)
    if (radius !== undefined && Number.isFinite(radius)) return around(place(...centre), radius, radius)
  }
  const points = [start, end, mid, centre].filter((known) => known !== undefined)
  if (shape.startsWith('rect') && start && end) points.push([start[0], end[1]], [end[0], start[1]])
  if (shape === 'pin') points.push(pointOf(item, 'at') ?? [NaN, NaN])
  for (const list of children(item, 'pts')) {
    for (const corner of children(list, 'xy')) points.push([Number(corner[1]), Number(corner[2])])
  }
  const placed = points.filter((known) => known.every(Number.isFinite)).map((known) => place(...known))
  if (shape === 'arc' && start && mid && end) placed.push(...outermost(place(...start), place(...mid), place(...end)))
  return placed
}

/** Where an arc reaches farthest to the left, right, top or bottom, between its ends. */
function outermost(start: Point, mid: Point, end: Point): Point[] {
  const centre = circleThrough(start, mid, end)
  if (!centre) return []
  const radius = distance(centre, start)
  const from = Math.atan2(start[1] - centre[1], start[0] - centre[0])
  const way = sweep(centre, start, mid, end)
  return [0, 0.5, 1, 1.5].flatMap((halfTurns) => {
    const angle = halfTurns * Math.PI
    const turn = (Math.sign(way) * (angle - from)) % (2 * Math.PI)
    const isPassed = (turn < 0 ? turn + 2 * Math.PI : turn) <= Math.abs(way) + ANGLE_SLACK
    return isPassed ? [[centre[0] + radius * Math.cos(angle), centre[1] + radius * Math.sin(angle)]] : []
  })
}

function partAround(points: Point[], outline: Point[], part: Pick<SelectionPart, 'ref' | 'uuid' | 'unit'>) {
  const box = bounds(points)
  return box ? [{ ...part, box, hull: componentHull(outline).map(([x, y]) => ({ x, y })) }] : []
}

export function bounds(points: Point[]): SelectionPart['box'] | null {
  if (points.length === 0 || !points.flat().every(Number.isFinite)) return null
  const { minX, minY, maxX, maxY } = boundsOf([points])
  return { x: minX - MARGIN, y: minY - MARGIN, width: maxX - minX + 2 * MARGIN, height: maxY - minY + 2 * MARGIN }
}

/** The corners of the smallest convex outline around the points. */
export const componentHull = (points: Point[]): Point[] => hull(points.filter((known) => known.every(Number.isFinite)))

/** Power symbols, flags and the like have references that begin with "#". */
const isPart = (ref: string) => ref !== '' && !ref.startsWith('#')

const itemsOf = (list: KicadList, heads: ReadonlySet<string>) =>
  list.filter((item): item is KicadList => typeof item !== 'string' && heads.has(String(item[0])))

function pointOf(list: KicadList, head: string): Point | undefined {
  const found = point(child(list, head))
  return found && [found.x, found.y]
}

/** The corners of a box, all four: a hull around two of them would be a slanted strip. */
const around = ([x, y]: Point, width: number, height: number): Point[] =>
  rect([x - width, y - height], [x + width, y + height])

const radians = (degrees: unknown) => ((Number(degrees) || 0) * Math.PI) / 180

const distance = (a: Point, b: Point) => Math.hypot(b[0] - a[0], b[1] - a[1])

function countBy<T>(items: T[], keyOf: (item: T) => string): Map<string, number> {
  const counts = new Map<string, number>()
  for (const item of items) counts.set(keyOf(item), (counts.get(keyOf(item)) ?? 0) + 1)
  return counts
}
