import { boardVersion, moveOutlines, pose, setPose, turnItems } from '@orvenix/common/kicad/pose'
import { parse, patch, type KicadList } from '@orvenix/common/kicad/tree'
import { referenceOf } from './scene.ts'

export interface PartPlacement {
  reference: string
  position: { x: number; y: number }
  /** Degrees. */
  rotation: number
}

/** A board after some of its parts were moved. */
export interface PlacedParts {
  text: string
  after: KicadList
  /** The footprints that have moved, as they were and as they are. */
  moved: { reference: string; from: KicadList; to: KicadList }[]
}

/** As KiCad writes them: to a millionth of a millimetre. */
const DECIMALS = 6

/**
 * Puts some parts of a board at new places, with everything that belongs to them. Every other character of its text stays.
 * Parts that the board doesn't have exactly once are refused.
 */
export function placeParts(text: string, placements: PartPlacement[]): PlacedParts {
  const before = parse(text)
  const after = [...before]
  const parts = before.filter((item) => item[0] === 'footprint' || item[0] === 'module') as KicadList[]
  const moved = placements.map(({ reference, position, rotation }) => {
    const found = parts.filter((part) => referenceOf(part) === reference)
    const [from] = found
    if (!from) throw new Error(`This board has no part ${reference}.`)
    if (found.length > 1) throw new Error(`This board has ${found.length} parts called ${reference}.`)
    const to = structuredClone(from)
    const [old, now] = [pose(from), { ...position, angle: rotation }]
    setPose(to, now, boardVersion(before), DECIMALS)
    moveOutlines(to, old, now, DECIMALS)
    if (now.angle !== old.angle) turnItems(to, ['pad', 'property', 'fp_text'], now.angle - old.angle)
    after[before.indexOf(from)] = to
    return { reference, from, to }
  })
  return { text: patch(text, before, after), after, moved }
}
