import { pose } from '@orvenix/common/kicad/pose'
import { children, num, parse, type KicadList } from '@orvenix/common/kicad/tree'
import { apart, bounds, encloses, type Box, type Point, within } from '@orvenix/common/polygons'
import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import type { StaleCopper } from '@orvenix/model/pcb-inspection'
import { boxOf, closePairs } from './close-pairs.ts'
import { boardCopper, type Copper } from './copper.ts'
import { padsOf } from './pads.ts'
import type { PlacedParts } from './place.ts'
import { cornersOf, pointOf, textOf, writtenLayers } from '../read.ts'
import { boardAreas, sceneOf } from './scene.ts'
import {
  goThroughLists,
  listsIn,
  mentions,
  nameOf,
  readAll,
  readList,
  textIn,
  type WrittenList,
} from './written-lists.ts'

/** In millimetres: less room than this is none. */
const TOUCHING = 1e-4
/** What the rest of a board can't be read without. */
const FRAME = new Set(['version', 'layers', 'setup', 'net'])

/** What moving parts has left of the copper around each of them. Only what lies near them is read: boards are large. */
export function staleCopper({ after, moved }: PlacedParts): Record<string, StaleCopper> {
  const board = after.map((list) => ({ list, name: nameOf(list) }))
  const read = (isWanted: (item: NamedList) => boolean) => readAll(board.filter(isWanted).map(({ list }) => list))
  const frame = read(({ name }) => FRAME.has(name))
  const sceneWith = (items: KicadList[]) => sceneOf(['kicad_pcb', ...frame, ...items])
  const edges = read(({ list, name }) => name.startsWith('gr_') && mentions(list, OUTLINE_LAYER))
  const areas = boardAreas(sceneWith(edges.filter((item) => textOf(item, 'layer') === OUTLINE_LAYER)))
  const isOnBoard = (place: Point) =>
    areas.some(({ edge, holes }) => encloses(edge, place) && !holes.some((hole) => encloses(hole, place)))
  const items = copperItems(board)

  /** Each pad of a part with the copper that touches it. `written` is the part's place now: it doesn't touch itself. */
  const contacts = (part: KicadList, written: WrittenList) => {
    const pads = boardCopper(sceneWith([withoutTexts(part)])).filter((copper) => copper.kind === 'pad')
    if (pads.length === 0) return []
    const boxes = pads.map(boxOf)
    const room = {
      minX: Math.min(...boxes.map(({ minX }) => minX)) - 1,
      minY: Math.min(...boxes.map(({ minY }) => minY)) - 1,
      maxX: Math.max(...boxes.map(({ maxX }) => maxX)) + 1,
      maxY: Math.max(...boxes.map(({ maxY }) => maxY)) + 1,
    }
    const near = items.filter(({ list, boxes }) => list !== written && boxes.some((box) => !apart(box, room)))
    const others = boardCopper(sceneWith(near.map((item) => item.within(room))))
    const touched = new Map(pads.map((pad) => [pad as Copper, new Set<Copper>()]))
    for (const pair of closePairs([...pads, ...others.flatMap((copper) => partWithin(copper, room))], TOUCHING)) {
      if (!pair || (touched.has(pair.a) && touched.has(pair.b))) continue
      touched.get(pair.a)?.add(pair.b)
      touched.get(pair.b)?.add(pair.a)
    }
    return pads.map((pad) => ({ pad, touched: [...(touched.get(pad) ?? [])] }))
  }

  const counts = moved.map(({ reference, from, to, written }): [string, StaleCopper] => {
    // Other parts that have moved count where they are now.
    const [old, now] = [contacts(from, written), contacts(to, written)]
    const joined = (list: typeof old) =>
      list.map(({ pad, touched }) => touched.filter(({ net }) => net !== '' && net === pad.net))
    const [joinedBefore, joinedNow] = [joined(old), joined(now)]
    const reached = new Set(joinedNow.flat().map(nodeOf))
    const left = new Set(joinedBefore.flat().map(nodeOf))
    const shorted = new Set(
      now.flatMap(({ touched }, index) => touched.filter((copper) => !joinedNow[index]?.includes(copper))),
    )
    const open = now.flatMap(({ pad }, index) =>
      joinedBefore[index]?.length && !joinedNow[index]?.length ? [pad.net] : [],
    )
    const offBoard = areas.length > 0 && now.length > 0 && !now.some(({ pad }) => isOnBoard([pad.pad.x, pad.pad.y]))
    return [
      reference,
      {
        staleCount: [...left].filter((node) => node && !reached.has(node)).length,
        shortedCount: shorted.size,
        shortedNets: [...new Set([...shorted].map(({ net }) => net))],
        openNets: [...new Set(open)],
        offBoard,
      },
    ]
  })
  return Object.fromEntries(counts)
}

