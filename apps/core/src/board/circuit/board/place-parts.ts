import { geometry } from '@orvenix/common/kicad/footprint'
import type { Pose } from '@orvenix/common/kicad/pose'
import { child, children, type KicadList, num, val } from '@orvenix/common/kicad/tree'
import { Cells } from '../../pcb/close-pairs.ts'
import { textOf } from '../../read.ts'
import { isGround } from '../circuit.ts'
import {
  courtyard,
  edgeMark,
  extent,
  keptFree,
  leaningBox,
  meet,
  pierced,
  sideOf,
  turned,
  turnedBox,
} from './part-room.ts'
import { moduleWay } from './module-way.ts'
import { around, type Box } from '../room.ts'

/** A part that is to stand on a board. */
export interface Placeable {
  ref: string
  block: string
  /** The footprint at the origin, without a turn. */
  node: KicadList
  /** The net of each pad, by its number. */
  nets: ReadonlyMap<string, string>
  /** Where it stands already. */
  stays?: Pose
}

interface Part {
  ref: string
  block: string
  /** The room that it takes, for each quarter turn: around it, and piece by piece. */
  boxes: Box[]
  pieces: Box[][]
  /** The room that it takes on the other side of the board: where its pins come out, and around an antenna. */
  behind: Box[][]
  isOnBack: boolean
  /** The part itself: an antenna may want room beyond the board. */
  bodies: Box[]
  pads: { net: string; x: number; y: number }[]
  /** For what looks over the edge: its way out, in quarter turns, and how far from its origin the edge is. */
  edge: { way: number; far: number; isUpright?: boolean } | undefined
  isFixed: boolean
  isPlug: boolean
  /** For a screw. */
  isHole: boolean
  x: number
  y: number
  turn: number
  /** The chip that a capacitor belongs to, or all that a test point of a supply may join. */
  partner: { parts: Part[]; net: string } | undefined
  nets: string[]
}

/** Between two courtyards, so that tracks find a way. */
const ROOM = 0.35
/** Between a hole and others: heads of screws and washers are wider than they should be. */
const SCREW_ROOM = 1.5
const EDGE = 1
/** How much overlaps count at last, against the length of wires. */
const HARDEST = 13
/** With more parts, a second try would take too long. */
const MANY = 30

/**
 * Simulated annealing: finds places for parts. What plugs stand at the edges, and the rest near what it is connected to.
 * Gives their poses and the parts that stand beside the board, for want of room. The same board always comes out the same.
 */
