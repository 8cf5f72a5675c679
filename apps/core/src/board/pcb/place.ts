import { boardVersion, pose, setPose, turnItems } from '@orvenix/common/kicad/pose'
import { patch } from '@orvenix/common/kicad/tree'
import { readBoard } from './scene.ts'

export interface PartPlacement {
  reference: string
  position: { x: number; y: number }
  /** Degrees. */
  rotation: number
}

/** As KiCad writes them: to a millionth of a millimetre. */
const DECIMALS = 6

/**
 * The text of a board with some parts at new places, their pads and texts turned along. Every other character stays. Parts
 * that the board doesn't have exactly once are refused.
 */
export function placeParts(text: string, placements: PartPlacement[]): string {
  const { parts, root } = readBoard(text)
  const moved = [...root]
  for (const { reference, position, rotation } of placements) {
    const found = parts.filter((part) => part.ref === reference)
    const node = found[0]?.node
    if (!node) throw new Error(`This board has no part ${reference}.`)
    if (found.length > 1) throw new Error(`This board has ${found.length} parts called ${reference}.`)
    const copy = structuredClone(node)
    const turn = rotation - pose(node).angle
    setPose(copy, { ...position, angle: rotation }, boardVersion(root), DECIMALS)
    if (turn !== 0) turnItems(copy, ['pad', 'property', 'fp_text'], turn)
    moved[root.indexOf(node)] = copy
  }
  return patch(text, root, moved)
}
