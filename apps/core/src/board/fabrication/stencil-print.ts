import { counted } from '@orvenix/common/counted'
import { rect } from '@orvenix/common/polygons'
import { bodyOf, stl } from '../case/body.ts'
import { loadAreas, solids } from '../pcb/areas.ts'
import type { BoardScene } from '../pcb/scene.ts'
import { pathData } from '../shapes.ts'
import { svgDocument } from '../svg.ts'
import { DETAIL } from './gerbers.ts'
import type { MadeFile } from './made-file.ts'
import { clinging, narrowest, type Stencil, stencilsOf } from './stencil.ts'

/** What a stencil's maker should know: how many openings it has, and what may go wrong with them. */
export interface MadeStencil {
  files: MadeFile[]
  apertureCount: number
  warnings: { message: string }[]
}

/** Around the board, to hold the plate by. */
const MARGIN = 5
/** What usual 3D printers draw. */
const NOZZLE = 0.4

/** Plates for a 3D printer, one for each side with paste, and a picture of each. */
export async function printedStencils(scene: BoardScene, thickness: number): Promise<MadeStencil> {
  const { stencils } = stencilsOf(scene, await loadAreas(DETAIL), { margin: MARGIN })
  const files = stencils.map(async (stencil): Promise<MadeFile[]> => [
    { name: `stencil-${stencil.side}.stl`, data: await plate(stencil, thickness) },
    { name: `stencil-${stencil.side}.svg`, data: picture(stencil) },
  ])
  const warnings = stencils.flatMap((stencil) => {
    const held = clinging(stencil, thickness)
    const narrow = narrowest(stencil)
    return [
      ...(held > 0
        ? [`${stencil.side}: paste may stay in ${counted(held, 'narrow opening')} at ${thickness} mm.`]
        : []),
      ...(narrow < NOZZLE
        ? [
            `${stencil.side}: the narrowest opening is ${narrow.toFixed(2)} mm wide. Printers with a 0.4 mm nozzle may close it.`,
          ]
        : []),
    ]
  })
  return {
    files: (await Promise.all(files)).flat(),
    apertureCount: stencils.reduce((sum, { openings }) => sum + openings.length, 0),
    warnings: warnings.map((message) => ({ message: message.charAt(0).toUpperCase() + message.slice(1) })),
  }
}

async function plate({ width, height, openings }: Stencil, thickness: number): Promise<Uint8Array> {
  const { CrossSection } = await solids()
  const whole = new CrossSection([rect([0, 0], [width, height])])
  const open = new CrossSection(openings.flat())
  const flat = whole.subtract(open)
  const solid = flat.extrude(thickness)
  const body = bodyOf('Stencil', solid)
  for (const made of [whole, open, flat, solid]) made.delete()
  return stl(body)
}

function picture({ width, height, openings }: Stencil): string {
  const outlines = [rect([0, 0], [width, height]), ...openings.flat()]
  const data = outlines.map((outline) => pathData({ points: outline.map(([x, y]) => [x, height - y]), closed: true }))
  const box = { minX: 0, minY: 0, maxX: width, maxY: height }
  return svgDocument(box, `<path fill="#8b8f98" fill-rule="evenodd" d="${data.join('')}"/>`)
}
