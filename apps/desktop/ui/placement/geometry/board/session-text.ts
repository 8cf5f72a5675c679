import type { KicadList } from '@orvenix/common/kicad/tree'
import type { PlacementPart, PlacementSession } from './session.ts'

const treeTexts = new WeakMap<KicadList, string>()

/**
 * A session as it is stored. Trees are nearly all of it, and as no edit changes them, each is turned into text once. What
 * follows from a footprint isn't stored: with it, sessions of large boards would be too long to be opened again.
 */
export function sessionText(session: PlacementSession): string {
  const { root, outline, parts, ...rest } = session
  const settings = JSON.stringify(rest).slice(1)
  return `{"root":${treeText(root)},"outline":${treeText(outline)},"parts":[${parts.map(partText).join()}],${settings}`
}

function partText(part: PlacementPart): string {
  const {
    node,
    pads: _pads,
    shapes: _shapes,
    contours: _contours,
    geometrySource: _source,
    bounds: _bounds,
    ...own
  } = part
  return `${JSON.stringify(own).slice(0, -1)},"node":${treeText(node)}}`
}

function treeText(tree: KicadList): string {
  const text = treeTexts.get(tree) ?? JSON.stringify(tree)
  treeTexts.set(tree, text)
  return text
}
