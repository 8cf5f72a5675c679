import { geometry } from '@orvenix/common/kicad/footprint'
import { pose, worldPoint } from '@orvenix/common/kicad/pose'
import { child, children, clone, type KicadList, type KicadNode, num, set, val } from '@orvenix/common/kicad/tree'
import { apart, grown } from '@orvenix/common/polygons'
import { partsByOwnName } from '../../pcb/part-names.ts'
import type { BoardScene } from '../../pcb/scene.ts'
import { flag } from '../../read.ts'
import { textWidth } from '../../stroke-text.ts'
import { courtyard, meet, pierced } from './part-room.ts'
import { printsOn } from './taken-room.ts'
import { around, type Box } from '../room.ts'

/** In millimetres: the letters of references. */
const LETTERS = 0.8

type Spot = [x: number, y: number, angle: number]

/**
 * References stand beside their parts, where nothing else is, and read from below or from the right. Without room they are
 * hidden. Only `fitted` parts need a new place for theirs. `prints` are those of the board itself.
 */
export function placeReferences(
  fitted: readonly KicadList[],
  others: readonly KicadList[],
  prints: readonly Box[],
  room: Box,
): void {
  const parts = [...fitted, ...others]
  const own = new Map(parts.map((node) => [node, printed(node)]))
  const yards = new Map(parts.map((node) => [node, onBoard(node, courtyard(node))]))
  const texts = [...others.flatMap(referenceBox), ...prints]
  for (const node of fitted) {
    const field = referenceField(node)
    if (!field) continue
    const ref = val(field[2])
    const besides = [...yards].flatMap(([other, boxes]) => (other === node ? [] : boxes))
    const taken = [...besides, ...[...own.values()].flat(), ...texts]
    const [long, high] = roomOf(ref)
    const boxAt = ([x, y, angle]: Spot): Box => {
      const [width, height] = angle ? [high, long] : [long, high]
      return [x - width / 2, y - height / 2, x + width / 2, y + height / 2]
    }
    const spots = spotsAround(around(own.get(node) ?? []), long, high)
    const isBeside = (yards.get(node) ?? []).every(([left]) => left > room[2])
    const free = spots.find((spot) => {
      const box = boxAt(spot)
      const isIn =
        isBeside ||
        (box[0] > room[0] + 0.3 && box[1] > room[1] + 0.3 && box[2] < room[2] - 0.3 && box[3] < room[3] - 0.3)
      return isIn && !taken.some((other) => meet(box, other))
    })
    const spot = free ?? (spots[0] as Spot)
    set(field, 'at', [...ownPlace(node, spot), spot[2]].map(String))
    const mirror = children(child(field, 'effects') ?? [], 'justify').filter((justify) => justify.includes('mirror'))
    const font: KicadList = ['font', ['size', String(LETTERS), String(LETTERS)], ['thickness', '0.12']]
    set(field, 'effects', [font, ...mirror])
    const value = children(node, 'property').find((entry) => val(entry[1]) === 'Value')
    if (value && !flag(value, 'hide')) set(value, 'hide', ['yes'])
    if (free) texts.push(boxAt(free))
    else if (!flag(field, 'hide')) set(field, 'hide', ['yes'])
  }
}

const roomOf = (ref: string): [long: number, high: number] => [textWidth(ref, LETTERS) + 0.4, LETTERS + 0.5]

/** In the part's own millimetres. */
function ownPlace(node: KicadList, [x, y]: Spot): number[] {
  const at = pose(node)
  const own = worldPoint({ x: 0, y: 0, angle: -at.angle }, x - at.x, y - at.y)
  return own.map((value) => Math.round(value * 1000) / 1000)
}

/** Whether a reference stands just where `placeReferences` puts them: one that its designer has placed hardly ever does. */
function isPlacedHere(node: KicadList): boolean {
  const field = referenceField(node)
  if (!field || lettersOf(node) !== LETTERS) return false
  const spots = spotsAround(around(printed(node)), ...roomOf(val(field[2])))
  return spots.some((spot) =>
    ownPlace(node, spot).every((own, axis) => Math.abs(own - num(field, 'at', axis + 1)) < 0.002),
  )
}

/** In millimetres: no reference is farther from its part. */
const NEAR = 6

/**
 * Parts that have moved, as far as their references lie on something now: these get other places. Only those that were placed here;
 * all others stand as their designer wants them.
 */