export function placeOnBoard(
  placeable: Placeable[],
  room: Box,
  supplies: ReadonlySet<string>,
  /** By what others need, and by what people read. */
  { taken, printed }: { taken: Box[]; printed: Box[] },
  /** Of a board that is drawn: whether a part that stands there keeps off its copper. */
  keepsOff?: (ref: string, at: Pose) => boolean,
): { places: Map<string, Pose>; beside: string[] } {
  const parts = placeable.map((one) => partOf(one, room))
  const byNet = new Map<string, Part[]>()
  for (const part of parts) for (const net of part.nets) byNet.set(net, [...(byNet.get(net) ?? []), part])
  choosePartners(parts, supplies)
  const followers = new Map<Part, Part[]>()
  for (const part of parts)
    for (const leader of part.partner?.parts ?? []) followers.set(leader, [...(followers.get(leader) ?? []), part])
  const random = generator(7)

  const overlap = (a: Box, b: Box, between = ROOM) => {
    const [width, height] = [
      Math.min(a[2], b[2]) - Math.max(a[0], b[0]) + between,
      Math.min(a[3], b[3]) - Math.max(a[1], b[1]) + between,
    ]
    return width > 0 && height > 0 ? width * height + Math.min(width, height) * 2 : 0
  }
  /** How far a part reaches out of the board. What stands at an edge may reach over that one. */
  const outsideOf = (part: Part) => {
    const own = shifted(part.bodies[part.turn & 3] as Box, part.x, part.y)
    const side = part.edge && (part.edge.way + part.turn) & 3
    const over = [own[2] - room[2], room[1] - own[1], room[0] - own[0], own[3] - room[3]]
    return over.reduce((sum, far, way) => (way === side ? sum : sum + Math.max(0, far + EDGE)), 0)
  }
  const [all, fixed] = [parts.filter(({ isFixed }) => !isFixed), parts.filter(({ isFixed }) => isFixed)]
  const marked = [...taken, ...printed]
  const [markedNear, fixedNear] = [boxesNear(marked, room), boxesNear(fixed.map(boxOf), room)]
  const clash = (part: Part) => {
    const own = boxOf(part)
    const pieces = piecesOf(part)
    const overlaps = (some: Box[], others: Box[], between: number) =>
      others.reduce((sum, other) => some.reduce((whole, piece) => whole + overlap(piece, other, between), sum), 0)
    const onMarks = markedNear(own).filter((index) => pieces.some((piece) => overlap(piece, marked[index]!) > 0)).length
    return [...all, ...fixedNear(own).map((index) => fixed[index]!)].reduce(
      (sum, other) => {
        const between = part.isHole || other.isHole ? SCREW_ROOM : ROOM
        if (other === part || overlap(own, boxOf(other), between) === 0) return sum
        if (part.isOnBack === other.isOnBack) return sum + overlaps(pieces, piecesOf(other), between)
        return sum + overlaps(pieces, behindOf(other), between) + overlaps(behindOf(part), piecesOf(other), between)
      },
      outsideOf(part) * 5 + onMarks / 2,
    )
  }
  const wire = (net: string) => {
    let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
    for (const part of byNet.get(net) ?? []) {
      for (const pad of part.pads) {
        if (pad.net !== net) continue
        const [x, y] = turned(pad.x, pad.y, part.turn)
        left = Math.min(left, part.x + x)
        right = Math.max(right, part.x + x)
        top = Math.min(top, part.y + y)
        bottom = Math.max(bottom, part.y + y)
      }
    }
    return right - left + bottom - top
  }
  const near = ({ partner, ...part }: Part) => {
    if (!partner) return 0
    const mine = part.pads.find(({ net }) => net === partner.net)
    if (!mine) return 0
    const [x, y] = turned(mine.x, mine.y, part.turn)
    let nearest = Infinity
    for (const other of partner.parts) {
      for (const pad of other.pads) {
        if (pad.net !== partner.net) continue
        const [otherX, otherY] = turned(pad.x, pad.y, other.turn)
        nearest = Math.min(nearest, Math.abs(part.x + x - other.x - otherX) + Math.abs(part.y + y - other.y - otherY))
      }
    }
    return nearest
  }
  // Parts of one block stay together, around the largest.
  const middles = new Map<string, Part>()
  for (const part of parts) {
    const known = middles.get(part.block)
    if (!known || part.pads.length > known.pads.length) middles.set(part.block, part)
  }
  const apart = (part: Part) => {
    const middle = middles.get(part.block) as Part
    return Math.abs(part.x - middle.x) + Math.abs(part.y - middle.y)
  }
  // Plugs of different blocks share out the edges, so that the parts between them get room.
  const far = (room[2] - room[0] + room[3] - room[1]) * 0.45
  const pressed = (part: Part) =>
    part.edge || part.isPlug
      ? parts.reduce((sum, other) => {
          if (other === part || !other.isPlug || other.block === part.block) return sum
          return sum + Math.max(0, far - Math.abs(part.x - other.x) - Math.abs(part.y - other.y))
        }, 0)
      : 0
  // Neighbours stand in line.
  const isAligned = (part: Part) =>
    parts.some((other) => {
      const [dx, dy] = [Math.abs(part.x - other.x), Math.abs(part.y - other.y)]
      return other !== part && other.pads.length === part.pads.length && dx + dy < 6 && Math.min(dx, dy) < 0.01
    })
  const signals = new Map(parts.map((part) => [part, part.nets.filter((net) => !supplies.has(net))]))
  const cost = (part: Part, hard: number) =>
    clash(part) * hard +
    apart(part) * 0.15 +
    pressed(part) * 0.8 -
    (isAligned(part) ? 1 : 0) +
    (signals.get(part) ?? []).reduce((sum, net) => sum + wire(net), 0) +
    near(part) * 1.5 +
    (followers.get(part) ?? []).reduce((sum, one) => sum + near(one) * 1.5, 0)

  const inCorners = holesInCorners(parts, room)
  const free = all.filter((part) => !inCorners.has(part))
  const [width, height] = [room[2] - room[0], room[3] - room[1]]
  // One try may leave a part behind a large one that it can't get past.
  const tries = keepsOff || free.length > MANY ? 1 : 3
  let best: { total: number; places: Pick<Part, 'x' | 'y' | 'turn'>[] } | undefined
  for (let round = 0; round < tries; round++) {
    for (const part of free) move(part, room, [random(), random(), random(), random()], 1)
    const steps = 15_000 + free.length * 3500
    for (let step = 0; step < steps && free.length > 0; step++) {
      const progress = step / steps
      const heat = 25 * (1 - progress) ** 3 + 0.02
      const hard = 1 + (HARDEST - 1) * progress
      const part = free[Math.floor(random() * free.length)] as Part
      const before = cost(part, hard)
      const { x, y, turn } = part
      const reach = Math.max(0.05, (1 - progress) ** 2)
      const other = random() < 0.1 ? free[Math.floor(random() * free.length)] : undefined
      if (other && other !== part && !other.edge && !part.edge) {
        const both = before + cost(other, hard)
        const [otherX, otherY] = [other.x, other.y]
        ;[part.x, part.y, other.x, other.y] = [otherX, otherY, x, y]
        const after = cost(part, hard) + cost(other, hard)
        if (after > both && random() > Math.exp((both - after) / heat))
          [part.x, part.y, other.x, other.y] = [x, y, otherX, otherY]
        continue
      }
      if (part.edge) move(part, room, [random(), random(), random(), random()], reach)
      else if (random() < 0.2) part.turn = (part.turn + 1 + Math.floor(random() * 3)) & 3
      else {
        part.x = snapped(part.x + (random() - 0.5) * width * reach)
        part.y = snapped(part.y + (random() - 0.5) * height * reach)
      }
      const after = cost(part, hard)
      if (after > before && random() > Math.exp((before - after) / heat)) Object.assign(part, { x, y, turn })
    }
    const total = free.reduce((sum, part) => sum + cost(part, HARDEST), 0)
    if (!best || total < best.total) best = { total, places: free.map(({ x, y, turn }) => ({ x, y, turn })) }
  }
  for (const [index, part] of free.entries()) Object.assign(part, best?.places[index])
  const isOnOther = (part: Part) => parts.some((other) => other !== part && isOn(part, other))
  const isFree = (part: Part) =>
    !isOnOther(part) && outsideOf(part) <= EDGE && (keepsOff?.(part.ref, poseOf(part)) ?? true)
  const isUnprinted = (part: Part) =>
    piecesOf(part).every((piece) => printed.every((box) => overlap(piece, box, 0) === 0))
  // What finds no room waits beside the board, in columns. Small parts give way first.
  const beside: string[] = []
  let [left, top, widest] = [room[2] + 5, room[1], 0]
  // On a board with tracks, plugs have the fewest places to choose from: the parts around them follow.
  const isFirst = ({ edge }: Part) => Number(keepsOff !== undefined && edge !== undefined)
  for (const part of all.toSorted((a, b) => isFirst(b) - isFirst(a) || a.pads.length - b.pads.length)) {
    if (isFree(part)) continue
    if (keepsOff) {
      const { x, y } = part
      // Upright plugs are reached from above as well.
      const inside = !part.edge || part.edge.isUpright ? placesAround(part, room) : []
      const places = part.edge ? [...placesAlong(part, room), ...inside] : inside
      const near =
        places.find((place) => isUnprinted(Object.assign(part, place)) && isFree(part)) ??
        places.find((place) => isFree(Object.assign(part, place)))
      const around = part.edge ? all.filter(({ edge, block }) => !edge && block === part.block) : []
      for (const one of near ? around : []) Object.assign(one, { x: one.x + part.x - x, y: one.y + part.y - y })
      if (near) continue
    }
    const [x1, y1, x2, y2] = part.boxes[0] as Box
    if (top > room[1] && top + y2 - y1 > room[3]) [left, top, widest] = [left + widest + 1, room[1], 0]
    Object.assign(part, { x: snapped(left - x1 + 0.25), y: snapped(top - y1 + 0.25), turn: 0 })
    top += y2 - y1 + 1
    widest = Math.max(widest, x2 - x1)
    beside.push(part.ref)
  }
  return { places: new Map(all.map((part) => [part.ref, poseOf(part)])), beside }
}

