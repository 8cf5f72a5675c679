import { child } from '@orvenix/common/kicad/tree'
import type { BoardScene } from '../pcb/scene.ts'

/** What a board lacks to be made from its files. They can be written all the same, so only a sentence tells. */
export function lacksOf({ outline, zones }: BoardScene): string[] {
  // KiCad marks an area as filled also when nothing of it could stay.
  const empty = zones.filter(
    ({ keepout, fills, layers, node }) =>
      keepout.length === 0 &&
      fills.length === 0 &&
      layers.some((layer) => layer.endsWith('.Cu')) &&
      !child(node, 'fill')?.includes('yes'),
  )
  return [
    ...(outline.open > 0 ? ['The board’s outline isn’t closed, so its manufacturer can’t tell where to cut.'] : []),
    ...(outline.open === 0 && outline.loops.length === 0 ? ['The board has no outline to be cut along.'] : []),
    ...(empty.length > 0
      ? [
          `${empty.length} copper ${empty.length === 1 ? 'area isn’t' : 'areas aren’t'} filled and missing in these files. Fill them in KiCad, save, and export again.`,
        ]
      : []),
  ]
}
