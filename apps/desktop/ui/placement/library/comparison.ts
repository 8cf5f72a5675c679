import { compareReferences } from '@orvenix/common/collate'
import type { FootprintPad } from '@orvenix/common/kicad/footprint'
import { messageOf } from '@orvenix/common/message-of'
import type { PlacementPart } from '../geometry/board/session.ts'
import { type ReplacementPreviewResult, replacementPreview } from '../geometry/board/replace-footprint.ts'
import type { FootprintChoice } from './footprint-choice.ts'

/** How a footprint would do in place of a part's own. There is only the error for what is no footprint at all. */
export type FootprintComparison = ReplacementPreviewResult | { compatible: false; error: string; candidate: null }

export function compareFootprints(target: PlacementPart, { text, name }: FootprintChoice): FootprintComparison {
  try {
    return replacementPreview(target, text, name)
  } catch (error) {
    return { compatible: false, error: messageOf(error), candidate: null }
  }
}

export interface PadRow {
  number: string
  /** The net that the part has there. */
  net: string
  isPresent: boolean
}

/** All pads that either footprint numbers. */
export function padRows(current: readonly FootprintPad[], next: readonly FootprintPad[]): PadRow[] {
  const numbers = new Set(
    [...current, ...next].filter(({ type }) => type !== 'np_thru_hole').map(({ number }) => number),
  )
  numbers.delete('')
  return [...numbers].toSorted(compareReferences).map((number) => ({
    number,
    net: current.find((pad) => pad.number === number)?.net || 'Unconnected',
    isPresent: next.some((pad) => pad.number === number),
  }))
}
