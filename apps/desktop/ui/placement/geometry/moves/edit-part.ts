import { setNamedText } from '@orvenix/common/kicad/footprint'
import { clone, round } from '@orvenix/common/kicad/tree'
import { anchorAxis, anchorTarget, EdgeAnchor } from '../board/anchors.ts'
import { partOnBoard, type PlacementPart, type PlacementSession } from '../board/session.ts'
import { unitsOf } from './units.ts'

/** Two parts change places. Each stays on its side of the board. */
export function swapPlacement(session: PlacementSession, a: string, b: string): void {
  const [one, other] = [a, b].map((id) => session.parts.find((part) => part.id === id))
  if (!one || !other || one === other || [one, other].some((part) => part.locked || part.anchor || part.group)) {
    throw new Error('Choose two unlocked, unanchored individual components.')
  }
  const { x, y, angle } = one
  Object.assign(one, { x: other.x, y: other.y, angle: other.angle })
  Object.assign(other, { x, y, angle })
}

/** Holds a part at its present distance from an edge of the board, or sets it free. */
export function setAnchor(session: PlacementSession, part: PlacementPart, edge?: EdgeAnchor['edge'] | ''): void {
  if (!edge) {
    delete part.anchor
    part.overhang = false
    return
  }
  if (!EdgeAnchor.shape.edge.safeParse(edge).success) throw new Error('Invalid anchor edge.')
  const offset = round(part[anchorAxis({ edge })] - anchorTarget(session.board, { edge, offset: 0 }))
  part.anchor = { edge, offset }
}

/** Moves a part with its unit to another distance from the edge to which it is anchored. */
export function setAnchorOffset(session: PlacementSession, id: string, offset: number): void {
  const part = session.parts.find((candidate) => candidate.id === id)
  if (!part?.anchor || !(Math.abs(offset) <= 2000)) throw new Error('Invalid anchor offset.')
  const axis = anchorAxis(part.anchor)
  const moving = unitsOf(session, [id]).flatMap((unit) => unit.parts)
  if (moving.some(({ locked }) => locked)) throw new Error('Unlock this group first.')
  if (moving.some((other) => other !== part && other.anchor && anchorAxis(other.anchor) === axis)) {
    throw new Error("Another edge anchor fixes this group's position. Unanchor it before changing this offset.")
  }
  const step = offset - part.anchor.offset
  part.anchor = { ...part.anchor, offset }
  for (const moved of moving) moved[axis] += step
}

/** Copies of the session share the part's node, so it is replaced and not changed. */
export function setPartValue(part: PlacementPart, value: string): void {
  part.onBoard = partOnBoard(part)
  part.value = value
  part.node = clone(part.node)
  setNamedText(part.node, 'Value', value)
}
