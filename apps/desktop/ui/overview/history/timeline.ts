import type { TimelineEntry } from '@orvenix/model/board-workspace'
import { boardFileLabel } from '../pairs/part-lines.ts'
import { CHANGE_FILTERS } from './history-labels.ts'

// A history is walked through in steps: step `index` compares the entry of that index with the one before it.

type Entries = readonly TimelineEntry[]

/** Two revisions, by the names that the timeline gives them. */
export interface RevisionPair {
  from: string
  to: string
}

export const changeCountTotal = ({ changes }: TimelineEntry): number =>
  changes ? CHANGE_FILTERS.reduce((sum, { kind }) => sum + changes[kind], 0) : 0

export function timelineEntryLabel({ kind, title }: Pick<TimelineEntry, 'kind' | 'title'>): string {
  if (kind !== 'export') return title
  const id = /^mechanical-([\da-f]{8})/.exec(title)?.[1]
  return id ? `Export ${id}` : boardFileLabel(title)
}

export function timelineStep(entries: Entries, index: number, direction: 1 | -1): number | null {
  const next = index + direction
  return next >= 1 && next < entries.length ? next : null
}

/** The step that shows an entry as the newer one; the oldest shows with the entry after it. */
export const timelineIndexForCard = (entries: Entries, position: number): number =>
  Math.max(0, Math.min(Math.max(1, position), entries.length - 1))

export function timelinePair(entries: Entries, index: number): RevisionPair | null {
  const [from, to] = [entries[index - 1], entries[index]]
  return from && to ? { from: from.ref, to: to.ref } : null
}

/**
 * Where a step that was chosen stands now. Saving a revision adds one, and from a long history the oldest one drops out; the
 * current files may have become the saved ones. Null once neither of the two revisions is listed.
 */
export function timelineIndexOf(entries: Entries, chosen: RevisionPair): number | null {
  const older = entries.findIndex(({ ref }) => ref === chosen.from)
  if (older >= 0 && older + 1 < entries.length) return older + 1
  const newer = entries.findIndex(({ ref }) => ref === chosen.to)
  return newer >= 0 && entries.length > 1 ? Math.max(1, newer) : null
}

/** The newest step in which any part has changed. */
export function defaultTimelineIndex(entries: Entries): number {
  const changed = entries.findLastIndex((entry, index) => index > 0 && changeCountTotal(entry) > 0)
  return changed > 0 ? changed : entries.length - 1
}

/** What a card says of its entry's changes. */
export function changeSummary({ changes }: TimelineEntry): string {
  if (!changes) return 'First revision'
  const { added, removed, moved, changed, renamed } = changes
  const counts: [string, number][] = [
    ['+', added],
    ['−', removed],
    ['↔', moved],
    ['~', changed + renamed],
  ]
  return counts.flatMap(([mark, count]) => (count > 0 ? mark + count : [])).join(' ') || 'No part changes'
}
