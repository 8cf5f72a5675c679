import { bounds, type Box, edges, type Point, type Polygon, rect, turning } from '@orvenix/common/polygons'
import { type Areas, asArea, outlinesOf } from '../pcb/areas.ts'
import type { BoardScene } from '../pcb/scene.ts'
import { fabricationLayers, layerInk } from './layer-ink.ts'

/** A plate with the openings through which solder paste is spread, as it lies on the board; y runs upwards from its corner. */
export interface Stencil {
  side: 'top' | 'bottom'
  width: number
  height: number
  /** Each opening, as its outline followed by what stays in it. */
  openings: Polygon[][]
  /** How a place of the board is called on the plate. */
  place: (point: Point) => Point
}

export interface StencilOptions {
  /** How much narrower openings become on each side. */
  shrink?: number
  /** How far the plate reaches beyond the board. */
  margin: number
}

/** One stencil for each side of the board that takes paste, and how many openings were too small to be left over. */
export function stencilsOf(
  scene: BoardScene,
  areas: Areas,
  { shrink = 0, margin }: StencilOptions,
): { stencils: Stencil[]; lost: number } {
  const board = fabricationLayers(scene, areas)
  let lost = 0
  const stencils = (['top', 'bottom'] as const).flatMap((side): Stencil[] => {
    const ink = layerInk(board, side === 'top' ? 'F.Paste' : 'B.Paste')
    const paste = areas.combine(
      outlinesOf(
        ink.flatMap(({ shapes }) => shapes),
        32,
      ),
    )
    if (paste.length === 0) return []
    // Of a board whose outline isn't closed only a cut-out may be known.
    const { minX, minY, maxX, maxY } = bounds([corners(scene.box), ...paste])
    // Seen from where the paste is spread: the back of the board is mirrored.
    const place = ([x, y]: Point): Point => [(side === 'top' ? x - minX : maxX - x) + margin, maxY - y + margin]
    const openings = areas.islands(shrink === 0 ? paste : areas.grow(paste, -shrink))
    if (shrink > 0) lost += areas.islands(paste).filter((opening) => areas.grow(opening, -shrink).length === 0).length
    return [
      {
        side,
        width: maxX - minX + 2 * margin,
        height: maxY - minY + 2 * margin,
        openings: openings.map((opening) =>
          opening.map((outline, index) => {
            const moved = asArea(outline.map(place))
            return index === 0 ? moved : moved.toReversed()
          }),
        ),
        place,
      },
    ]
  })
  return { stencils, lost }
}

const corners = ({ minX, minY, maxX, maxY }: Box) => rect([minX, minY], [maxX, maxY])

/** Paste stays in openings whose walls are larger than this share of their area lets go. */
const RELEASE_RATIO = 0.66

/** How many openings are too narrow to let their paste go through a plate of this thickness. */
export function clinging({ openings }: Stencil, thickness: number): number {
  return openings.filter((opening) => {
    const area = opening.reduce((sum, outline) => sum + turning(outline), 0) / 2 // what stays in it runs the other way
    const walls = opening.reduce((sum, outline) => sum + wayAround(outline), 0) * thickness
    return area / walls < RELEASE_RATIO
  }).length
}

/** How wide the narrowest opening is. */
export const narrowest = ({ openings }: Stencil): number =>
  Math.min(
    ...openings.map(([outline = []]) => {
      const { minX, minY, maxX, maxY } = bounds([outline])
      return Math.min(maxX - minX, maxY - minY)
    }),
  )

const wayAround = (polygon: Polygon) =>
  edges(polygon).reduce((sum, [from, to]) => sum + Math.hypot(to[0] - from[0], to[1] - from[1]), 0)
