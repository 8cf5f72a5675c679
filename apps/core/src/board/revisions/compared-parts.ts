import { child, num, parse, type KicadList } from '@orvenix/common/kicad/tree'
import type { Point } from '@orvenix/common/polygons'
import { withBracedBars } from '../pcb/board-texts.ts'
import { partsByName } from '../pcb/drawn-parts.ts'
import { padOffset, type BoardPad } from '../pcb/pads.ts'
import { type BoardPart, type BoardScene, sceneOf, type Track } from '../pcb/scene.ts'
import { FOOTPRINTS, listsOfBoard, textIn } from '../pcb/file/written-lists.ts'
import { plainText } from '../read.ts'

/** What two revisions of a part are told apart by. Its `ref` is the one that `partsByName` gives. */
export interface ComparedPart extends Pick<
  BoardPart,
  'ref' | 'value' | 'footprint' | 'uuid' | 'x' | 'y' | 'angle' | 'flipped'
> {
  /** The pads' shapes and their places on the part. */
  pads: string
  /** Each pin with its net. */
  pins: [pin: string, net: string][]
  fitted: boolean
  /** Whether it has to be bought. */
  listed: boolean
}

export const comparedParts = (scene: BoardScene): ComparedPart[] => withNames(scene.parts.map(comparedPart(scene)))

const withNames = (parts: ComparedPart[]): ComparedPart[] =>
  [...partsByName(parts)].map(([ref, part]) => (ref === part.ref ? part : { ...part, ref }))

const comparedPart =
  (board: Pick<BoardScene, 'version' | 'copper'>) =>
  ({ ref, value, footprint, uuid, x, y, angle, flipped, pads, attributes }: BoardPart): ComparedPart => ({
    ref,
    value: withBracedBars(value, board.version),
    footprint,
    uuid,
    x,
    y,
    angle,
    flipped,
    pads: pads
      .map((pad) => padText(pad, { angle, flipped }, board.copper))
      .sort()
      .join('\n'),
    pins: [
      ...new Map(pads.flatMap((pad) => (pad.number ? [[pad.number, withBracedBars(pad.net, board.version)]] : []))),
    ],
    fitted: !attributes.includes('dnp'),
    // Older versions say no more of a part than that there is nothing to buy.
    listed: !['exclude_from_bom', 'virtual'].some((mark) => attributes.includes(mark)),
  })

/**
 * KiCad's versions write the same pad in different ways, so it isn't compared as it stands in the file. On a part that lies on
 * the back, it is told as if the part lay on the front.
 */
function padText(
  { number, type, node, width, height, hole, layers, angle }: BoardPad,
  part: Pick<BoardPart, 'angle' | 'flipped'>,
  copper: string[],
): string {
  const side = part.flipped ? -1 : 1
  const turn = (Math.round((side * (angle - part.angle) + 720) * 100) / 100) % 180
  const [offsetX, offsetY] = padOffset(node)
  const places = child(node, 'at') ? [num(node, 'at'), side * num(node, 'at', 2)] : []
  const sizes = [...places, turn, width, height, hole?.width ?? 0, hole?.height ?? 0, offsetX, side * offsetY]
  const sides = [copper[0], copper.at(-1)].filter((layer) => layer !== undefined && layers.includes(layer)).length
  // KiCad gives no number to what joins nothing.
  const name = sides > 0 && type !== 'np_thru_hole' ? number : ''
  return [name, type, plainText(node[3]), sides, ...sizes.map(thousandths)].join(' ')
}

/**
 * Lengths that are written with up to five digits never lie at the edge of such a step, where the least error of a sum would
 * bring them into the next one.
 */
const thousandths = (size: number) => Math.floor((size + 0.000637) * 1000)

/** Every track as a text that is the same however it was drawn. Nets are left out: one may only have a new name. */
export const trackTexts = ({ tracks }: BoardScene): string[] => tracks.map(trackText)

export function trackText({ layer, points, width }: Track): string {
  const [[x1, y1] = [0, 0], [x2, y2, ...middle] = [0, 0]] = points
  const ends = [placeText([x1, y1]), placeText([x2, y2])].sort()
  return [layer, width.toFixed(3), ...ends, ...middle.map((value) => (value ?? 0).toFixed(2))].join(' ')
}

export const placeText = ([x, y]: Point): string => `${x.toFixed(3)},${y.toFixed(3)}`

/** What of a board its parts are read with, and what of each part. */
const OF_BOARD = new Set(['version', 'general', 'layers', 'setup', 'net'])
const OF_PART = new Set(['at', 'layer', 'property', 'fp_text', 'uuid', 'tstamp', 'attr', 'pad'])

/**
 * Reads the parts of one revision after another. Most of a large board is copper and drawings, which take several times as
 * long to read, and from one revision to the next most parts stay as they are: only the others are read.
 */
export function partsReader(): (data: Buffer) => ComparedPart[] {
  let last = { board: '', parts: new Map<string, ComparedPart>() }
  return (data) => {
    const lists = listsOfBoard(data)
    const textsOf = (names: Set<string>) => lists.flatMap((list) => (names.has(list.name) ? textIn(list) : []))
    const board = textsOf(OF_BOARD).join('\n')
    const known = last.board === board ? last.parts : new Map<string, ComparedPart>()
    const written = textsOf(FOOTPRINTS)
    const read = partsIn(
      board,
      written.filter((list) => !known.has(list)),
    )
    const parts = new Map(
      written.flatMap((list) => {
        const part = known.get(list) ?? read.get(list)
        return part ? [[list, part]] : []
      }),
    )
    last = { board, parts }
    return withNames([...parts.values()])
  }
}

/** The parts that are written like this on a board. */
function partsIn(board: string, lists: string[]): Map<string, ComparedPart> {
  const root = parse(`(kicad_pcb ${board}\n${lists.join('\n')})`).map((item) =>
    isPart(item) ? item.filter((of) => typeof of === 'string' || OF_PART.has(String(of[0]))) : item,
  )
  const written = new Map(root.filter(isPart).map((node, index) => [node, lists[index] ?? '']))
  const scene = sceneOf(root)
  return new Map(scene.parts.map((part) => [written.get(part.node) ?? '', comparedPart(scene)(part)]))
}

const isPart = (item: KicadList[number]): item is KicadList => FOOTPRINTS.has(String(item[0]))
