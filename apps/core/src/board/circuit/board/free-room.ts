import type { KicadNode } from '@orvenix/common/kicad/tree'
import {
  apart,
  type Box,
  boxAround,
  bounds,
  circle,
  grown,
  overlap,
  rect,
  type Point,
  type Polygon,
} from '@orvenix/common/polygons'
import { boxOf, closePairs } from '../../pcb/close-pairs.ts'
import { isConnectorPart } from '../../pcb/connector-parts.ts'
import type { DesignRules } from '../../pcb/rules.ts'
import { type BoardPart, type BoardScene, onBoard } from '../../pcb/scene.ts'
import { LEAST_WIRE } from './part-room.ts'
import { edgesOf, neededGap, type Taken, takenByParts } from './taken-room.ts'

/** In millimetres: how far from its first place a part may stand, and how closely that room is searched. */
const [FARTHEST, STEP] = [20, 0.5]
/** How many millimetres a part goes farther rather than have one more track laid anew, or another part make room. */
const [TRACK, PART] = [0.5, 4]

/** In millimetres: what sums of places are off by. */
const HAIR = 0.001

/** A part that needs another place. */
export interface Moving {
  part: BoardPart
  /** How far it goes before it looks for room. */
  x: number
  y: number
  /** Whether it belongs to an edge, and so only goes along it. */
  keepsX: boolean
  keepsY: boolean
  /** It has to go, and may have smaller parts make room. */
  isOver: boolean
}

interface Place {
  /** How far the part goes in all. */
  x: number
  y: number
  /** Tracks and vias that are in its way there. */
  tracks: KicadNode[]
  /** So are these parts. */
  parts: BoardPart[]
  /** The part as it stands there. */
  standing: Standing
}

/** The room between the parts of a board. */
export class FreeRoom {
  readonly #before: BoardScene
  readonly #scene: BoardScene
  readonly #rules: DesignRules
  readonly #standing: Standing[]
  /** Tracks, vias and copper that is drawn. */
  readonly #laid: { body: Taken; box: Box }[]
  readonly #edges: Taken[]
  readonly #edgesBefore: Taken[]
  /** The most that anything has to keep off others. */
  readonly #widest: number

