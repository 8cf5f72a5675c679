import { sha256 } from '@orvenix/common/node/sha256'
import type { PartBaseline } from '@orvenix/model/part-links'
import { namedNet } from '@orvenix/model/net-names'
import type { ComparedPart } from '../board/revisions/compared-parts.ts'
import { SAME, turnBetween } from '../board/revisions/part-changes.ts'

/** Raise it whenever the text that `ComparedPart` has of a part's pads is written in another way. */
const PADS_VERSION = '2'

/** What is kept of a part when somebody has looked at its connection, to tell later whether it is still the same. */
export const baselineOf = ({ pads, footprint, flipped, x, y, angle, pins }: ComparedPart): PartBaseline => ({
  geometry: `${PADS_VERSION}:${sha256(pads)}`,
  footprint: footprint.slice(0, 500),
  layer: flipped ? 'B.Cu' : 'F.Cu',
  x,
  y,
  rotation: angle,
  pads: pins.slice(0, 2000).map(([pin, net]) => padText(pin, net)),
})

/** KiCad makes up names for nets that have none, and other ones each time: they say nothing. */
const padText = (pin: string, net: string) => `${pin} ${namedNet(net) ?? ''}`.trim().slice(0, 300)

/** What has changed about a part since then, a sentence each. */
export function changesSince(baseline: PartBaseline, part: ComparedPart): string[] {
  const now = baselineOf(part)
  const before = { ...now, ...baseline } // what wasn't written down can't be told to have changed
  const isComparable = before.geometry?.startsWith(`${PADS_VERSION}:`) ?? false
  const { ref } = part
  const isMoved = Math.hypot((now.x ?? 0) - (before.x ?? 0), (now.y ?? 0) - (before.y ?? 0)) >= SAME
  return [
    before.footprint !== now.footprint
      ? `${ref} has another footprint`
      : isComparable && before.geometry !== now.geometry && `The pads of ${ref} have changed`,
    ...changedPins(ref, before.pads, now.pads),
    before.layer !== now.layer
      ? `${ref} is on the other side of its board`
      : isMoved
        ? `${ref} has moved`
        : turnBetween(before.rotation ?? 0, now.rotation ?? 0) >= SAME && `${ref} was turned`,
  ].filter((reason) => reason !== false)
}

/** More are only counted. */
const TOLD_PINS = 3

function changedPins(ref: string, before: string[], now: string[]): string[] {
  const [known, still] = [new Set(before), new Set(now)]
  const changed = now.filter((pad) => !known.has(pad))
  const gone = before.filter((pad) => !still.has(pad) && !changed.some((other) => pinOf(other) === pinOf(pad)))
  if (changed.length + gone.length > TOLD_PINS) return [`${changed.length + gone.length} pins of ${ref} have changed`]
  return [
    ...changed.map((pad) => {
      const last = before.find((other) => pinOf(other) === pinOf(pad))
      if (last === undefined) return `${ref} has a new pin ${pinOf(pad)}`
      return `Pin ${pinOf(pad)} of ${ref} is on ${netOf(pad)}, no longer on ${netOf(last)}`
    }),
    ...gone.map((pad) => `${ref} has lost its pin ${pinOf(pad)}`),
  ]
}

const pinOf = (pad: string) => pad.split(' ', 1)[0] ?? ''

const netOf = (pad: string) => pad.slice(pinOf(pad).length + 1) || 'a net without a name'
