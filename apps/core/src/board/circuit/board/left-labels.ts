import { child, children, val } from '@orvenix/common/kicad/tree'
import { bounds, boxDistance, distanceToBox, type Polygon } from '@orvenix/common/polygons'
import { boardText } from '../../pcb/board-texts.ts'
import type { BoardPad } from '../../pcb/pads.ts'
import { partsByOwnName } from '../../pcb/part-names.ts'
import { type BoardPart, type BoardScene, onBoard } from '../../pcb/scene.ts'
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

/** What the board itself prints beside pins that are elsewhere or lead elsewhere now, in a sentence: it may be wrong. */
export function doubtfulLabels(
  before: BoardScene,
  now: BoardScene,
  /** Nets that have another name now. */
  renamed: ReadonlyMap<string, string> = new Map(),
): string[] {
  const [old, changed] = [partsByOwnName(before.parts), partsByOwnName(now.parts)]
  const doubtful = labelsOn(before).flatMap(({ text, lines }) => {
    const label = bounds(lines)
    const gaps = [...old].map(([name, { box }]) => ({ name, gap: boxDistance(label, box) }))
    const { name } = gaps.reduce((nearest, one) => (one.gap < nearest.gap ? one : nearest), {
      name: '',
      gap: BESIDE,
    })
    const gapTo = ({ x, y }: Pin) => distanceToBox(label, x, y)
    const pins = pinsOf(old.get(name))
    const reach = Math.min(...pins.map(gapTo)) + BESIDE
    const left = pinsOf(changed.get(name))
    const isThere = ({ x, y, net }: Pin) =>
      left.some((pin) => pin.net === (renamed.get(net) ?? net) && Math.hypot(pin.x - x, pin.y - y) <= BESIDE)
    return pins.every((pin) => gapTo(pin) > reach || isThere(pin)) ? [] : [`"${text.slice(0, LONGEST)}" at ${name}`]
  })
  return doubtful.length > 0
    ? [`Texts of the board stay where they are. Look whether these still fit: ${listed(doubtful)}.`]
    : []
}

type Pin = Pick<BoardPad, 'x' | 'y' | 'net'>

/** Logos and marks have none, and count as one. */
const pinsOf = (part: BoardPart | undefined): Pin[] =>
  part && part.pads.length === 0 ? [{ ...part, net: '' }] : (part?.pads ?? [])
