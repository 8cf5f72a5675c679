import { textOf } from './known-texts.ts'
import type { PlacementSession } from './session.ts'

/**
 * A session as it is stored. What follows from a footprint isn't stored: with it, sessions of large boards would be too long to
 * be opened again.
 */
export function sessionText(session: PlacementSession): string {
  let text = ''
  // Put together piece by piece, megabytes are copied only when somebody reads them, and not for their length.
  for (const piece of sessionPieces(session)) text += piece
  return text
}

/** The same text for those who can do with pieces, so that megabytes needn't be joined. */
export function sessionPieces({ root, outline, parts, ...rest }: PlacementSession): string[] {
  const trees = [`${JSON.stringify(rest).slice(0, -1)},"root":`, textOf(root), ',"outline":', textOf(outline)]
  const pieces = parts.flatMap((part, index) => {
    const own = JSON.stringify({ ...part, ...DERIVED, node: undefined })
    return [`${index > 0 ? ',' : ''}${own.slice(0, -1)},"node":`, textOf(part.node), '}']
  })
  return [...trees, ',"parts":[', ...pieces, ']}']
}

const DERIVED = {
  pads: undefined,
  obstacles: undefined,
  completesEdge: undefined,
  shapes: undefined,
  contours: undefined,
  contourSides: undefined,
  geometrySource: undefined,
  bounds: undefined,
}
