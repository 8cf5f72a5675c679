import { counted } from '@orvenix/common/counted'
import { type Point, rect } from '@orvenix/common/polygons'
import { loadAreas } from '../pcb/areas.ts'
import type { BoardScene } from '../pcb/scene.ts'
import { circlePoints, mapPoints, pathData } from '../shapes.ts'
import { short, svgDocument } from '../svg.ts'
import { dxfFile } from './dxf.ts'
import { DETAIL } from './gerbers.ts'
import { type CutLayer, type LaserSettings, lightburnFile } from './lightburn.ts'
import type { MadeFile } from './made-file.ts'
import { clinging, type Stencil, stencilsOf } from './stencil.ts'
import type { MadeStencil } from './stencil-print.ts'

/** Around the board, for the frame and its holes. */
const MARGIN = 15

/** Foils for a laser, one for each side with paste: as a job for LightBurn, and as layered drawings for other programs. */
export async function laserStencils(scene: BoardScene, settings: LaserSettings): Promise<MadeStencil> {
  const shrink = settings.apertureOffsetMm + settings.kerfMm
  const { stencils, lost } = stencilsOf(scene, await loadAreas(DETAIL), { margin: MARGIN, shrink })
  const files = stencils.flatMap((stencil): MadeFile[] => {
    const layers = cutLayers(scene, stencil, settings)
    const name = `laser-stencil-${stencil.side}`
    const drawn = layers.map((layer) => ({
      name: layer.name,
      colour: layer.colourNumber,
      // Drawings have y downwards.
      ways: layer.ways.map((points) => ({ points: mapPoints(points, (x, y): Point => [x, -y]), closed: true })),
    }))
    return [
      { name: `${name}.lbrn2`, data: lightburnFile(layers, settings) },
      { name: `${name}.svg`, data: picture(stencil, layers) },
      { name: `${name}.dxf`, data: dxfFile(drawn) },
    ]
  })
  const held = stencils.reduce((sum, stencil) => sum + clinging(stencil, settings.thicknessMm), 0)
  return {
    files,
    apertureCount: stencils.reduce((sum, { openings }) => sum + openings.length, 0),
    warnings: [
      ...(lost > 0 ? [`${counted(lost, 'opening is', 'openings are')} too small for this shrink and left out.`] : []),
      ...(held > 0 ? [`Paste may stay in ${counted(held, 'narrow opening')}.`] : []),
    ].map((message) => ({ message })),
  }
}

function cutLayers({ parts }: BoardScene, stencil: Stencil, { includeFiducials, alignmentHoleMm }: LaserSettings) {
  const { width, height, openings, place } = stencil
  const inset = MARGIN / 2
  const corners = rect([inset, inset], [width - inset, height - inset])
  // The board's own holes without copper fit pins that hold board and foil together.
  const holes = parts.flatMap(({ pads }) => pads).flatMap(({ hole }) => (hole && !hole.plated ? [hole] : []))
  const registration = includeFiducials
    ? [
        ...corners.map((corner) => circlePoints(corner, alignmentHoleMm / 2)),
        ...holes.map((hole) => circlePoints(place([hole.x, hole.y]), Math.min(hole.width, hole.height) / 2)),
      ]
    : []
  return [
    { name: 'Openings', colour: '#000000', colourNumber: 7, ways: openings.flat() },
    { name: 'Registration', colour: '#0000ff', colourNumber: 5, ways: registration },
    { name: 'Frame', colour: '#ff0000', colourNumber: 1, ways: [rect([0, 0], [width, height])] },
  ].filter(({ ways }): boolean => ways.length > 0) satisfies CutLayer[]
}

function picture({ width, height }: Stencil, layers: CutLayer[]): string {
  const content = layers.map(({ name, colour, ways }) => {
    const data = ways.map((points) =>
      pathData({ points: mapPoints(points, (x, y): Point => [x, height - y]), closed: true }),
    )
    return `<g id="${name}" fill="none" stroke="${colour}" stroke-width="${short(0.05)}"><path d="${data.join('')}"/></g>`
  })
  return svgDocument({ minX: 0, minY: 0, maxX: width, maxY: height }, content.join(''))
}
