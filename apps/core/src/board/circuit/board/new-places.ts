/*
 * Finds places for parts that are new or moving, then lays out references anew. Changed nodes take
 * the place of old ones among the parts that stay, the search runs against those, and the poses
 * found are written into the nodes themselves. References come last, since they are laid around
 * parts that must already stand where they belong.
 */
import { type Pose, pose } from '@orvenix/common/kicad/pose'
import { child, children, clone, type KicadList, val } from '@orvenix/common/kicad/tree'
import type { DesignRules } from '../../pcb/rules.ts'
import type { BoardScene } from '../../pcb/scene.ts'
import { type Circuit, suppliesOf } from '../circuit.ts'
import type { ChangedPart } from './changed-parts.ts'
import { stand } from './part-node.ts'
import { sideOf } from './part-room.ts'
import { pinsOnBoard, placeReferences, referenceBox } from './part-texts.ts'
import { placeOnBoard } from './place-parts.ts'
import { boardRoom, forbiddenOn, printsOn, roomForPads, tracksOn } from './taken-room.ts'
import type { Box } from '../room.ts'

interface Board {
  /** Without what moves or goes. */
  scene: BoardScene
  circuit: Circuit
  moving: ReadonlySet<string>
  /** Of a new board. */
  edge: Box | undefined
  rules: DesignRules
}

/** Gives places to parts that are new or moving. Those for which there is no room stand beside the board, and are named. */
export function placeNewParts(parts: ChangedPart[], board: Board): string[] {
  const { scene, moving } = board
  // Keyed by the old node itself, not by reference. New parts share the key undefined, which no
  // part of the scene has.
  const changed = new Map(parts.map(({ old, node }) => [old?.node, node]))
  const fixed = scene.parts.map(({ ref, node }) => ({ ref, node: changed.get(node) ?? node }))
  const free = parts.filter(({ ref, old }) => !old || moving.has(ref))
  // A part with isOther set may keep its place, but its reference is placed again.
  const fitted = parts.filter((part) => part.isOther || free.includes(part)).map(({ node }) => node)
  const beside = free.length > 0 ? placed(free, fixed, board) : []
  const { minX, minY, maxX, maxY } = scene.box
  const others = fixed.flatMap(({ node }) => (fitted.includes(node) ? [] : [node]))
  for (const side of ['F', 'B'] as const) {
    const [own, along] = [fitted, others].map((nodes) => nodes.filter((node) => sideOf(node) === side))
    // Parts on the other side count here only by their pins.
    const pins = others.flatMap((node) => (sideOf(node) === side ? [] : pinsOnBoard(node)))
    if (own!.length > 0)
      placeReferences(own!, along!, [...printsOn(scene, side), ...pins], board.edge ?? [minX, minY, maxX, maxY])
  }
  return beside
}

/** Moves parts to where they fit best between the others. */
function placed(
  free: ChangedPart[],
  fixed: { ref: string; node: KicadList }[],
  { scene, circuit, edge, rules }: Board,
): string[] {
  const room = edge ?? boardRoom(scene.root)
  const hasRoom = roomForPads(scene, rules)
  const keepsOff = (ref: string, at: Pose) => {
    // A copy, since stand changes the node it is given and this is only a trial.
    const node = clone(free.find((part) => part.ref === ref)!.node)
    stand(node, at, scene.version)
    return hasRoom(node)
  }
  const blocks = new Map(circuit.parts.map(({ ref, block }) => [ref, block]))
  // Shapes come from the library where there is one, but nets from the board's node. Supplies are
  // given under both names, as VCC and /VCC.
  const { places, beside } = placeOnBoard(
    [
      ...free.map(({ ref, block, node, library }) => ({ ref, block, node: library ?? node, nets: netsAt(node) })),
      ...fixed.map(({ ref, node }) => {
        return { ref, block: blocks.get(ref) ?? '', node, nets: netsAt(node), stays: pose(node) }
      }),
    ],
    room,
    new Set([...suppliesOf(circuit)].flatMap((net) => [net, `/${net}`])),
    {
      taken: [...tracksOn(scene.root), ...forbiddenOn(scene, room)],
      printed: [...fixed.flatMap(({ node }) => (sideOf(node) === 'F' ? referenceBox(node) : [])), ...printsOn(scene)],
    },
    edge ? undefined : keepsOff,
  )
  // Needs a place for each free part, also for those named in beside.
  for (const { ref, node } of free) stand(node, places.get(ref)!, scene.version)
  return beside
}

const netsAt = (node: KicadList) =>
  new Map(
    children(node, 'pad').flatMap((pad) => {
      // The name is the last entry, so (net 3 "GND") and (net "GND") both give GND.
      const net = val(child(pad, 'net')?.at(-1))
      return net ? [[val(pad[1]), net] as const] : []
    }),
  )