/** In millimetres: boxes are sorted into squares of this size. */
const CELL = 4

/** Finds those of many boxes that a part may be too near to, by their numbers. */
function boxesNear(boxes: Box[], [left, top, right, bottom]: Box): (box: Box) => number[] {
  const cells = new Cells({ minX: left, minY: top, maxX: right, maxY: bottom }, CELL)
  for (const [index, box] of boxes.entries()) cells.add(index, ...box)
  return ([x1, y1, x2, y2]) => {
    const found = new Set<number>()
    cells.visit(x1 - SCREW_ROOM, y1 - SCREW_ROOM, x2 + SCREW_ROOM, y2 + SCREW_ROOM, (index) => found.add(index))
    return [...found]
  }
}

/** In millimetres: how closely the room around the best place of a part is searched, and that of the rest of the board. */
const [NEAR, STEP, FAR_STEP] = [20, 0.5, 2]

/** Places for a part between the tracks of a board, the nearest first. */
function placesAround({ x, y, turn }: Part, room: Box): Pick<Part, 'x' | 'y' | 'turn'>[] {
  const grid = (step: number, from: number, to: number) =>
    Array.from({ length: Math.max(0, Math.floor((to - from) / step)) + 1 }, (_, index) => from + index * step)
  const placesOn = (step: number, [left, top, right, bottom]: Box) =>
    grid(step, left, right).flatMap((across) => grid(step, top, bottom).map((down) => [across, down] as const))
  const isNear = ([right, down]: readonly [number, number]) => Math.hypot(right, down) <= NEAR
  const [left, top, right, bottom] = [room[0] - x, room[1] - y, room[2] - x, room[3] - y].map(snapped) as Box
  return [
    ...placesOn(STEP, [-NEAR, -NEAR, NEAR, NEAR]).filter(isNear),
    ...placesOn(FAR_STEP, [left, top, right, bottom]).filter((place) => !isNear(place)),
  ]
    .toSorted((a, b) => Math.hypot(...a) - Math.hypot(...b))
    .flatMap(([right, down]) => [turn, turn + 1].map((way) => ({ x: x + right, y: y + down, turn: way & 3 })))
}

