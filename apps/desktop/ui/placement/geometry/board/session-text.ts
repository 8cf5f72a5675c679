import { textOf } from './known-texts.ts'
import type { PlacementPart, PlacementSession } from './session.ts'

/**
 * A session as it is stored. What follows from a footprint isn't stored: with it, sessions of large boards would be too long to
 * be opened again.
 */
export function sessionText(session: PlacementSession): string {
  const { root, outline, parts, ...rest } = session
  let text = `${JSON.stringify(rest).slice(0, -1)},"root":${textOf(root)},"outline":${textOf(outline)},"parts":[`
  // Put together piece by piece, megabytes are copied only when somebody reads them, and not for their length.
  for (const [index, part] of parts.entries()) text += (index > 0 ? ',' : '') + partText(part)
  return `${text}]}`
}

const DERIVED = {
  pads: undefined,
  shapes: undefined,
  contours: undefined,
  contourSides: undefined,
  geometrySource: undefined,
  bounds: undefined,
}

function partText(part: PlacementPart): string {
  return `${JSON.stringify({ ...part, ...DERIVED, node: undefined }).slice(0, -1)},"node":${textOf(part.node)}}`
}
