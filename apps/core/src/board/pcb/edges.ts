import type { Outline } from './close-pairs.ts'
import { holeOutline } from './copper/copper.ts'
import { isBareHole } from './pads.ts'
import type { BoardScene } from './scene.ts'
import { closedWay } from '../shapes.ts'

/** What copper keeps off as from a board's edge: its outline, bare slots, which are milled like that, and lines for margins. */
export const edgeLines = (scene: BoardScene): Outline[] => [
  ...scene.outline.loops.map((loop) => ({ points: [...loop, ...loop.slice(0, 1)], radius: 0, filled: false })),
  ...slotsOf(scene),
  ...marginsOf(scene),
]

const slotsOf = ({ parts }: BoardScene): Outline[] =>
  parts
    .flatMap(({ pads }) => pads)
    .flatMap((pad) =>
      pad.hole && pad.hole.width !== pad.hole.height && isBareHole(pad) ? [holeOutline(pad.hole)] : [],
    )

/** These lines take as much room as they are drawn wide, also those of parts. */
export const marginsOf = ({ drawings, parts }: BoardScene): Outline[] =>
  [...drawings, ...parts.flatMap((part) => part.drawings)]
    .filter(({ layer }) => layer === 'Margin')
    .map((line) => ({ points: closedWay(line), radius: line.width / 2, filled: false }))
