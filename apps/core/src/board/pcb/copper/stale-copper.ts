import { bounds, grown, type Point } from '@orvenix/common/polygons'
import type { KicadList } from '@orvenix/common/kicad/tree'
import type { StaleCopper } from '@orvenix/model/pcb-inspection'
import { writtenId } from '../../read.ts'
import { boxOf, closePairs } from '../close-pairs.ts'
import { boardCopper, type Copper } from './copper.ts'
import { partsByOwnName } from '../part-names.ts'
import { sceneNear } from '../scene-near.ts'
import { type BoardPart, type BoardScene, onBoard } from '../scene.ts'

/** In millimetres: less room than this is none. */
const TOUCHING = 1e-4

/**
 * What moving some parts has left of the copper around each of them, and the ids of the parts and of the tracks and vias that
 * no longer reach them.
 */
export function staleCopper(
  before: BoardScene,
  after: BoardScene,
  references: string[],
): { staleCopper: Record<string, StaleCopper>; left: string[] } {
  const named = [before, after].map(({ parts }) => partsByOwnName(parts))
  const isOnBoard = onBoard(after)
  const found = references.flatMap((reference) => {
    const [from, to] = named.map((parts) => parts.get(reference))
    return from && to ? [{ reference, to, ...staleAround(from, to, after, isOnBoard) }] : []
  })
  return {
    staleCopper: Object.fromEntries(found.map(({ reference, stale }) => [reference, stale])),
    // Boards from before KiCad 6 have lists without an id: nobody could tell them from one another later.
    left: found.flatMap(({ to, left }) => [to.uuid, ...left.map(writtenId)]).filter((id) => id !== ''),
  }
}

function staleAround(
  from: BoardPart,
  to: BoardPart,
  scene: BoardScene,
  isOnBoard: ReturnType<typeof onBoard>,
): { stale: StaleCopper; left: KicadList[] } {
  // Other parts that have moved count where they are now.
  const [old, now] = [contacts(from, to, scene), contacts(to, to, scene)]
  const joined = (list: typeof old) =>
    list.map(({ pad, touched }) => touched.filter(({ net }) => net !== '' && net === pad.net))
  const [joinedBefore, joinedNow] = [joined(old), joined(now)]
  const reached = new Set(joinedNow.flat().map(nodeOf))
  const before = new Set(joinedBefore.flat().map(nodeOf))
  const left = [...before].flatMap((node) => (node && !reached.has(node) ? [node] : []))
  const shorted = new Set(
    now.flatMap(({ touched }, index) => touched.filter((copper) => !joinedNow[index]?.includes(copper))),
  )
  const open = now.flatMap(({ pad }, index) =>
    joinedBefore[index]?.length && !joinedNow[index]?.length ? [pad.net] : [],
  )
  const stale = {
    staleCount: left.length,
    shortedCount: shorted.size,
    shortedNets: [...new Set([...shorted].map(({ net }) => net))],
    openNets: [...new Set(open)],
    offBoard: now.length > 0 && !now.some(({ pad }) => isOnBoard(pad.pad)),
  }
  return { stale, left }
}

/** Each pad of a part with the copper that touches it. `itself` is the same part in the scene: it doesn't touch itself. */
function contacts(part: BoardPart, itself: BoardPart, scene: BoardScene) {
  const only = { copper: scene.copper, parts: [part], tracks: [], vias: [], zones: [], drawings: [], copperTexts: [] }
  const pads = boardCopper(only).filter((copper) => copper.kind === 'pad')
  if (pads.length === 0) return []
  const boxes = pads.map(boxOf)
  const room = grown(
    bounds(
      boxes.map(({ minX, minY, maxX, maxY }): Point[] => [
        [minX, minY],
        [maxX, maxY],
      ]),
    ),
    1,
  )
  const others = boardCopper(sceneNear(scene, [room])).filter((copper) => !('part' in copper && copper.part === itself))
  const touched = new Map(pads.map((pad) => [pad as Copper, new Set<Copper>()]))
  for (const pair of closePairs([...pads, ...others], TOUCHING)) {
    if (!pair || (touched.has(pair.a) && touched.has(pair.b))) continue
    touched.get(pair.a)?.add(pair.b)
    touched.get(pair.b)?.add(pair.a)
  }
  return pads.map((pad) => ({ pad, touched: [...(touched.get(pad) ?? [])] }))
}

/** The list of a track or a via in the board's file. */
const nodeOf = (copper: Copper) =>
  copper.kind === 'track' ? copper.track.node : copper.kind === 'via' ? copper.via.node : undefined
