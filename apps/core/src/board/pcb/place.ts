import { boardVersion, moveOutlines, pose, setPose, turnItems } from '@orvenix/common/kicad/pose'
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
 * The text of a board with some parts at new places, with everything that belongs to them. Every other character stays. Parts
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
    const [before, after] = [pose(node), { ...position, angle: rotation }]
    const turn = after.angle - before.angle
    setPose(copy, after, boardVersion(root), DECIMALS)
    moveOutlines(copy, before, after, DECIMALS)
    if (turn !== 0) turnItems(copy, ['pad', 'property', 'fp_text'], turn)
    moved[root.indexOf(node)] = copy
  }
  return patch(text, root, moved)
}
