import type { BoardPart, ListedPartLink } from '@orvenix/model/board-workspace'
import { centerOf } from './part-lines.ts'

/** An outlined part, with a few words above it. */
export interface PairMarker {
  ref: string
  tone: 'connector' | 'candidate' | 'linked' | 'review' | 'missing' | 'new' | 'removed' | 'changed'
  chip?: string
}

/** A filled pad. */
export interface PairPinMarker {
  ref: string
  pin: string
  tone: 'match' | 'unnamed' | 'differs' | 'conflict' | 'active'
}

/** What the state of a saved connection is called. Nothing here proves that it works, so none is called right. */
export const LINK_STATE_LABEL: Record<ListedPartLink['state'], string> = {
  current: 'Unverified',
  'needs-review': 'Needs review',
  missing: 'Part missing',
}

/** The most parts that are offered at once as the other end of a connection. */
export const TARGET_LIMIT = 80

/** A pad that is smaller on the screen, in either direction, has no room for its name. */
export const PIN_LABEL_MIN_PX = 11

/** How far from a part or pad a click may be on the screen. */
export const REACH_PX = 10

export const NONE: readonly never[] = []

/** What a part is, in one line. */
export const partLabel = ({ value, footprint }: Pick<BoardPart, 'value' | 'footprint'>): string =>
  [value, footprint?.split(':').at(-1)?.replaceAll('_', ' ')].filter(Boolean).join(' · ')

export const partCenter = ({ bounds }: Pick<BoardPart, 'bounds'>) => centerOf(bounds)