/** The same along the edges. */
function placesAlong(part: Part, room: Box): Pick<Part, 'x' | 'y' | 'turn'>[] {
  const { x, y } = part
  return [0, 1, 2, 3]
    .flatMap((side) => {
      const { from, to, placeAt } = edgeFor(part, side, room)
      return Array.from({ length: Math.max(0, Math.ceil((to - from) / STEP)) }, (_, index) =>
        placeAt(from + index * STEP),
      )
    })
    .toSorted((a, b) => Math.hypot(a.x - x, a.y - y) - Math.hypot(b.x - x, b.y - y))
}

const poseOf = ({ x, y, turn }: Part): Pose => ({ x, y, angle: turn * 90 })

const snapped = (value: number) => Math.round(value * 4) / 4
/** Not nearer to the edge. */
const onGrid = (far: number) => Math.ceil(far * 4) / 4

const shifted = ([left, top, right, bottom]: Box, x: number, y: number): Box => [
  left + x,
  top + y,
  right + x,
  bottom + y,
]
const boxOf = ({ boxes, turn, x, y }: Part): Box => shifted(boxes[turn & 3] as Box, x, y)
const piecesOf = ({ pieces, turn, x, y }: Part): Box[] => (pieces[turn & 3] as Box[]).map((box) => shifted(box, x, y))

const behindOf = ({ behind, turn, x, y }: Part): Box[] => (behind[turn & 3] as Box[]).map((box) => shifted(box, x, y))