/** The list of a track or a via in the board's file. */
const nodeOf = (copper: Copper) =>
  copper.kind === 'track' ? copper.track.node : copper.kind === 'via' ? copper.via.node : undefined

interface NamedList {
  list: WrittenList
  name: string
}

/** Something that copper may belong to, with the boxes outside which it has none. */
interface CopperItem {
  list: WrittenList
  boxes: Box[]
  /** What of it is to be read for a box. */
  within: (room: Box) => KicadList
}

const EVERYWHERE: Box = { minX: -Infinity, minY: -Infinity, maxX: Infinity, maxY: Infinity }

/** Finds out where copper may be without reading all of it. */
function copperItems(board: NamedList[]): CopperItem[] {
  const tracks = board.filter(({ name }) => TRACKS.has(name)).map(({ list }) => list)
  const read = readAll(tracks)
  return [
    ...board.flatMap(({ list, name }): CopperItem[] => {
      if (TRACKS.has(name) || FRAME.has(name)) return []
      if (name === 'zone') return [zoneItem(list)]
      if (name === 'footprint' || name === 'module') {
        return [{ list, boxes: [partBox(list)], within: () => withoutTexts(readList(list)) }]
      }
      // Drawings and texts. What has no such layer isn't read, such as the letters of texts in silkscreen.
      if (!mentions(list, '.Cu')) return []
      const item = readList(list)
      return isCopper(item) ? [{ list, boxes: [EVERYWHERE], within: () => item }] : []
    }),
    ...tracks.map((list, index): CopperItem => {
      const item = read[index]!
      return { list, boxes: [trackBox(item)], within: () => item }
    }),
  ]
}

const TRACKS = new Set(['segment', 'arc', 'via'])

const boxAround = ([x, y]: Point, distance: number): Box => ({
  minX: x - distance,
  minY: y - distance,
  maxX: x + distance,
  maxY: y + distance,
})

function trackBox(item: KicadList): Box {
  if (item[0] === 'via') return boxAround(pointOf(item, 'at'), num(item, 'size'))
  const [start, end] = [pointOf(item, 'start'), pointOf(item, 'end')]
  const mid = item[0] === 'arc' ? pointOf(item, 'mid') : start
  const length = Math.hypot(end[0] - start[0], end[1] - start[1]) + Math.hypot(mid[0] - start[0], mid[1] - start[1])
  return boxAround(start, length + num(item, 'width'))
}

function partBox(list: WrittenList): Box {
  const items = listsIn(list).map((item) => ({ list: item, name: nameOf(item) }))
  const isDrawn = items.some(
    (item) => item.name.startsWith('fp_') && mentions(item.list, '.Cu') && isCopper(readList(item.list)),
  )
  if (isDrawn) return EVERYWHERE
  const part = readAll(items.filter(({ name }) => OF_PLACE.has(name)).map((item) => item.list))
  const { x, y } = pose(part)
  const sizes = padsOf(part).map((pad) => {
    const [[padX, padY], [width, height]] = [pointOf(pad, 'at'), pointOf(pad, 'size')]
    return Math.hypot(padX, padY) + (pad[3] === 'custom' ? Infinity : width + height)
  })
  return boxAround([x, y], Math.max(0, ...sizes))
}

