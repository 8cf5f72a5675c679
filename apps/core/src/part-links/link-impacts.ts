/*
 * Finds the saved connections that changed parts of a board touch, and names the part at the other
 * end of each.
 */
import type { LinkImpact, PartChange } from '@orvenix/model/board-workspace'
import type { PartLink } from '@orvenix/model/part-links'

/** The connections of a board whose parts have changed. */
export function linkImpacts(links: PartLink[], boardPath: string, changes: PartChange[]): LinkImpact[] {
  // Old and new names both count: a part renamed from J1 to J2 still touches links to J1.
  const changed = new Set(changes.flatMap(({ fromRef, toRef }) => [fromRef, toRef]))
  return links.flatMap(({ id, a, b }) =>
    [
      { end: a, peer: b },
      { end: b, peer: a },
    ].flatMap(({ end, peer }) =>
      end.boardPath === boardPath && changed.has(end.ref) ? [{ linkId: id, changedRef: end.ref, peer }] : [],
    ),
  )
}