function isOn(one: Part, other: Part): boolean {
  const anyMeet = (some: Box[], others: Box[]) => some.some((a) => others.some((b) => meet(a, b)))
  if (one.isOnBack === other.isOnBack) return anyMeet(piecesOf(one), piecesOf(other))
  return anyMeet(behindOf(one), piecesOf(other)) || anyMeet(piecesOf(one), behindOf(other))
}

/** Holes for screws get the corners that are free, two of them those that lie across. */
function holesInCorners(parts: Part[], [left, top, right, bottom]: Box): Set<Part> {
  const holes = parts.filter(({ isHole, isFixed }) => isHole && !isFixed)
  const fixed = parts.filter(({ isFixed }) => isFixed)
  const corners = [
    [left, top],
    [right, bottom],
    [right, top],
    [left, bottom],
  ] as const
  const placed = new Set<Part>()
  for (const [x, y] of corners) {
    const hole = holes.find((part) => !placed.has(part))
    if (!hole) break
    const [x1, y1, x2, y2] = hole.boxes[0] as Box
    hole.x = x === left ? onGrid(x - x1 + 0.5) : -onGrid(x2 + 0.5 - x)
    hole.y = y === top ? onGrid(y - y1 + 0.5) : -onGrid(y2 + 0.5 - y)
    if (!fixed.some((part) => isOn(part, hole))) placed.add(hole)
  }
  return placed
}

function partOf({ ref, block, node, nets, stays }: Placeable, room: Box): Part {
  const { bounds, pads } = geometry(node)
  const whole: Box = [bounds.minX, bounds.minY, bounds.maxX, bounds.maxY]
  const { x, y, angle } = stays ?? { x: (room[0] + room[2]) / 2, y: (room[1] + room[3]) / 2, angle: 0 }
  const turn = Math.round(angle / 90)
  const yard = courtyard(node, ((room[2] - room[0]) * (room[3] - room[1])) / 2)
  const kept = keptFree(node)
  const caps = isKey(ref, node) ? [extent(node, 'Dwgs.User')] : []
  const free = [...caps, ...kept.map(({ box }) => box)].filter((box) => !yard.some((piece) => holds(piece, box)))
  // What stands askew already takes the room around it.
  const leaning = (some: Box[]) => some.flatMap((box) => leaningBox(box, angle - turn * 90))
  const own = leaning([...yard, ...free])
  const behind = leaning([...pierced(node), ...kept.flatMap(({ box, isThrough }) => (isThrough ? [box] : []))])
  const turns = [0, 1, 2, 3]
  const boxes = turns.map((way) => turnedBox(around(leaning([whole, ...yard, ...free])), way))
  const edge = edgeOf(ref, node, whole)
  const joints = pads.flatMap(({ number, x, y }) => {
    const net = nets.get(number)
    return net === undefined ? [] : [{ net, x, y }]
  })
  return {
    ref,
    block,
    boxes,
    pieces: turns.map((way) => own.map((box) => turnedBox(box, way))),
    behind: turns.map((way) => behind.map((box) => turnedBox(box, way))),
    isOnBack: sideOf(node) === 'B',
    bodies: turns.map((way) => turnedBox(around([extent(node, '.Fab', '.Cu'), ...caps]), way)),
    pads: joints,
    edge: stays ? undefined : edge,
    isFixed: stays !== undefined,
    isPlug: edge !== undefined,
    isHole: !edge && isHole(node) && joints.every(({ net }) => isGround(net) || net.startsWith('unconnected-')),
    x,
    y,
    turn: turn & 3,
    partner: undefined,
    nets: [...new Set(joints.map(({ net }) => net))],
  }
}

/** Footprints of keys show how large their caps are: "1.50u" is one and a half times as wide as usual. */
const isKey = (ref: string, node: KicadList) =>
  /^(?:SW|K|MX)\d/i.test(ref) && /\du(?![a-z])|ISOEnter/i.test(val(node[1]))

const holds = (outer: Box, [left, top, right, bottom]: Box) =>
  outer[0] <= left && outer[1] <= top && outer[2] >= right && outer[3] >= bottom

