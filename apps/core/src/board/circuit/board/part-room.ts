import { outlinePiece } from '@orvenix/common/kicad/drawing'
import { geometry } from '@orvenix/common/kicad/footprint'
import { pose, transform, worldPoint } from '@orvenix/common/kicad/pose'
import { child, children, type KicadList, val } from '@orvenix/common/kicad/tree'
import { bounds, rect, within } from '@orvenix/common/polygons'
import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import { around, type Box } from '../room.ts'

/** In millimetres. Parts may stand side by side: what only touches doesn't meet, as KiCad's check sees it, too. */
const TOUCHING = 0.004
export const meet = (a: Box, b: Box): boolean =>
  a[0] < b[2] - TOUCHING && b[0] < a[2] - TOUCHING && a[1] < b[3] - TOUCHING && b[1] < a[3] - TOUCHING

const QUARTER: [number, number][] = [
  [1, 0],
  [0, -1],
  [-1, 0],
  [0, 1],
]
/** Turned counter-clockwise on the screen, y downwards. */
export const turned = (x: number, y: number, turn: number): [number, number] => {
  const [cos, sin] = QUARTER[turn & 3] as [number, number]
  return [x * cos - y * sin || 0, x * sin + y * cos || 0]
}

export const turnedBox = ([left, top, right, bottom]: Box, turn: number): Box => {
  const [a, b] = [turned(left, top, turn), turned(right, bottom, turn)]
  return [Math.min(a[0], b[0]), Math.min(a[1], b[1]), Math.max(a[0], b[0]), Math.max(a[1], b[1])]
}

/** In millimetres: how finely boxes that lean are cut up. */
const STRIP = 0.5

/** A box that is turned by any angle, as boxes below each other: one around it would take the room at its corners, too. */
export function leaningBox(box: Box, angle: number): Box[] {
  if (angle === 0) return [box]
  const [left, top, right, bottom] = box
  const turnedOne = transform(rect([left, top], [right, bottom]), { x: 0, y: 0, angle })
  const { minX, minY, maxX, maxY } = bounds([turnedOne])
  return Array.from({ length: Math.ceil((maxY - minY) / STRIP) }, (_, index) => {
    const from = minY + index * STRIP
    const strip = bounds([within(turnedOne, { minX, maxX, minY: from, maxY: Math.min(maxY, from + STRIP) })])
    return [strip.minX, strip.minY, strip.maxX, strip.maxY]
  })
}

/** The side of the board on which a part stands. */
export const sideOf = (node: KicadList): 'F' | 'B' => (val(child(node, 'layer')?.[1]) === 'B.Cu' ? 'B' : 'F')

/**
 * A courtyard as boxes below each other: that of a module is far wider at its antenna. Where none is drawn, or
 * one with gaps, all counts that is drawn, unless that takes more than `largest`: then it is a frame for another board.
 */
export function courtyard(node: KicadList, largest = Infinity): Box[] {
  const { contours, bounds: room, geometrySource } = geometry(node)
  const whole: Box = [room.minX, room.minY, room.maxX, room.maxY]
  const drawn =
    geometrySource === 'courtyard' ? undefined : around([extent(node, '.Fab', '.SilkS', '.Cu'), ...openCourtyard(node)])
  if (drawn && (drawn[2] - drawn[0]) * (drawn[3] - drawn[1]) < largest) return [drawn]
  const edges = contours.flatMap((contour) =>
    contour.map((end, index) => [contour.at(index - 1) as [number, number], end] as const),
  )
  const isUpright = ([from, to]: (typeof edges)[number]) => Math.abs(from[0] - to[0]) < 0.01
  if (!edges.every((edge) => isUpright(edge) || Math.abs(edge[0][1] - edge[1][1]) < 0.01)) return [whole]
  const levels = [...new Set(edges.flatMap(([, end]) => end[1]))].toSorted((a, b) => a - b)
  const slabs = levels.slice(1).flatMap((bottom, index): Box[] => {
    const top = levels[index] as number
    const middle = (top + bottom) / 2
    const sides = edges.filter(([from, to]) => Math.min(from[1], to[1]) < middle && middle < Math.max(from[1], to[1]))
    const xs = sides.map(([from]) => from[0])
    return xs.length > 0 && bottom - top > 0.01 ? [[Math.min(...xs), top, Math.max(...xs), bottom]] : []
  })
  // Small corners are no room for others: marks are printed there.
  const area = (boxes: Box[]) =>
    boxes.reduce((sum, [left, above, right, below]) => sum + (right - left) * (below - above), 0)
  return area(slabs) < area([whole]) * 0.8 ? slabs : [whole]
}

