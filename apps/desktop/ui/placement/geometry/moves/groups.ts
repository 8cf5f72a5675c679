import { randomId } from '@orvenix/common/random-id'
import type { PlacementSession } from '../board/session.ts'
import { unitsOf } from './units.ts'

/** Makes one group of all parts that move along with these, and gives its id. */
export function groupParts(session: PlacementSession, ids: Iterable<string>): string {
  const parts = unitsOf(session, ids).flatMap((unit) => unit.parts)
  if (parts.length < 2) throw new Error('Select at least two parts.')
  const group = randomId()
  for (const part of parts) part.group = group
  return group
}

/** Dissolves every group of which a part is named. */
export function ungroupParts(session: PlacementSession, ids: Iterable<string>): void {
  for (const part of unitsOf(session, ids).flatMap((unit) => unit.parts)) delete part.group
}
