import type { BoardPart, ComparedRevision, PartChange } from '@orvenix/model/board-workspace'
import { dayAndTimeText } from '../../kit/times.ts'

type ChangeKind = PartChange['kind']

/** By what has happened to them, parts can be shown alone. */
export const CHANGE_FILTERS = [
  { kind: 'added', label: 'Added', mark: '+' },
  { kind: 'removed', label: 'Removed', mark: '−' },
  { kind: 'moved', label: 'Moved', mark: '↔' },
  { kind: 'changed', label: 'Changed', mark: '~' },
  { kind: 'renamed', label: 'Renamed', mark: '≈' },
] as const satisfies { kind: ChangeKind; label: string; mark: string }[]

/** What the drawings call the parts that a filter leaves: a renamed one is a changed one there. */
export const drawingRoles = (kind: ChangeKind): string[] => [kind === 'renamed' ? 'changed' : kind]

/** The colour of a change, as the legend explains it. */
export const changeTone = (kind: ChangeKind): 'new' | 'removed' | 'changed' =>
  kind === 'added' ? 'new' : kind === 'removed' ? kind : 'changed'

export const changeMark = (kind: ChangeKind) => CHANGE_FILTERS.find((filter) => filter.kind === kind)?.mark ?? ''

/** By what name the changed part goes. */
export const changeRef = ({ toRef, fromRef }: PartChange): string => toRef ?? fromRef ?? ''

export const dateLabel = (date: string | undefined): string => (date ? dayAndTimeText(date) : '')

const millimetres = (length: number) => String(Math.round(length * 100) / 100)

export const sizeLabel = (size: ComparedRevision['size']): string =>
  size ? `${millimetres(size.width)} × ${millimetres(size.height)} mm` : 'No outline'

export function changeDescription({ kind, fromRef, distance, reasons }: PartChange): string {
  if (kind === 'added') return 'Only on the newer revision'
  if (kind === 'removed') return 'Only on the older revision'
  if (kind === 'renamed') return `Was ${fromRef}`
  const others = reasons.filter((reason) => reason !== 'moved').join(', ')
  return [distance && `Moved ${millimetres(distance)} mm`, others].filter(Boolean).join(' · ') || 'Changed'
}

/** What a part is, in one line. */
export function partFacts({ value, footprint, layer, nets }: BoardPart): string {
  const facts = [value, footprint?.slice(footprint.lastIndexOf(':') + 1), layer].filter(Boolean)
  return [...facts, ...(nets.length > 0 ? [`${nets.length} nets`] : [])].join(' · ')
}
