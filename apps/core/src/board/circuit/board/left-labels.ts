import { child, children, val } from '@orvenix/common/kicad/tree'
import { bounds, type Box } from '@orvenix/common/polygons'
import { boardText } from '../../pcb/board-texts.ts'
import { partsByOwnName } from '../../pcb/part-names.ts'
import type { BoardScene } from '../../pcb/scene.ts'
import { plainText } from '../../read.ts'
import { flatten } from '../../shapes.ts'
import { listed } from './new-troubles.ts'

/** In millimetres: what is printed so near to a part may say what that is. */
const BESIDE = 1.5
/** As many letters as it takes to find a text again. */
const LONGEST = 40

/** What the board itself prints beside parts that have moved away from there, in a sentence. */
export function labelsLeftBehind(references: Iterable<string>, before: BoardScene, now: BoardScene): string[] {
  const [old, moved] = [partsByOwnName(before.parts), partsByOwnName(now.parts)]
  const left = children(before.root, 'gr_text').flatMap((item) => {
    const layer = val(child(item, 'layer')?.[1])
    if (!layer.endsWith('.SilkS')) return []
    const text = plainText(item[1])
    const label = bounds(boardText(item, text).map(({ points }) => flatten(points)))
    const gaps = [...old].map(([name, { box }]) => ({ name, gap: gapBetween(label, box) }))
    const { name, gap } = gaps.reduce((nearest, one) => (one.gap < nearest.gap ? one : nearest), {
      name: '',
      gap: BESIDE,
    })
    return [...references].includes(name) && gapBetween(label, moved.get(name)!.box) > Math.max(gap, BESIDE)
      ? [`${name} stood beside "${text.replaceAll('\n', ' ').slice(0, LONGEST)}"`]
      : []
  })
  return left.length > 0 ? [`Texts of the board stay where they are: ${listed(left)}.`] : []
}

const gapBetween = (a: Box, b: Box) =>
  Math.hypot(Math.max(0, a.minX - b.maxX, b.minX - a.maxX), Math.max(0, a.minY - b.maxY, b.minY - a.maxY))