const isHole = (node: KicadList) => {
  const pads = children(node, 'pad')
  return pads.some((pad) => num(pad, 'drill') >= 2) && new Set(pads.map((pad) => val(pad[1]))).size === 1
}

/** Between the board's edge and what a part that stands there solders. */
const INSET = 0.4
/** In millimetres: half of what is printed along an edge, so that nothing of it is cut off. */
const LINE = 0.1

/** In millimetres: what stands out farther than this from what a footprint prints is meant to reach over the edge of the board. */
const OVER = 2

const LOOKS_OUT = /side.?(?:actuat|push|view|emit|entry)|right.?angle/i

/** Sockets, terminals, antennas and what is pressed or seen from the side belong to the edge of a board. */
function edgeOf(ref: string, node: KicadList, box: Box): Part['edge'] {
  const name = val(node[1])
  const body = extent(node, '.Fab')
  const [left, top, right, bottom] = extent(node, '.Fab', '.SilkS', '.Cu')
  const reach = [right, -top, -left, bottom] as const
  const module = moduleWay(node)
  if (module !== undefined) return { way: module, far: onGrid(reach[module]! + LINE) }
  const isModule = /ESP32|ESP-|WROOM|nRF|_Antenna/i.test(name) && box[3] - box[1] > 12
  if (isModule) return { way: 1, far: onGrid(reach[1] + LINE) }
  const looksOut = LOOKS_OUT.test(`${textOf(node, 'descr')} ${textOf(node, 'tags')}`)
  const isPlug =
    looksOut || /^(?:J|P|CN|X|ANT)\d/i.test(ref) || (/^(?:RV|SW)\d/.test(ref) && /Horizontal|Angled/.test(name))
  if (!isPlug) return undefined
  // Some footprints draw the board's edge.
  const drawn = children(node, 'fp_line').filter((line) => val(child(line, 'layer')?.[1]) === 'Dwgs.User')
  const hasEdge = children(node, 'fp_text').some((text) => /pcb edge/i.test(val(text[2])))
  const level = hasEdge ? drawn.find((line) => num(line, 'start', 2) === num(line, 'end', 2)) : undefined
  if (level) return { way: 3, far: num(level, 'start', 2) }
  const [x, y] = middleOf(geometry(node).pads)
  const mark = edgeMark(node)
  if (mark) {
    const [edgeX, edgeY] = [num(mark, 'start'), num(mark, 'start', 2)]
    if (edgeX === num(mark, 'end')) return edgeX > x ? { way: 0, far: edgeX } : { way: 2, far: -edgeX }
    return edgeY > y ? { way: 3, far: edgeY } : { way: 1, far: -edgeY }
  }
  const opening = openingOf(node, looksOut)
  const way = opening ?? (box[3] - box[1] > box[2] - box[0] ? 2 : 3)
  const ahead = ([left, top, right, bottom]: Box) => [right, -top, -left, bottom][way]!
  // Footprints print nothing beyond the edge for which they are made.
  const printed = ahead(extent(node, '.SilkS', '.Cu'))
  const isOver = reach[way]! - printed > OVER && !/RJ\d/.test(name)
  // These plugs are thicker than their sockets: they would run into a board that goes on before them.
  const isFlush = /USB|HDMI|Display.?Port/i.test(name) && !isOver
  const far = isFlush ? ahead(body) : (isOver ? printed : reach[way]!) + LINE
  const isUpright = opening === undefined
  return { way, far: onGrid(Math.max(far, ahead(extent(node, '.Cu')) + INSET)), isUpright }
}

/** In millimetres: the body of a plug whose name doesn't tell lies where it stands out farther from the pads than on the other side. */
const LYING = 0.8

/** The side from which a plug for a cable or a card is reached, in quarter turns. Upright ones have none. */
function openingOf(node: KicadList, looksOut: boolean): number | undefined {
  const name = val(node[1])
  if (/TerminalBlock/.test(name)) return 3
  const [left, top, right, bottom] = extent(node, '.Fab')
  const [x, y] = middleOf(geometry(node).pads)
  const out = [right - x, y - top, x - left, bottom - y]
  // However many pins stand in a row, the body stands out from them there; that of jacks is longest.
  const further = /Jack_\d/.test(name) ? out : out.map((far, side) => far - out[(side + 2) & 3]!)
  const farthest = Math.max(...further)
  const isLying = looksOut || /Horizontal|TopMnt|SMT/i.test(name) || (!/Vertical/i.test(name) && farthest > LYING)
  return isLying ? further.indexOf(farthest) : undefined
}

