/*
 * Answers three questions about the saved board: where a part stands, which parts there are and
 * how large it is. Each function gets its data through the board work that it is given, puts it
 * into words and says these in the turn. Where there is nothing to tell, the questions about one
 * part and about the size throw Declined and say nothing.
 */
import { bounds, type Point } from '@orvenix/common/polygons'
import type { PcbPartPosition } from '@orvenix/model/pcb-inspection'
import * as z from 'zod'
import { type BoardWork, Declined, inspectParts } from './board-work.ts'

const LISTED = 30

/** Where a part stands on the saved board, and what it is. */
export const inWords = ({ ref, value, footprint, x, y, flipped }: PcbPartPosition): string =>
  `${ref} is ${value} in ${footprint}, at ${x}, ${y}${flipped ? ' on the back' : ''}.`

export async function whereIs(work: BoardWork, named: string): Promise<void> {
  // Makes "r5" find R5; the refusal names the part in capitals too.
  const reference = named.toUpperCase()
  const { parts } = await inspectParts(work, { references: [reference] })
  if (parts.length === 0) throw new Declined(`The board has no part ${reference}.`)
  work.turn.say(parts.map(inWords).join('\n\n'))
}

export async function listParts(work: BoardWork): Promise<void> {
  const { parts, total } = await inspectParts(work, {})
  // With numeric order R2 comes before R10, which plain text order would turn round.
  const byName = parts.toSorted((a, b) => a.ref.localeCompare(b.ref, 'en', { numeric: true }))
  const lines = byName.slice(0, LISTED).map(({ ref, value }) => `- ${ref}: ${value}`)
  // Counts from the total of the board: with 42 parts, 30 are listed and the last line says "and
  // 12 more".
  if (total > LISTED) lines.push(`- and ${total - LISTED} more`)
  work.turn.say(`Parts on the board: ${total}\n\n${lines.join('\n')}`)
}

const Place = z.object({ x: z.number(), y: z.number() })
const Outline = z.object({
  results: z.object({ board_geometry: z.object({ rows: z.array(z.object({ start: Place, end: Place })) }) }),
})

export async function boardSize({ turn, call }: BoardWork): Promise<void> {
  const { results } = Outline.parse(await call('pcb_inspect', { kinds: ['board_geometry'], limitPerKind: 1000 }))
  const corners = results.board_geometry.rows.flatMap(({ start, end }) => [start, end])
  if (corners.length === 0) throw new Declined('The board has no outline yet.')
  // Only the extremes of all ends count, so the order of the edges doesn't matter.
  const { minX, minY, maxX, maxY } = bounds([corners.map(({ x, y }): Point => [x, y])])
  const inMillimetres = (length: number) => Math.round(length * 100) / 100
  turn.say(`The board is ${inMillimetres(maxX - minX)} by ${inMillimetres(maxY - minY)} mm.`)
}
