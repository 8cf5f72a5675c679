import { children, round } from '@orvenix/common/kicad/tree'
import { apart, bounds, encloses, joinPieces, overlap, type Polygon } from '@orvenix/common/polygons'
import { type BoardPart, type BoardScene, onBoard, type Zone } from '../pcb/scene.ts'
import { type BoardPad, isBareHole } from '../pcb/pads.ts'
import { textOf } from '../read.ts'
import { closedWay, flatten } from '../shapes.ts'
import { item } from './board-items.ts'
import type { Finding, FindingItem } from './findings.ts'
import type { PcbRule } from './rules.ts'

/** In millimetres. Courtyards may have gaps up to this width, as KiCad takes them too. */
const COURTYARD_GAP = 0.02
/** In millimetres. They may reach into each other by twice this, as KiCad lets them. */
const COURTYARD_SLACK = 0.0025

const finding = (type: PcbRule, description: string, ...parts: BoardPart[]): Finding<PcbRule> => {
  return { type, severity: 'error', description, items: parts.map(partItem) }
}

/** Parts that stand beside the board. Rows of bare holes, at which boards are broken apart, belong there. */
export function offBoardFindings(scene: BoardScene): Finding<PcbRule>[] {
  const isOnBoard = onBoard(scene)
  return scene.parts
    .filter(({ pads }) => !pads.every(isBareHole) && !pads.some(isOnBoard))
    .map((part) => finding('footprint_off_board', `${part.ref} lies outside the board`, part))
}

/** Parts that stand beside the board, in each other or where none may be. */
export function partFindings(scene: BoardScene): Finding<PcbRule>[] {
  const sides = ['F.CrtYd', 'B.CrtYd'].map((layer) => scene.parts.map((part) => courtyardOf(part, layer)))
  const outer = [scene.copper[0], scene.copper.at(-1)]
  const unclear = new Set(sides.flat().flatMap(({ part, isOpen }) => (isOpen ? [part] : [])))
  return [
    ...offBoardFindings(scene),
    ...scene.parts.flatMap(otherKind),
    ...[...unclear].map((part) => finding('malformed_courtyard', 'The courtyard is not closed', part)),
    ...sides
      .flatMap(collisions)
      .map(([part, other]) => finding('courtyards_overlap', 'Courtyards overlap', part, other)),
    ...scene.zones
      .filter(({ keepout }) => keepout.includes('footprints'))
      .flatMap((area) =>
        keptOut(
          area,
          sides.filter((_side, index) => area.layers.includes(outer[index] ?? '')),
        ),
      ),
  ]
}

const KINDS: Record<string, string> = { smd: 'SMD', through_hole: 'Through hole' }
/** Such pads tell nothing of how a part is soldered. */
const BESIDE = /^pad_prop_(?:heatsink|castellated|mechanical|fiducial_\w+)$/

/** A part that is said to be soldered in another way than its pads are made for: it would get into the wrong list of parts. */
function otherKind(part: BoardPart): Finding<PcbRule>[] {
  const said = part.attributes.find((attribute) => attribute in KINDS)
  const pads = part.pads.filter(({ node }) => !BESIDE.test(textOf(node, 'property')))
  const isSoldered = (pad: BoardPad) => pad.type === 'smd' && pad.layers.some((layer) => layer.endsWith('.Cu'))
  const made = pads.some(({ type }) => type === 'thru_hole')
    ? 'through_hole'
    : pads.some(isSoldered)
      ? 'smd'
      : undefined
  if (!said || !made || said === made) return []
  const description = `Footprint component type doesn't match footprint pads (expected '${KINDS[made]}'; actual '${KINDS[said]}')`
  return [{ ...finding('footprint_type_mismatch', description, part), severity: 'warning' }]
}

/** The parts in an area that keeps parts out, by the room that they take on its sides of the board. */
function keptOut({ outlines, node }: Zone, sides: Courtyard[][]): Finding<PcbRule>[] {
  const [edge = [], ...holes] = outlines.map(flatten)
  const box = bounds([edge])
  const isIn = (loop: Polygon) =>
    !apart(box, bounds([loop])) &&
    overlap(edge, loop) &&
    !holes.some((hole) => loop.every((point) => encloses(hole, point)))
  const inside = sides
    .flat()
    .filter(({ part, loops }) => loops.some(isIn) && !children(part.node, 'zone').includes(node))
  const area = item('Keep-out area', box.minX, box.minY, node)
  return [...new Set(inside.map(({ part }) => part))].map((part) => {
    const found = finding('items_not_allowed', 'Items not allowed (keep-out area)', part)
    return { ...found, items: [...found.items, area] }
  })
}

interface Courtyard {
  part: BoardPart
  loops: Polygon[]
  isOpen: boolean
}

/** Parts can take room on both sides of a board, such as those with pins, and also on the other one only. */
function courtyardOf(part: BoardPart, layer: string): Courtyard {
  const lines = part.drawings.filter((drawn) => drawn.layer === layer).map(closedWay)
  const exact = joinPieces(lines)
  const { loops, open } = exact.open.length > 0 ? joinPieces(lines, COURTYARD_GAP) : exact
  return { part, loops: loops.map((loop) => aLittleSmaller(loop, COURTYARD_SLACK)), isOpen: open.length > 0 }
}

/** So that what only touches it lies outside. */
export function aLittleSmaller(loop: Polygon, slack: number): Polygon {
  const { minX, minY, maxX, maxY } = bounds([loop])
  const inwards = (at: number, middle: number) => at + Math.sign(middle - at) * slack
  return loop.map(([x, y]) => [inwards(x, (minX + maxX) / 2), inwards(y, (minY + maxY) / 2)])
}

function collisions(courtyards: Courtyard[]): [BoardPart, BoardPart][] {
  const taken = courtyards.filter(({ loops }) => loops.length > 0)
  const boxes = new Map(taken.map((courtyard) => [courtyard, bounds(courtyard.loops)]))
  return taken.flatMap((one, index) =>
    taken.slice(index + 1).flatMap((other): [BoardPart, BoardPart][] => {
      if (apart(boxes.get(one)!, boxes.get(other)!)) return []
      return one.loops.some((a) => other.loops.some((b) => overlap(a, b))) ? [[one.part, other.part]] : []
    }),
  )
}

const partItem = ({ ref, x, y, uuid }: BoardPart): FindingItem => {
  return { description: `Footprint ${ref}`, pos: { x: round(x), y: round(y) }, uuid }
}
