import { child, children, val } from '@orvenix/common/kicad/tree'
import { bounds, boxDistance, type Polygon } from '@orvenix/common/polygons'
import { boardText } from '../../pcb/board-texts.ts'
import { partsByOwnName } from '../../pcb/part-names.ts'
import { type BoardScene, onBoard } from '../../pcb/scene.ts'
import { plainText } from '../../read.ts'
import { flatten } from '../../shapes.ts'
import { listed } from './new-troubles.ts'

/** In millimetres: what is printed so near to a part may say what that is. */
const BESIDE = 1.5
/** As many letters as it takes to find a text again. */
const LONGEST = 40

/** What the board itself prints, each text in one line, with the lines that it is drawn of. */
const labelsOn = ({ root }: BoardScene): { text: string; lines: Polygon[] }[] =>
  children(root, 'gr_text').flatMap((item) => {
    if (!val(child(item, 'layer')?.[1]).endsWith('.SilkS')) return []
    const text = plainText(item[1])
    return [{ text: text.replaceAll('\n', ' '), lines: boardText(item, text).map(({ points }) => flatten(points)) }]
  })

/** Texts of the board itself that its edge now cuts off. */
export function cutLabels(before: BoardScene, now: BoardScene): string[] {
  const [wasOn, isOn] = [onBoard(before), onBoard(now)]
  const cut = labelsOn(now).filter(({ lines }) => lines.flat().some(([x, y]) => wasOn({ x, y }) && !isOn({ x, y })))
  return cut.map(({ text }) => text)
}

/** What the board itself prints beside parts that have moved away from there, in a sentence. */
export function labelsLeftBehind(references: Iterable<string>, before: BoardScene, now: BoardScene): string[] {
  const [old, moved] = [partsByOwnName(before.parts), partsByOwnName(now.parts)]
  const left = labelsOn(before).flatMap(({ text, lines }) => {
    const label = bounds(lines)
    const gaps = [...old].map(([name, { box }]) => ({ name, gap: boxDistance(label, box) }))
    const { name, gap } = gaps.reduce((nearest, one) => (one.gap < nearest.gap ? one : nearest), {
      name: '',
      gap: BESIDE,
    })
    return [...references].includes(name) && boxDistance(label, moved.get(name)!.box) > Math.max(gap, BESIDE)
      ? [`${name} stood beside "${text.slice(0, LONGEST)}"`]
      : []
  })
  return left.length > 0 ? [`Texts of the board stay where they are: ${listed(left)}.`] : []
}
