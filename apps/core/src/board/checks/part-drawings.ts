import { child } from '@orvenix/common/kicad/tree'
import { remembered } from '@orvenix/common/remembered'
import { type Copper, isNetTie } from '../pcb/copper/copper.ts'
import type { BoardPad } from '../pcb/pads.ts'
import type { BoardPart } from '../pcb/scene.ts'
import { plainText } from '../read.ts'

/** What a footprint draws on copper, such as a logo or an antenna. That has no net. */
export type PartDrawing = Extract<Copper, { kind: 'drawing' }> & { part: BoardPart }

export const isPartDrawing = (piece: Copper): piece is PartDrawing =>
  piece.kind === 'drawing' && piece.part !== undefined

/** Whether copper may touch what a footprint draws: the pads that its part is there to join, and what leads to them. */
export function mayTouch({ part }: PartDrawing, other: Copper): boolean {
  if (other.kind === 'pad') return joinedPads(part).has(other.pad)
  return other.net === '' || [...joinedPads(part)].some(({ net }) => net === other.net)
}

const joinedPads = remembered((part: BoardPart): ReadonlySet<BoardPad> => {
  const groups = child(part.node, 'net_tie_pad_groups')
  if (!groups) return new Set(isNetTie(part) ? part.pads : [])
  const numbers = groups
    .slice(1)
    .flatMap((group) => plainText(group).split(','))
    .map((number) => number.trim())
  return new Set(part.pads.filter(({ number }) => numbers.includes(number)))
})
