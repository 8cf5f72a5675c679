import type { Vector } from '../../mechanical/assembly/assembly-items.ts'
import type { FitRegion } from '../../mechanical/scene/model-source.ts'

// A design counts y as files of boards do: towards whoever looks at it. The 3D view shows the real thing, where y points away.
// These functions lead from the one to the other, and back.

export const flipPoint = ([x, y, z]: Vector): Vector => [x, 0 - y, z]

/** Degrees about X, Y and Z. In a mirror, only a turn about the mirrored axis stays what it is. */
export const flipRotation = ([x, y, z]: Vector): Vector => [0 - x, y, 0 - z]

export const flipBox = <Box extends FitRegion>(box: Box): Box => ({ ...box, y: 0 - box.y - box.depth })

/** Where a binary STL begins to list triangles, and how long each is: a normal and three corners of 12 bytes, and 2 more. */
const [START, TRIANGLE] = [84, 50]
/** The bytes of a triangle that tell whether y is below zero, of its normal and its corners. */
const SIGNS = [7, 19, 31, 43]

/** Flips a binary STL, in place. */
export function flipStl(bytes: Uint8Array<ArrayBuffer>): ArrayBuffer {
  for (let at = START; at + TRIANGLE <= bytes.length; at += TRIANGLE) {
    for (const sign of SIGNS) bytes[at + sign]! ^= 0x80
    // Its corners run the other way round then, else the outside would be inside.
    const second = bytes.slice(at + 24, at + 36)
    bytes.copyWithin(at + 24, at + 36, at + 48)
    bytes.set(second, at + 36)
  }
  return bytes.buffer
}
