/*
 * Checks a new cable step by step and returns the message for the first rule it breaks, or null.
 * Missing choices come first, then ports that are gone or equal, then the existing cables, and the
 * numbers last. Later checks rely on the earlier ones, so their order decides what the user reads.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { CheckedBoard } from '@orvenix/model/enclosure-fit'
import { LENGTH_LIMITS, MOST_CABLES, type Port, samePort, SLACK_LIMITS } from './planning.ts'

/** What is still missing or wrong about a new cable; null when it can be added. An end that isn't chosen has empty fields. */
export function enclosureConnectionError(
  design: EnclosureDesign,
  boards: readonly CheckedBoard[],
  from: Port,
  to: Port,
  length: number,
  slack: number,
): string | null {
  if (!from.boardPath && !to.boardPath) return 'Choose a board and connector for each end.'
  if (!from.boardPath) return 'Choose the From board, then its connector.'
  if (!to.boardPath) return 'Choose the To board, then its connector.'
  if (!from.ref && !to.ref) return 'Choose a connector in both Port menus to add this cable guide.'
  if (!from.ref) return 'Choose the From port to finish this cable guide.'
  if (!to.ref) return 'Choose the To port to finish this cable guide.'

  // A port counts only if its board is in the design and also among the checked boards with that
  // connector.
  const isThere = ({ boardPath, ref }: Port) =>
    design.boards.some(({ path }) => path === boardPath) &&
    boards.some(
      ({ placement, features }) =>
        placement.path === boardPath && features.connectors?.some((connector) => connector.ref === ref),
    )
  if (!isThere(from) || !isThere(to)) return 'A selected port is unavailable. Choose it again.'
  if (samePort(from, to)) return 'Choose two different ports.'

  const { connections = [] } = design
  if (connections.length >= MOST_CABLES) return 'This case already has 100 connections.'
  // Tried both ways round below, so a cable from b to a also blocks one from a to b.
  const joins = (a: Port, b: Port) => samePort(a, from) && samePort(b, to)
  if (connections.some((cable) => joins(cable.from, cable.to) || joins(cable.to, cable.from))) {
    return 'These ports are already connected.'
  }
  // Written as a negated range so that NaN fails as well. Zero is refused, the maximum is allowed.
  if (!(length > 0 && length <= LENGTH_LIMITS.max)) return 'Cable length must be between 0 and 2,000 mm.'
  if (!(slack >= 0 && slack <= SLACK_LIMITS.max && slack < length)) {
    return 'Extra room must be smaller than the cable length.'
  }
  return null
}
