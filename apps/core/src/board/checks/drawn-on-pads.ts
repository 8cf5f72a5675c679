import { child } from '@orvenix/common/kicad/tree'
import { closePairs } from '../pcb/close-pairs.ts'
import { clearanceBetween, isNetTie, ownClearance, type Copper } from '../pcb/copper/copper.ts'
import type { DesignRules } from '../pcb/rules.ts'
import type { BoardPart } from '../pcb/scene.ts'
import { plainText } from '../read.ts'
import { itemOf } from './board-items.ts'
import { type Finding, inWords } from './findings.ts'
import type { PcbRule } from './rules.ts'

/** In millimetres. */
const TOLERANCE = 6e-3

/** Pads that come too close to what their own footprint draws on copper. That has no net, so it must not touch them. */
export function* drawnOnPads(copper: Copper[], rules: DesignRules): Generator<undefined, Finding<PcbRule>[]> {
  const parts = new Map<BoardPart, Copper[]>()
  for (const piece of copper) {
    if (piece.kind === 'drawing' && piece.part && piece.net === '') parts.set(piece.part, [])
  }
  if (parts.size === 0) return []
  for (const piece of copper) {
    const part = piece.kind === 'pad' || (piece.kind === 'drawing' && piece.net === '') ? piece.part : undefined
    if (part) parts.get(part)?.push(piece)
  }
  const findings: Finding<PcbRule>[] = []
  for (const [part, pieces] of parts) {
    const joined = joinedPads(part)
    const room = Math.max(rules.largestClearance, ...pieces.map(ownClearance))
    for (const pair of closePairs(pieces, room, (a, b) => a.kind !== b.kind)) {
      yield
      if (!pair) continue
      const [pad, drawing] = pair.a.kind === 'pad' ? [pair.a, pair.b] : [pair.b, pair.a]
      const required = clearanceBetween(pad, drawing, rules)
      if (pad.kind !== 'pad' || joined(pad.pad.number) || pair.gap > required - TOLERANCE) continue
      const description = `Clearance violation (${inWords(required, pair.gap)})`
      const items = [itemOf(pad), itemOf(drawing, pair.at)]
      findings.push({ type: 'clearance', severity: 'error', description, items })
    }
  }
  return findings
}

/** Tells the pads of a part that it is there to join. */
function joinedPads(part: BoardPart): (number: string) => boolean {
  const groups = child(part.node, 'net_tie_pad_groups')
  if (!groups) return () => isNetTie(part)
  const numbers = new Set(
    groups
      .slice(1)
      .flatMap((group) => plainText(group).split(','))
      .map((number) => number.trim()),
  )
  return (number) => numbers.has(number)
}
