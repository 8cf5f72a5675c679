import { pose } from '@orvenix/common/kicad/pose'
import { child, children, num, type KicadList, type KicadNode } from '@orvenix/common/kicad/tree'
import { apart, bounds, encloses, type Box, type Point, within } from '@orvenix/common/polygons'
import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import type { StaleCopper } from '@orvenix/model/pcb-inspection'
import { boxOf, closePairs } from './close-pairs.ts'
import { boardCopper, type Copper } from './copper.ts'
import { padsOf } from './pads.ts'
import type { PlacedParts } from './place.ts'
import { cornersOf, pointOf, textOf, writtenLayers } from '../read.ts'
import { boardAreas, sceneOf } from './scene.ts'

/** In millimetres: less room than this is none. */
const TOUCHING = 1e-4
/** What the rest of a board can't be read without. */
const FRAME = new Set(['version', 'layers', 'setup', 'net'])

/** What moving parts has left of the copper around each of them. Only what lies near them is read: boards are large. */
export function staleCopper({ after, moved }: PlacedParts): Record<string, StaleCopper> {
  const frame = after.filter((item) => typeof item === 'string' || FRAME.has(String(item[0])))
  const copperOf = (items: KicadNode[]) => boardCopper(sceneOf([...frame, ...items]))
  const drawings = after.filter((item) => typeof item !== 'string' && textOf(item, 'layer') === OUTLINE_LAYER)
  const areas = boardAreas(sceneOf([...frame, ...drawings]))
  const isOnBoard = (place: Point) =>
    areas.some(({ edge, holes }) => encloses(edge, place) && !holes.some((hole) => encloses(hole, place)))

  /** Each pad of a part with the copper that touches it. */
  const contacts = (part: KicadList, board: KicadNode[]) => {
    const pads = copperOf([withoutTexts(part)]).filter((copper) => copper.kind === 'pad')
    if (pads.length === 0) return []
    const boxes = pads.map(boxOf)
    const room = {
      minX: Math.min(...boxes.map(({ minX }) => minX)) - 1,
      minY: Math.min(...boxes.map(({ minY }) => minY)) - 1,
      maxX: Math.max(...boxes.map(({ maxX }) => maxX)) + 1,
      maxY: Math.max(...boxes.map(({ maxY }) => maxY)) + 1,
    }
    const others = copperOf(
      board.flatMap((item) => (item === part || typeof item === 'string' ? [] : near(item, room))),
    )
    const touched = new Map(pads.map((pad) => [pad as Copper, new Set<Copper>()]))
    for (const pair of closePairs([...pads, ...others.flatMap((copper) => partWithin(copper, room))], TOUCHING)) {
      if (!pair || (touched.has(pair.a) && touched.has(pair.b))) continue
      touched.get(pair.a)?.add(pair.b)
      touched.get(pair.b)?.add(pair.a)
    }
    return pads.map((pad) => ({ pad, touched: [...(touched.get(pad) ?? [])] }))
  }

  const counts = moved.map(({ reference, from, to }): [string, StaleCopper] => {
    // Other parts that have moved count where they are now.
    const [old, now] = [
      contacts(
        from,
        after.filter((item) => item !== to),
      ),
      contacts(to, after),
    ]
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

/** A list if copper of it may reach into a box, found out without reading all of it. Filled areas lose their far corners. */
function near(item: KicadList, room: Box): KicadList[] {
  if (!isNear(item, room)) return []
  if (item[0] === 'footprint' || item[0] === 'module') return [withoutTexts(item)]
  if (item[0] !== 'zone') return [item]
  return [item.map((part) => (part[0] === 'filled_polygon' ? withoutFarCorners(part as KicadList, room) : part))]
}

function isNear(item: KicadList, room: Box): boolean {
  const reaches = ([x, y]: Point, distance: number) =>
    !apart({ minX: x - distance, minY: y - distance, maxX: x + distance, maxY: y + distance }, room)
  switch (item[0]) {
    case 'segment':
    case 'arc': {
      const [start, end] = [pointOf(item, 'start'), pointOf(item, 'end')]
      const mid = item[0] === 'arc' ? pointOf(item, 'mid') : start
      const length = Math.hypot(end[0] - start[0], end[1] - start[1]) + Math.hypot(mid[0] - start[0], mid[1] - start[1])
      return reaches(start, length + num(item, 'width'))
    }
    case 'via':
      return reaches(pointOf(item, 'at'), num(item, 'size'))
    case 'zone':
      return children(item, 'polygon').some((outline) => {
        return !apart(bounds([cornersOf(outline).map(([x, y]): Point => [x, y])]), room)
      })
    case 'footprint':
    case 'module': {
      const { x, y } = pose(item)
      const drawn = item.some((part) => String(part[0]).startsWith('fp_') && isCopper(part as KicadList))
      const sizes = padsOf(item).map((pad) => {
        const [[padX, padY], [width, height]] = [pointOf(pad, 'at'), pointOf(pad, 'size')]
        return Math.hypot(padX, padY) + (pad[3] === 'custom' ? Infinity : width + height)
      })
      return drawn || reaches([x, y], Math.max(0, ...sizes))
    }
    default:
      return isCopper(item)
  }
}

const isCopper = (item: KicadList) => writtenLayers(item).some((layer) => layer.endsWith('.Cu'))

/**
 * A polygon that is the same in a box, and has only few corners elsewhere: of those that follow each other on one side of the
 * box the first and the last are enough. A filled area may have a hundred thousand.
 */
function withoutFarCorners(polygon: KicadList, { minX, minY, maxX, maxY }: Box): KicadList {
  const corners: KicadNode[] = []
  const sides: number[] = []
  for (const corner of child(polygon, 'pts') ?? []) {
    const [x, y] = corner[0] === 'xy' ? [Number(corner[1]), Number(corner[2])] : [minX, minY]
    const side = (x < minX ? 1 : 0) | (x > maxX ? 2 : 0) | (y < minY ? 4 : 0) | (y > maxY ? 8 : 0)
    if ((sides.at(-1) ?? 0) & (sides.at(-2) ?? 0) & side) {
      corners.pop()
      sides.pop()
    }
    corners.push(corner)
    sides.push(side)
  }
  return polygon.map((part) => (part[0] === 'pts' ? corners : part))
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
