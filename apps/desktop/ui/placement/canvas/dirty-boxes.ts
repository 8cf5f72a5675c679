import { apart, type Box } from '@orvenix/common/polygons'

/** Boxes that cover the same and don't touch each other, so that nothing is painted twice. */
export function joinedBoxes(boxes: Iterable<Box>): Box[] {
  const joined: Box[] = []
  for (const box of boxes) {
    let larger = box
    let next = touching(joined, larger)
    while (next >= 0) {
      larger = union(larger, joined.splice(next, 1)[0]!)
      next = touching(joined, larger)
    }
    joined.push(larger)
  }
  return joined
}

const touching = (boxes: Box[], box: Box) => boxes.findIndex((other) => !apart(other, box))

export const union = (one: Box, other: Box): Box => ({
  minX: Math.min(one.minX, other.minX),
  minY: Math.min(one.minY, other.minY),
  maxX: Math.max(one.maxX, other.maxX),
  maxY: Math.max(one.maxY, other.maxY),
})
