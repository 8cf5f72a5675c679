import type { FootprintPad } from '@orvenix/common/kicad/footprint'
import { transform, worldPoint } from '@orvenix/common/kicad/pose'
import { bounds, circle, overlap, polygonDistance, rect, type Point } from '@orvenix/common/polygons'
import type { PlacementPart } from '../board/session.ts'

/** Pads and holes of different parts keep this distance: with less, hardly any board can be made. */
const PAD_GAP = 0.3

const isThrough = ({ type }: FootprintPad) => type.endsWith('thru_hole')

/**
 * How much distance is missing between those pads of two parts that lie closest to each other. Outlines don't tell: pins
 * reach through the board to parts on its other side, and some outlines are smaller than what is soldered.
 */
export function missingPadGap(part: PlacementPart, other: PlacementPart): number {
  const sameSide = part.side === other.side
  const others = placedPads(other)
  let missing = 0
  for (const { pad, at, reach } of placedPads(part)) {
    for (const against of others) {
      if (!sameSide && !isThrough(pad) && !isThrough(against.pad)) continue
      const most = reach + against.reach + PAD_GAP
      if (Math.abs(at[0] - against.at[0]) > most || Math.abs(at[1] - against.at[1]) > most) continue
      const [one, two] = [outline(part, pad, at), outline(other, against.pad, against.at)]
      const lack = overlap(one, two) ? PAD_GAP : PAD_GAP - polygonDistance(one, two)
      // Pads of one net may lie on each other on purpose, for parts of which only one is soldered.
      missing = Math.max(missing, pad.net && pad.net === against.pad.net ? lack / 2 : lack)
    }
  }
  return missing
}

/** How close the outlines of two parts have to come before their pads can be too close. */
export function padReach(parts: PlacementPart[]): number {
  const beyond = parts.flatMap(({ pads, contours }) => {
    const { minX, minY, maxX, maxY } = bounds(contours)
    return pads.map(({ x, y, w, h }) => {
      const most = Math.hypot(w, h) / 2
      return Math.hypot(Math.max(0, minX - x + most, x + most - maxX), Math.max(0, minY - y + most, y + most - maxY))
    })
  })
  return PAD_GAP + 2 * beyond.reduce((most, own) => Math.max(most, own), 0)
}

interface PlacedPad {
  pad: FootprintPad
  at: Point
  /** No corner lies further away from `at`. */
  reach: number
}

const placedPads = (part: PlacementPart): PlacedPad[] =>
  part.pads.map((pad) => ({ pad, at: worldPoint(part, pad.x, pad.y), reach: Math.hypot(pad.w, pad.h) / 2 }))

function outline(part: PlacementPart, { shape, w, h, angle }: FootprintPad, [x, y]: Point) {
  const own = shape === 'circle' ? circle([0, 0], w / 2) : rect([-w / 2, -h / 2], [w / 2, h / 2])
  return transform(own, { x, y, angle: part.angle + angle })
}