  /** `before` tells how far parts looked over the edge. The `moving` ones take no room yet. */
  constructor(before: BoardScene, scene: BoardScene, moving: ReadonlySet<KicadNode>, rules: DesignRules) {
    this.#before = before
    this.#scene = scene
    this.#rules = rules
    const parts = scene.parts.filter(({ node }) => !moving.has(node))
    this.#standing = parts.map((part) => this.#standingAt(part))
    this.#edges = edgesOf(scene, rules)
    this.#edgesBefore = edgesOf(before, rules)
    this.#laid = takenByParts({ ...scene, parts: [] }, rules).map((body) => ({ body, box: boxOf(body) }))
    const gaps = [...this.#standing.flatMap(({ copper }) => copper), ...this.#laid.map(({ body }) => body)]
    this.#widest = gaps.reduce((most, { gap }) => Math.max(most, gap), rules.largestClearance)
  }

  /** Gives a part the nearest free place, if there is one. */
  take(moving: Moving): Place | undefined {
    const place = this.#nearest(moving, () => false)
    if (place) this.#standing.push(place.standing)
    return place
  }

  /** The parts that would have to make room for one without a place. */
  inTheWayOf(moving: Moving): BoardPart[] {
    const size = areaOf(moving.part.box)
    const mayGo = (part: BoardPart) => !part.locked && !isConnectorPart(part) && areaOf(part.box) < size
    return this.#nearest(moving, mayGo)?.parts ?? []
  }

  #nearest({ part, x, y, keepsX, keepsY }: Moving, mayGo: (part: BoardPart) => boolean): Place | undefined {
    const own = this.#standingAt(part)
    const pads = part.pads.filter(onBoard(this.#before))
    const toEdge = this.#gapTo(this.#edgesBefore, own)
    const isOn = onBoard(this.#scene)
    let best: (Place & { cost: number }) | undefined
    for (const [right, down] of ways(keepsX, keepsY)) {
      const far = Math.hypot(right, down)
      if (best && far >= best.cost) break
      const at: Point = [x + right, y + down]
      if (!this.#isInside(part.box, at) || !pads.every((pad) => isOn({ x: pad.x + at[0], y: pad.y + at[1] }))) continue
      const there = movedBy(own, ...at)
      const found = this.#at(there, mayGo)
      // Some are soldered at the very edge.
      if (!found || this.#gapTo(this.#edges, there) < toEdge - HAIR) continue
      const cost = far + found.tracks.length * TRACK + found.parts.length * PART
      if (cost < (best?.cost ?? Infinity)) best = { x: at[0], y: at[1], ...found, standing: there, cost }
    }
    return best
  }

  /** What looked over an edge may do so again, as far as before. */
  #isInside({ minX, minY, maxX, maxY }: Box, [x, y]: Point): boolean {
    const [old, now] = [this.#before.box, this.#scene.box]
    return (
      maxX + x - now.maxX <= Math.max(0, maxX - old.maxX) + HAIR &&
      maxY + y - now.maxY <= Math.max(0, maxY - old.maxY) + HAIR &&
      now.minX - minX - x <= Math.max(0, old.minX - minX) + HAIR &&
      now.minY - minY - y <= Math.max(0, old.minY - minY) + HAIR
    )
  }

  /** How near the copper of a part is to some edges, if that is nearer than it should be. */
  #gapTo(edges: Taken[], { copper }: Standing): number {
    let least = this.#rules.edgeClearance
    const isEdge = new Set(edges)
    for (const pair of closePairs([...edges, ...copper], least, (a, b) => isEdge.has(a) !== isEdge.has(b)))
      if (pair) least = Math.min(least, pair.gap)
    return least
  }

  /** What a part there would be too near to; nothing if any of it can't go. */
  #at(own: Standing, mayGo: (part: BoardPart) => boolean): Pick<Place, 'tracks' | 'parts'> | undefined {
    const reach = grown(own.box, this.#widest)
    const near = this.#standing.filter(({ box }) => !apart(box, reach))
    const parts = new Set(near.flatMap((other) => (isOn(own, other) ? [other.part] : [])))
    for (const part of parts) if (!mayGo(part)) return undefined
    const laid = this.#laid.flatMap(({ body, box }) => (apart(box, reach) ? [] : [body]))
    const owners = new Map(near.flatMap(({ part, copper }) => copper.map((body) => [body, part] as const)))
    const mine = new Set(own.copper)
    const tracks = new Set<KicadNode>()
    const isOther = (a: Taken, b: Taken) => mine.has(a) !== mine.has(b)
    for (const pair of closePairs([...own.copper, ...laid, ...owners.keys()], this.#widest, isOther)) {
      if (!pair || pair.gap >= neededGap(pair.a, pair.b)) continue
      const other = mine.has(pair.a) ? pair.b : pair.a
      const part = owners.get(other)
      if (part && mayGo(part)) parts.add(part)
      else if (other.laid && !other.laid.locked) tracks.add(other.laid.node)
      else return undefined
    }
    return { tracks: [...tracks], parts: [...parts] }
  }

  #standingAt(part: BoardPart): Standing {
    const alone = { ...this.#scene, parts: [part], tracks: [], vias: [], drawings: [], copperTexts: [] }
    const copper = takenByParts(alone, this.#rules)
    const { minX, minY, maxX, maxY } = part.box
    const around = part.pads.length > 0 ? [rect([minX, minY], [maxX, maxY])] : [] // pictures and texts take no room
    const contours = part.hasCourtyard ? part.contours : around
    const pierced = part.pads.flatMap(({ hole, width, height }) =>
      hole && hole.width >= LEAST_WIRE ? [circle([hole.x, hole.y], Math.max(width, height) / 2)] : [],
    )
    return { part, copper, contours, pierced, box: boxAround([part.box, ...copper.map(boxOf), bounds(contours)]) }
  }
}

interface Standing {
  part: BoardPart
  copper: Taken[]
  /** On its side of the board. */
  contours: Polygon[]
  /** Where it comes through on the other side. */
  pierced: Polygon[]
  box: Box
}

function isOn(one: Standing, other: Standing): boolean {
  const meet = (some: Polygon[], others: Polygon[]) => some.some((a) => others.some((b) => overlap(a, b)))
  if (one.part.flipped === other.part.flipped) return meet(one.contours, other.contours)
  return meet(one.pierced, other.contours) || meet(one.contours, other.pierced)
}

function movedBy({ part, copper, contours, pierced, box }: Standing, x: number, y: number): Standing {
  const moved = (points: Point[]) => points.map(([a, b]): Point => [a + x, b + y])
  return {
    part,
    copper: copper.map((body) => ({
      ...body,
      outlines: body.outlines.map((outline) => ({ ...outline, points: moved(outline.points) })),
    })),
    contours: contours.map(moved),
    pierced: pierced.map(moved),
    box: { minX: box.minX + x, minY: box.minY + y, maxX: box.maxX + x, maxY: box.maxY + y },
  }
}

export const areaOf = ({ minX, minY, maxX, maxY }: Box): number => (maxX - minX) * (maxY - minY)

/** Ways to go, the shortest first: only along its edge for what belongs there. */
function ways(keepsX: boolean, keepsY: boolean): Point[] {
  const count = FARTHEST / STEP
  const steps = Array.from({ length: 2 * count + 1 }, (_, index) => (index - count) * STEP)
  return (keepsX ? [0] : steps)
    .flatMap((right) => (keepsY ? [0] : steps).map((down): Point => [right, down]))
    .filter((way) => Math.hypot(...way) <= FARTHEST)
    .toSorted((a, b) => Math.hypot(...a) - Math.hypot(...b))
}
