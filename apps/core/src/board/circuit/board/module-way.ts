import { geometry } from '@orvenix/common/kicad/footprint'
import type { KicadList } from '@orvenix/common/kicad/tree'
import { rect } from '@orvenix/common/polygons'
import { extent, keptFree } from './part-room.ts'

/** The side of a module that belongs to the edge of a board, in quarter turns: that of its socket, or else of its antenna. */
export const moduleWay = (node: KicadList): number | undefined => socketWay(node) ?? antennaWay(node)

/** In millimetres: how wide sockets for USB cables are drawn. */
const [NARROWEST, WIDEST] = [6.5, 12]
/** Smaller parts are none with a socket of their own. */
const MODULE_PADS = 14
/** In millimetres: how far a line may lie behind the farthest. */
const LINE = 0.3

/** The short side of a module over which its socket reaches: nothing else of it is drawn there. */
function socketWay(node: KicadList): number | undefined {
  const { pads, shapes } = geometry(node)
  if (pads.length < MODULE_PADS) return undefined
  const drawn = shapes.filter(({ type, layer }) => type !== 'fp_circle' && /\.(?:Fab|SilkS)$/.test(layer))
  const corners = drawn.flatMap(({ type, points, start, end }) => {
    if (type === 'fp_rect') return rect(start, end)
    return points.length > 0 ? points : [start, end]
  })
  const [left, top, right, bottom] = extent(node, '.Fab', '.SilkS')
  const [width, height] = [right - left, bottom - top]
  const ends = width > height ? [0, 2] : [1, 3]
  const [way, ...others] = ends.filter((end) => {
    const ahead = ([x, y]: readonly [number, number]) => [x - right, top - y, left - x, y - bottom][end]!
    const places = corners.filter((corner) => ahead(corner) > -LINE).map(([x, y]) => (end % 2 === 0 ? y : x))
    const wide = Math.max(...places) - Math.min(...places)
    return wide > NARROWEST && wide < Math.min(WIDEST, Math.min(width, height) * 0.6)
  })
  return others.length === 0 ? way : undefined
}

/**
 * The side on which a module has its antenna, in quarter turns: there both sides of the board stay free of copper, from one corner
 * of it to the other.
 */
function antennaWay(node: KicadList): number | undefined {
  const [left, top, right, bottom] = extent(node, '.Fab')
  const slack = (right - left + bottom - top) / 20
  for (const { box, isThrough, isBare } of keptFree(node)) {
    const [isRight, isAbove, isLeft, isBelow] = [
      box[2] > right - slack,
      box[1] < top + slack,
      box[0] < left + slack,
      box[3] > bottom - slack,
    ]
    const ways = [isRight, isAbove, isLeft, isBelow].flatMap((reaches, way) => (reaches ? [way] : []))
    const [free] = [0, 1, 2, 3].filter((way) => !ways.includes(way))
    if (isThrough && isBare && ways.length === 3 && free !== undefined) return (free + 2) & 3
  }
  return undefined
}