export function withClearReferences(scene: BoardScene, moved: ReadonlySet<string>): Map<KicadNode, KicadList> {
  const { minX, minY, maxX, maxY } = scene.box
  const changed = new Map<KicadNode, KicadList>()
  const printsOf = { F: printsOn(scene, 'F'), B: printsOn(scene, 'B') }
  for (const [name, part] of partsByOwnName(scene.parts)) {
    const [text] = moved.has(name) ? referenceBox(part.node) : []
    if (!text || !isPlacedHere(part.node)) continue
    const near = scene.parts.filter(
      (other) => other !== part && other.flipped === part.flipped && !apart(grown(part.box, NEAR), other.box),
    )
    const others = near.map(({ node }) => changed.get(node) ?? node)
    const prints = printsOf[part.flipped ? 'B' : 'F']
    const taken = [part.node, ...others].flatMap(printed).concat(
      others.flatMap((other) => [...onBoard(other, courtyard(other)), ...referenceBox(other)]),
      prints,
    )
    const isOut = text[0] < minX || text[1] < minY || text[2] > maxX || text[3] > maxY
    if (!isOut && !taken.some((box) => meet(text, box))) continue
    const node = clone(part.node)
    placeReferences([node], others, prints, [minX, minY, maxX, maxY])
    changed.set(part.node, node)
  }
  return changed
}

/** Above and below, beside, and at last in the middle, where the part hides it. */
function spotsAround([left, top, right, bottom]: Box, long: number, high: number): Spot[] {
  const [x, y] = [(left + right) / 2, (top + bottom) / 2]
  return [
    ...[0, -1, 1].flatMap((side): Spot[] => [
      [x + (side * (right - left - long)) / 2, top - high / 2, 0],
      [x + (side * (right - left - long)) / 2, bottom + high / 2, 0],
    ]),
    [left - high / 2, y, 90],
    [right + high / 2, y, 90],
    [right + long / 2, y, 0],
    [left - long / 2, y, 0],
    [x, y, 0],
  ]
}

/** Boxes of a footprint as they lie on the board. */
function onBoard(node: KicadList, boxes: Box[]): Box[] {
  const at = pose(node)
  return boxes.map(([left, top, right, bottom]) => {
    const corners = [
      [left, top],
      [right, top],
      [left, bottom],
      [right, bottom],
    ].map(([x = 0, y = 0]) => worldPoint(at, x, y))
    return around(corners.map(([x, y]) => [x, y, x, y]))
  })
}

/** Where the pins of a part come out on the other side of the board. */
export const pinsOnBoard = (node: KicadList): Box[] => onBoard(node, pierced(node))

const referenceField = (node: KicadList) => children(node, 'property').find((entry) => val(entry[1]) === 'Reference')

/** How large a reference is written. */
const lettersOf = (node: KicadList) =>
  num(child(child(referenceField(node) ?? [], 'effects') ?? [], 'font') ?? [], 'size', 1, 1)

/** Where a reference is printed already. */
export function referenceBox(node: KicadList): Box[] {
  const field = referenceField(node)
  if (!field || flag(field, 'hide')) return []
  const [x, y] = worldPoint(pose(node), num(field, 'at'), num(field, 'at', 2))
  const size = lettersOf(node)
  const [long, high] = [textWidth(val(field[2]), size) + 0.2, size + 0.3]
  const [width, height] = num(field, 'at', 3) % 180 === 0 ? [long, high] : [high, long]
  return [[x - width / 2, y - height / 2, x + width / 2, y + height / 2]]
}

/** What a footprint prints on the board, texts apart, and its pads. */
function printed(node: KicadList): Box[] {
  const { shapes, pads } = geometry(node)
  const silk = shapes.filter(({ layer }) => layer.endsWith('.SilkS'))
  return onBoard(node, [
    ...silk.map(({ type, points, start, end }): Box => {
      const radius = type === 'fp_circle' ? Math.hypot(end[0] - start[0], end[1] - start[1]) : 0
      const box = around(
        (points.length > 0 ? points : radius > 0 ? [start] : [start, end]).map(([x, y]) => [x, y, x, y]),
      )
      return [box[0] - radius, box[1] - radius, box[2] + radius, box[3] + radius]
    }),
    ...pads.map(({ x, y, w, h, angle }): Box => {
      const [width, height] = Math.round(angle / 90) % 2 === 0 ? [w, h] : [h, w]
      return [x - width / 2, y - height / 2, x + width / 2, y + height / 2]
    }),
  ])
}
