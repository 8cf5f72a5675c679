import type { KicadList } from '@orvenix/common/kicad/tree'
import type { PlacementPart, PlacementSession } from './session.ts'

const treeTexts = new WeakMap<KicadList, string>()

/**
 * A session as it is stored. Trees are nearly all of it, and as no edit changes them, each is turned into text once. What
 * follows from a footprint isn't stored: with it, sessions of large boards would be too long to be opened again.
 */
export function sessionText(session: PlacementSession): string {
  const { root, outline, parts, ...rest } = session
  let text = `${JSON.stringify(rest).slice(0, -1)},"root":${treeText(root)},"outline":${treeText(outline)},"parts":[`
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
  return `${JSON.stringify({ ...part, ...DERIVED, node: undefined }).slice(0, -1)},"node":${treeText(part.node)}}`
}

function treeText(tree: KicadList): string {
  const text = treeTexts.get(tree) ?? JSON.stringify(tree)
  treeTexts.set(tree, text)
  return text
}