const OF_PLACE = new Set(['at', 'transform', 'pad'])

const isCopper = (item: KicadList) => writtenLayers(item).some((layer) => layer.endsWith('.Cu'))

/** A zone whose filled areas are the same in a box, and have only few corners elsewhere. */
function zoneItem(list: WrittenList): CopperItem {
  const items = listsIn(list).map((item) => ({ list: item, name: nameOf(item) }))
  const isFill = ({ name }: NamedList) => name === 'filled_polygon'
  const rest = readAll(items.filter((item) => !isFill(item)).map((item) => item.list))
  const fills = items.filter(isFill).map((fill) => listsIn(fill.list))
  return {
    list,
    boxes: children(rest, 'polygon').map((outline) => bounds([cornersOf(outline).map(([x, y]): Point => [x, y])])),
    within: (room) => {
      const filled = fills.map((parts) => {
        const texts = parts.map((part) => (nameOf(part) === 'pts' ? cornersNear(part, room) : textIn(part)))
        return parse(`(filled_polygon ${texts.join(' ')})`)
      })
      return ['zone', ...rest, ...filled]
    },
  }
}

/**
 * The corners of a polygon without most of those outside a box: of those that follow each other on one side of it the first and
 * the last are enough. A filled area may have a hundred thousand, so nothing is made for each of them.
 */
function cornersNear({ data, start }: WrittenList, { minX, minY, maxX, maxY }: Box): string {
  const kept: number[] = []
  let [last, lastButOne] = [0, 0]
  goThroughLists(data, start, (from, end) => {
    // An arc always stays.
    const isCorner = data[from + 1] === LETTER_X
    const x = isCorner ? numberAt(data, from + 4) : NaN
    let behind = from + 4
    while (data[behind]! > SPACE) behind++
    const y = isCorner ? numberAt(data, behind + 1) : NaN
    const side = (x < minX ? 1 : 0) | (x > maxX ? 2 : 0) | (y < minY ? 4 : 0) | (y > maxY ? 8 : 0)
    if (last & lastButOne & side) kept.length -= 2
    else lastButOne = last
    kept.push(from, end)
    last = side
  })
  const corners = kept.flatMap((from, index) => (index % 2 ? [] : [data.toString('latin1', from, kept[index + 1])]))
  return `(pts ${corners.join(' ')})`
}

const [LETTER_X, SPACE, CLOSE, MINUS, POINT, ZERO, NINE] = [120, 32, 41, 45, 46, 48, 57] as const

/** A number as KiCad writes it, many times faster than by its text; NaN for any other. */
function numberAt(data: Buffer, start: number): number {
  const isNegative = data[start] === MINUS
  let [digits, scale, isBehindPoint] = [0, 1, false]
  for (let at = isNegative ? start + 1 : start; data[at]! > SPACE && data[at] !== CLOSE; at++) {
    const code = data[at]!
    if (code === POINT) isBehindPoint = true
    else if (code < ZERO || code > NINE) return NaN
    else {
      digits = digits * 10 + code - ZERO
      if (isBehindPoint) scale *= 10
    }
  }
  return (isNegative ? -digits : digits) / scale
}

const TEXTS = new Set(['property', 'fp_text', 'model'])

/** Their letters would take longer to draw than all the rest. */
const withoutTexts = (footprint: KicadList): KicadList => footprint.filter((item) => !TEXTS.has(String(item[0])))

/** What of a filled area lies in a box. */
function partWithin(copper: Copper, box: Box): Copper[] {
  if (copper.kind !== 'zone') return [copper]
  const outlines = copper.outlines.flatMap((outline) => {
    const points = within(outline.points, box)
    return points.length > 2 ? [{ ...outline, points }] : []
  })
  return outlines.length > 0 ? [{ ...copper, outlines }] : []
}