/** Around the lines of a courtyard with gaps: KiCad closes small ones. */
function openCourtyard(node: KicadList): Box[] {
  const lines = node.flatMap((item) =>
    typeof item !== 'string' && val(child(item, 'layer')?.[1]).endsWith('.CrtYd') ? [outlinePiece(item)] : [],
  )
  if (lines.length === 0) return []
  const { minX, minY, maxX, maxY } = bounds(lines)
  return [[minX, minY, maxX, maxY]]
}

/** In millimetres: smaller holes lead heat or a signal, and nothing comes out of them on the other side. */
export const LEAST_WIRE = 0.6

/** Where the pins of a part come out on the other side of the board. */
export const pierced = (node: KicadList): Box[] =>
  geometry(node).pads.flatMap(({ type, drill, x, y, w, h }): Box[] => {
    const reach = Math.max(w, h) / 2
    return type.endsWith('thru_hole') && !(drill < LEAST_WIRE) ? [[x - reach, y - reach, x + reach, y + reach]] : []
  })

/** An area of a footprint that others have to leave free: under an antenna, or where a card goes in. */
interface KeptFree {
  box: Box
  /** Whether it holds for both sides of the board. */
  isThrough: boolean
  /** Whether no copper may fill it either. */
  isBare: boolean
}

/** Those on the front, in the footprint's own millimetres. */
export function keptFree(node: KicadList): KeptFree[] {
  const { x, y, angle } = pose(node)
  return children(node, 'zone').flatMap((zone) => {
    const keepout = child(zone, 'keepout') ?? []
    const forbids = (what: string) => val(child(keepout, what)?.[1]) === 'not_allowed'
    const layers = (child(zone, 'layers') ?? child(zone, 'layer') ?? []).slice(1).map(val)
    const isOn = (side: 'F' | 'B') => layers.some((name) => [`${side}.Cu`, '*.Cu', 'F&B.Cu'].includes(name))
    const corners = children(child(child(zone, 'polygon') ?? [], 'pts') ?? [], 'xy').map((corner): Box => {
      const [across, down] = worldPoint({ x: 0, y: 0, angle: -angle }, Number(corner[1]) - x, Number(corner[2]) - y)
      return [across, down, across, down]
    })
    if (!(forbids('footprints') || forbids('pads')) || !isOn('F') || corners.length === 0) return []
    return [{ box: around(corners), isThrough: isOn('B'), isBare: forbids('copperpour') }]
  })
}

/** The line by which some footprints show where the board ends. The board has an edge of its own. */
export function edgeMark(node: KicadList): KicadList | undefined {
  const drawn = node.filter(
    (item): item is KicadList =>
      typeof item !== 'string' && val(child(item, 'layer')?.[1]) === OUTLINE_LAYER && item[0] !== 'layer',
  )
  const [line] = drawn
  return drawn.length === 1 && line?.[0] === 'fp_line' ? line : undefined
}

/** Around what a footprint has on some layers. */
export function extent(node: KicadList, ...layers: string[]): Box {
  const { shapes, pads, bounds } = geometry(node)
  const points = [
    ...shapes
      .filter(({ layer }) => layers.some((one) => layer.endsWith(one)))
      .flatMap(({ type, points: own, start, end }) => {
        if (type !== 'fp_circle') return own.length > 0 ? own : [start, end]
        const radius = Math.hypot(end[0] - start[0], end[1] - start[1])
        return [-radius, radius].map((far): [number, number] => [start[0] + far, start[1] + far])
      }),
    ...(layers.includes('.Cu') ? pads : []).flatMap((pad) =>
      transform(rect([-pad.w / 2, -pad.h / 2], [pad.w / 2, pad.h / 2]), pad),
    ),
  ]
  if (points.length === 0) return [bounds.minX, bounds.minY, bounds.maxX, bounds.maxY]
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]
}
