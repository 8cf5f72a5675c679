import { round } from '@orvenix/common/kicad/tree'
import { apart, bounds, joinPieces, overlap, type Polygon } from '@orvenix/common/polygons'
import { type BoardPart, type BoardScene, onBoard } from '../pcb/scene.ts'
import { closedWay } from '../shapes.ts'
import type { Finding, FindingItem } from './findings.ts'

/** In millimetres. Courtyards may have gaps up to this width, as KiCad takes them too. */
const COURTYARD_GAP = 0.02
/** In millimetres. They may reach into each other by twice this, as KiCad lets them. */
const COURTYARD_SLACK = 0.0025

const finding = (type: string, description: string, ...parts: BoardPart[]): Finding => {
  return { type, severity: 'error', description, items: parts.map(partItem) }
}

/** Parts that stand beside the board. */
export function offBoardFindings(scene: BoardScene): Finding[] {
  const isOnBoard = onBoard(scene)
  return scene.parts
    .filter(({ pads }) => pads.length > 0 && !pads.some(isOnBoard))
    .map((part) => finding('footprint_off_board', `${part.ref} lies outside the board`, part))
}

/** Parts that stand beside the board or in each other. */
export function partFindings(scene: BoardScene): Finding[] {
  const sides = ['F.CrtYd', 'B.CrtYd'].map((layer) => scene.parts.map((part) => courtyardOf(part, layer)))
  const unclear = new Set(sides.flat().flatMap(({ part, isOpen }) => (isOpen ? [part] : [])))
  return [
    ...offBoardFindings(scene),
    ...[...unclear].map((part) => finding('malformed_courtyard', 'The courtyard is not closed', part)),
    ...sides
      .flatMap(collisions)
      .map(([part, other]) => finding('courtyards_overlap', 'Courtyards overlap', part, other)),
  ]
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
  const { loops, open } = exact.open > 0 ? joinPieces(lines, COURTYARD_GAP) : exact
  return { part, loops: loops.map(aLittleSmaller), isOpen: open > 0 }
}

function aLittleSmaller(loop: Polygon): Polygon {
  const { minX, minY, maxX, maxY } = bounds([loop])
  const inwards = (at: number, middle: number) => at + Math.sign(middle - at) * COURTYARD_SLACK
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
