import { child, num, type KicadList } from '@orvenix/common/kicad/tree'
import { textOf } from '../read.ts'
import { viaSizeOn } from './padstacks.ts'
import { type BoardScene, joinedLayers, type Via } from './scene.ts'

/** How wide solder mask is open around a via on the layer of a side; 0 where it covers the via. */
export function viaOpening(scene: BoardScene, via: Via, layer: 'F.Mask' | 'B.Mask'): number {
  const isFront = layer === 'F.Mask'
  const outer = scene.copper.at(isFront ? 0 : -1) ?? ''
  if (isTented(scene.root, via, isFront) || !joinedLayers(scene, via).includes(outer)) return 0
  return viaSizeOn(via, layer) + 2 * num(setupOf(scene.root), 'pad_to_mask_clearance')
}

const setupOf = (root: KicadList) => child(root, 'setup') ?? []

/** Whether solder mask covers a via: as it says itself, or else the board. Older boards say it among their plot options. */
function isTented(root: KicadList, { node }: Via, isFront: boolean): boolean {
  const side = isFront ? 'front' : 'back'
  for (const said of [child(node, 'tenting'), child(setupOf(root), 'tenting')]) {
    if (!said) continue
    const own = child(said, side)
    if (own?.[1] === 'none') continue
    return own ? own[1] !== 'no' : said.includes(side)
  }
  const plot = child(setupOf(root), 'pcbplotparams') ?? []
  return !['yes', 'true'].includes(textOf(plot, 'viasonmask'))
}
