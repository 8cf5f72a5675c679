/*
 * Turns the text of a footprint file into a part of the session. The node is completed first, with
 * fresh ids, name and reference, because partFromNode then reads the part from it. The session is
 * changed only by the final push, so a refused file leaves it as it was.
 */
import { partFromNode, setNamedText } from '@orvenix/common/kicad/footprint'
import { child, q } from '@orvenix/common/kicad/tree'
import type { Point } from '@orvenix/common/polygons'
import { randomId } from '@orvenix/common/random-id'
import { readFootprint, renewIds } from './footprint-node.ts'
import { MAX_PARTS, type PlacementPart, type PlacementSession } from './session.ts'

const PREFIXES = { Resistor: 'R', Capacitor: 'C', MountingHole: 'H', Connector: 'J' }

/** Adds a part without connections, in the middle of the board unless it was put somewhere. */
export function addPlacementFootprint(
  session: PlacementSession,
  text: string,
  name: string,
  position?: Point,
): PlacementPart {
  const { parts, board } = session
  if (parts.length >= MAX_PARTS) throw new Error('Placement supports up to 1,500 components.')
  const node = readFootprint(text)
  if (!node) throw new Error('Open a KiCad footprint.')
  renewIds(node)
  // renewIds only replaces ids that exist, so a footprint without one gets it here.
  if (!child(node, 'uuid')) node.push(['uuid', q(randomId())])
  const ref = freeReference(parts, name)
  node[1] = q(name)
  setNamedText(node, 'Reference', ref)
  // A board at 0, 0 that measures 40 by 30 puts the part at 20, 15.
  const [x, y] = position ?? [board.x + board.w / 2, board.y + board.h / 2]
  const part = { ...partFromNode(node, parts.length), id: randomId(), ref, x, y }
  parts.push(part)
  return part
}

function freeReference(parts: PlacementPart[], name: string) {
  const [, prefix] = Object.entries(PREFIXES).find(([kind]) => name.startsWith(kind)) ?? ['', 'U']
  const taken = new Set(parts.map(({ ref }) => ref))
  // Takes the lowest free number: with R1 and R3 present, the next resistor is R2.
  let number = 1
  while (taken.has(prefix + number)) number++
  return prefix + number
}