const middleOf = (places: { x: number; y: number }[]) =>
  [
    places.reduce((sum, { x }) => sum + x, 0) / places.length,
    places.reduce((sum, { y }) => sum + y, 0) / places.length,
  ] as const

/** Gives a part another place: anywhere, or along the edges. */
function move(
  part: Part,
  [left, top, right, bottom]: Box,
  [a, b, c, d]: [number, number, number, number],
  reach: number,
) {
  if (!part.edge) {
    part.x = snapped(left + (right - left) * a)
    part.y = snapped(top + (bottom - top) * b)
    part.turn = Math.floor(c * 4)
    return
  }
  // Sides as ways: 0 right, 1 up, 2 left, 3 down.
  const now = (part.edge.way + part.turn) & 3
  const side = reach > 0.15 && d < 0.3 ? Math.floor(c * 4) : now
  const { from, to, placeAt } = edgeFor(part, side, [left, top, right, bottom])
  const value = side % 2 === 0 ? part.y : part.x
  const next = side === now && reach < 1 ? value + (a - 0.5) * (to - from) * reach : from + (to - from) * a
  Object.assign(part, placeAt(Math.min(Math.max(next, Math.min(from, to)), Math.max(from, to))))
}

/** How far along a side of the board a part may stand that looks out there, and how it does so. */
function edgeFor({ edge, bodies }: Part, side: number, [left, top, right, bottom]: Box) {
  const { way, far } = edge!
  const turn = (side - way) & 3
  const [x1, y1, x2, y2] = bodies[turn] as Box
  const isUpright = side % 2 === 0
  const [from, to] = isUpright ? [top - y1 + EDGE, bottom - y2 - EDGE] : [left - x1 + EDGE, right - x2 - EDGE]
  const out = [right - far, top + far, left + far, bottom - far][side]!
  const placeAt = (along: number) =>
    isUpright ? { x: out, y: snapped(along), turn } : { x: snapped(along), y: out, turn }
  return { from, to, placeAt }
}

/**
 * Capacitors between supplies belong to the chips of their block, in the order in which both are named. A test point of a
 * supply goes where a board already has that.
 */
function choosePartners(parts: Part[], supplies: ReadonlySet<string>) {
  const count = new Map<string, number>()
  for (const part of parts) {
    const [a, b] = part.nets
    if (a && !b && supplies.has(a) && !part.isFixed && !part.isHole && !part.edge) {
      const joined = parts.filter((other) => other.isFixed && other.nets.includes(a))
      if (joined.length > 0) part.partner = { parts: joined, net: a }
    }
    if (part.nets.length !== 2 || !a || !b || !supplies.has(a) || !supplies.has(b) || part.edge) continue
    const net = isGround(a) ? b : a
    const chips = parts.filter((other) => other !== part && other.pads.length > 2 && other.nets.includes(net))
    const near = parts.filter(
      (other) =>
        other !== part &&
        other.block === part.block &&
        other.nets.includes(net) &&
        (other.isPlug || other.nets.some((one) => !supplies.has(one))),
    )
    const own = chips.filter(({ block }) => block === part.block)
    const choice = own.length > 0 ? own : near.length > 0 ? near.slice(0, 1) : chips
    const key = `${part.block} ${net}`
    const index = count.get(key) ?? 0
    count.set(key, index + 1)
    const chip = choice[index % choice.length]
    if (chip) part.partner = { parts: [chip], net }
  }
}

/** Random numbers that are the same each time. */
function generator(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let value = Math.imul(state ^ (state >>> 15), 1 | state)
    value = (value + Math.imul(value ^ (value >>> 7), 61 | value)) ^ value
    return ((value ^ (value >>> 14)) >>> 0) / 4294967296
  }
}
