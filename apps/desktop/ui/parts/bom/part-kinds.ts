import { OFFBOARD_KIND_LABELS, OFFBOARD_KINDS, OffboardKind } from '@orvenix/model/offboard-parts'
import type { BadgeTone } from '../../kit/marks.tsx'

/** Everything that a parts list holds. "pcb": what is mounted on a board. */
export const PART_KINDS = ['pcb', ...OFFBOARD_KINDS] as const
export type PartKind = (typeof PART_KINDS)[number]

export const KIND_TONE: Record<PartKind, BadgeTone> = {
  pcb: 'neutral',
  motor: 'accent',
  display: 'success',
  standoff: 'warning',
  fastener: 'warning',
  enclosure: 'warning',
  accessory: 'accent',
}

const isOffboard = (kind: string): kind is OffboardKind => OffboardKind.safeParse(kind).success

/** What is on a board, or of a kind that a newer core service knows, looks like a part of a board. */
export const kindLabel = (kind: string): string => (isOffboard(kind) ? OFFBOARD_KIND_LABELS[kind] : 'On PCB')
export const kindTone = (kind: string): BadgeTone => KIND_TONE[isOffboard(kind) ? kind : 'pcb']

/** The name of the filter that shows all of a kind. */
export const kindFilterLabel = (kind: PartKind): string =>
  kind === 'pcb' ? 'On PCB' : kind === 'accessory' ? 'Accessories' : `${OFFBOARD_KIND_LABELS[kind]}s`
