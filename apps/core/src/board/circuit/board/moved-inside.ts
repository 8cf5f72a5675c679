import { pose } from '@orvenix/common/kicad/pose'
import { clone, type KicadList, type KicadNode } from '@orvenix/common/kicad/tree'
import { apart, type Box } from '@orvenix/common/polygons'
import { isConnectorPart } from '../../pcb/connector-parts.ts'
import { partsByOwnName } from '../../pcb/part-names.ts'
import type { DesignRules } from '../../pcb/rules.ts'
import type { BoardPart, BoardScene } from '../../pcb/scene.ts'
import type { BoardDraft } from '../../route/board-draft.ts'
import { cutOff } from './board-size.ts'
import { areaOf, FreeRoom, type Moving } from './free-room.ts'
import { withoutTracksTo } from './left-tracks.ts'
import { listed } from './new-troubles.ts'
import { stand } from './part-node.ts'

/** In millimetres: plugs so near to an edge belong there, and go with it. */
const AT_EDGE = 1
/** How often parts that have nowhere to go may have others make room. */
const ROUNDS = 4

interface MovedPart {
  /** Where several share a reference, which of them. */
  name: string
  reference: string
  x: number
  y: number
}

interface Arranged {
  draft: BoardDraft
  /** Tracks and vias. */
  gone: ReadonlySet<KicadNode>
  moved: MovedPart[]
}

/**
 * A board that became smaller, with the parts that stood beyond its new edge at the nearest places with room for them, and smaller
 * ones out of their way. Tracks that led to these parts, are in their way or lie beyond the edge are gone: the router lays them anew.
 */
export async function movedInside(before: BoardScene, draft: BoardDraft, rules: DesignRules): Promise<Arranged> {
  const { scene } = draft
  const shift = { x: scene.box.maxX - before.box.maxX, y: scene.box.maxY - before.box.maxY }
  const names = [...partsByOwnName(scene.parts)]
  const beyond = names.filter(([, { box }]) => isBeyond(box, before.box, scene.box))
  const locked = beyond.flatMap(([name, part]) => (part.locked ? [name] : []))
  if (locked.length > 0)
    throw new Error(`Beyond the new edge are parts that are locked: ${listed(locked)}. Unlock them in KiCad.`)

  const giveWay = new Set<KicadNode>()
  for (let round = 1; ; round++) {
    const moving = names.flatMap(([name, part]): (Moving & { name: string })[] => {
      const isOver = beyond.some(([, one]) => one === part)
      if (!isOver && !giveWay.has(part.node)) return []
      const { box } = part
      const [x, y] = [box.maxX > scene.box.maxX ? shift.x : 0, box.maxY > scene.box.maxY ? shift.y : 0]
      const isBound = (side: 'maxX' | 'maxY') =>
        box[side] > before.box[side] - (isConnectorPart(part) ? AT_EDGE : 0) && isOver
      return [{ name, part, x, y, keepsX: isBound('maxX'), keepsY: isBound('maxY'), isOver }]
    })
    const arranged = await placed(moving, before, draft, rules)
    if ('draft' in arranged) return arranged
    const known = giveWay.size
    for (const { node } of arranged.inTheWay) giveWay.add(node)
    if (giveWay.size === known || round === ROUNDS)
      throw new Error(
        `The smaller board has no room for ${listed(arranged.without)}. Make it less small, remove parts, or put some on the other side with pcb_footprint. Where circuit_build has drawn the parts, it places them all anew with "size" and "arrange".`,
      )
  }
}

/** The board with all of these parts at new places, or those for which there is none and what could make room for them. */
async function placed(
  moving: (Moving & { name: string })[],
  before: BoardScene,
  draft: BoardDraft,
  rules: DesignRules,
): Promise<Arranged | { without: string[]; inTheWay: BoardPart[] }> {
  const pads = new Set<KicadNode>(moving.flatMap(({ part }) => part.pads.map(({ node }) => node)))
  const freed = pads.size > 0 ? await withoutTracksTo(draft, pads, true) : draft
  const rest = freed.without(new Set(cutOff(before, freed.scene, rules.edgeClearance).map(({ node }) => node)))
  const room = new FreeRoom(before, rest.scene, new Set(moving.map(({ part }) => part.node)), rules)
  const [places, tracks] = [new Map<KicadNode, KicadList>(), new Set<KicadNode>()]
  const moved: MovedPart[] = []
  const [without, inTheWay] = [[] as string[], [] as BoardPart[]]
  // Those that only make room come last.
  const order = (one: Moving) => (one.isOver ? 1e6 : 0) + areaOf(one.part.box)
  for (const one of moving.toSorted((a, b) => order(b) - order(a))) {
    const place = room.take(one)
    if (!place) {
      without.push(one.name)
      if (one.isOver) inTheWay.push(...room.inTheWayOf(one))
      continue
    }
    for (const track of place.tracks) tracks.add(track)
    const node = clone(one.part.node)
    const { x, y, angle } = pose(node)
    const now = { x: rounded(x + place.x), y: rounded(y + place.y) }
    stand(node, { ...now, angle }, rest.scene.version)
    places.set(one.part.node, node)
    moved.push({ name: one.name, reference: one.part.ref, ...now })
  }
  if (without.length > 0) return { without, inTheWay }
  const done = rest.without(tracks).withLists((list) => places.get(list) ?? list)
  const kept = new Set(done.scene.root)
  const laid = [...draft.scene.tracks, ...draft.scene.vias].map(({ node }) => node)
  return { draft: done, gone: new Set(laid.filter((node) => !kept.has(node))), moved }
}

/** Whether a part stood on the board, and its right or lower edge has passed some of it. */
const isBeyond = (part: Box, before: Box, now: Box): boolean =>
  !apart(part, before) && (['maxX', 'maxY'] as const).some((side) => now[side] < before[side] && part[side] > now[side])

const rounded = (value: number) => Math.round(value * 1000) / 1000
