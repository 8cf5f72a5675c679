import { child, children, type KicadList, num, val } from '@orvenix/common/kicad/tree'
import { apart, grown, type Point } from '@orvenix/common/polygons'
import { checkPcb } from '../../checks/check-pcb.ts'
import { type Body, boxOf, closePairs } from '../../pcb/close-pairs.ts'
import { bareHoles, boardCopper, clearanceOf } from '../../pcb/copper/copper.ts'
import { edgeLines } from '../../pcb/edges.ts'
import type { DesignRules } from '../../pcb/rules.ts'
import { boardAreas, type BoardScene, onBoard, sceneOf, type Track, type Via } from '../../pcb/scene.ts'
import { closedWay } from '../../shapes.ts'
import type { Box } from '../room.ts'

/** Around the whole board. */
export function boardRoom(board: KicadList): Box {
  const points = boardAreas(sceneOf(board)).flatMap(({ edge }) => edge)
  if (points.length === 0) throw new Error('The board has no closed outline.')
  return boxAround(points)
}

const boxAt = (x: number, y: number, size: number): Box => [x - size / 2, y - size / 2, x + size / 2, y + size / 2]

/** The room of a line, piece by piece since it may run at an angle. */
function piecesOf([x, y]: Point, [endX, endY]: Point, width: number): Box[] {
  const [dx, dy] = [endX - x, endY - y]
  const count = Math.ceil(Math.hypot(dx, dy) / 1.5) + 1
  return Array.from({ length: count }, (_, index) => boxAt(x + (dx * index) / count, y + (dy * index) / count, width))
}

/** Where the front is taken by tracks. */
export function tracksOn(board: KicadList): Box[] {
  const vias = children(board, 'via').map((via) => boxAt(num(via, 'at'), num(via, 'at', 2), num(via, 'size')))
  const tracks = children(board, 'segment').flatMap((track): Box[] => {
    if (val(child(track, 'layer')?.[1]) !== 'F.Cu') return []
    const [start, end] = ['start', 'end'].map((key): Point => [num(track, key), num(track, key, 2)])
    return piecesOf(start!, end!, num(track, 'width') + 0.4)
  })
  return [...vias, ...tracks]
}

/** Where a side shows lines and texts of the board itself, which people want to read. */
export const printsOn = ({ drawings, texts }: BoardScene, side: 'F' | 'B' = 'F'): Box[] =>
  [...drawings, ...texts].flatMap((drawn) => {
    if (drawn.layer !== `${side}.SilkS`) return []
    const way = closedWay(drawn)
    return way.slice(1).flatMap((end, index) => piecesOf(way[index]!, end, drawn.width))
  })

/** Copper or a hole of a board, or its edge, with the room that others have to leave. */
export type Taken = Body & { gap: number; laid?: Track | Via }

/** How far two of them have to be from each other: holes and edges say so alone. */
export function neededGap(a: Taken, b: Taken): number {
  const [one, other] = [a, b].map((body) => ('net' in body ? undefined : body.gap))
  return one ?? other ?? Math.max(a.gap, b.gap)
}

/** What pads have to keep off: copper, holes and the edge of the board. */
const takenCopper = (scene: BoardScene, rules: DesignRules): Taken[] => [
  ...takenByParts(scene, rules),
  ...edgesOf(scene, rules),
]

/** The same without the edge. */
export function takenByParts(scene: BoardScene, rules: DesignRules): Taken[] {
  return [
    ...boardCopper({ ...scene, zones: [] }).map((copper) => {
      const laid = copper.kind === 'track' ? copper.track : copper.kind === 'via' ? copper.via : undefined
      return { ...copper, gap: clearanceOf(copper, rules), ...(laid && { laid }) }
    }),
    ...bareHoles(scene, rules).map((hole) => ({ ...hole, gap: hole.clearance })),
  ]
}

/** The edges of a board and of its cut-outs. */
export const edgesOf = (scene: BoardScene, { edgeClearance }: DesignRules): Taken[] =>
  edgeLines(scene).map((line) => ({ layers: -1, outlines: [line], gap: edgeClearance }))

/**
 * Tells of a part whether its pads and holes lie on a board and keep off its edge and all tracks, vias, pads and holes on it, and
 * whether it may stand there.
 */
export function roomForPads(scene: BoardScene, rules: DesignRules): (part: KicadList) => boolean {
  const taken = takenCopper(scene, rules).map((body) => ({ body, box: boxOf(body) }))
  const widest = taken.reduce((most, { body }) => Math.max(most, body.gap), rules.largestClearance)
  const known = scene.root.filter((item) => /^(?:version|general|layers|setup|net)$/.test(String(item[0])))
  const keptOut = children(scene.root, 'zone').filter((zone) => child(zone, 'keepout'))
  const isOnBoard = onBoard(scene)
  return (part) => {
    const alone = sceneOf(['kicad_pcb', ...known, part])
    if (!alone.parts.every(({ pads }) => pads.every(isOnBoard))) return false
    const own = new Set(takenCopper(alone, rules))
    const reach = [...own].map((body) => grown(boxOf(body), widest))
    const near = taken.flatMap(({ body, box }) => (reach.some((place) => !apart(place, box)) ? [body] : []))
    const pairs = closePairs([...own, ...near], widest, (a, b) => own.has(a) !== own.has(b))
    for (const pair of pairs) if (pair && pair.gap < neededGap(pair.a, pair.b)) return false
    return keptOut.length === 0 || !isKeptOut(sceneOf(['kicad_pcb', ...known, ...keptOut, part]), rules)
  }
}

/** Whether something of a part is where a board wants nothing like that. */
function isKeptOut(scene: BoardScene, rules: DesignRules): boolean {
  const check = checkPcb(scene, rules)
  let step = check.next()
  while (!step.done) step = check.next()
  return step.value.violations.some(({ type }) => type === 'items_not_allowed')
}

/** Where somebody wants no parts, and where a board that isn't a rectangle has gaps, millimetre by millimetre. */
export function forbiddenOn(scene: BoardScene, [left, top, right, bottom]: Box): Box[] {
  const keptOut = scene.zones.flatMap(({ keepout, outlines }) => (keepout.length > 0 ? outlines : []))
  const isOnBoard = onBoard(scene)
  const gaps: Box[] = []
  for (let x = left + 0.5; x < right; x++) {
    for (let y = top + 0.5; y < bottom; y++) {
      if (!isOnBoard({ x, y })) gaps.push([x - 1, y - 1, x + 1, y + 1])
    }
  }
  return [...keptOut.map(boxAround), ...gaps]
}

function boxAround(points: [x: number, y: number, ...unknown[]][]): Box {
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]
}
