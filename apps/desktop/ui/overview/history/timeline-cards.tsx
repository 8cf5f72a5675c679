import type { TimelineEntry } from '@orvenix/model/board-workspace'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { Badge } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { dateLabel } from './history-labels.ts'
import { changeSummary, timelineEntryLabel } from './timeline.ts'

interface Props {
  entries: readonly TimelineEntry[]
  /** The step on show; null while other revisions are compared. */
  index: number | null
  onSelect: (position: number) => void
}

/**
 * All revisions in a row, the two that are compared marked. They are one tab stop: the arrow keys step from any place, and the
 * focus goes along.
 */
export function TimelineCards({ entries, index, onSelect }: Props) {
  const rowRef = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // The newer one last, so that it shows where there is no room for both.
    const shown = rowRef.current?.querySelectorAll<HTMLElement>('[aria-current]') ?? []
    for (const card of shown) card.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    if (rowRef.current?.contains(document.activeElement)) [...shown].at(-1)?.focus({ preventScroll: true })
  }, [index, entries])
  const stop = index ?? entries.length - 1
  const onKeyDown = ({ key }: KeyboardEvent) => {
    if (key === 'Home') onSelect(0)
    if (key === 'End') onSelect(entries.length - 1)
  }
  return (
    <div
      ref={rowRef}
      role="group"
      aria-label="Board revisions, oldest first"
      className="-m-1 flex flex-none gap-2 overflow-x-auto p-1"
      onKeyDown={onKeyDown}
    >
      {entries.map((entry, position) => {
        const side = position === index ? 'newer' : position + 1 === index ? 'older' : undefined
        return (
          <TimelineCard
            key={entry.ref}
            {...{ entry, side }}
            isStop={position === stop}
            onSelect={() => onSelect(position)}
          />
        )
      })}
    </div>
  )
}

interface CardProps {
  entry: TimelineEntry
  side: 'older' | 'newer' | undefined
  /** Whether Tab stops here. */
  isStop: boolean
  onSelect: () => void
}

function TimelineCard({ entry, side, isStop, onSelect }: CardProps) {
  return (
    <Tooltip text={entry.ref.startsWith('saved:') ? entry.title : entry.ref} className="min-w-53 flex-1">
      <button
        type="button"
        tabIndex={isStop ? 0 : -1}
        aria-current={side ? true : undefined}
        className="zq-card w-full px-2.5 py-2"
        onClick={onSelect}
      >
        <span className="flex items-center gap-1">
          <b className="min-w-0 flex-1 truncate font-medium">{timelineEntryLabel(entry)}</b>
          {side && <Badge tone="accent">{side === 'older' ? 'Older' : 'Newer'}</Badge>}
        </span>
        <span className="flex gap-2 text-sm text-muted">
          <span className="flex-1 truncate">
            {entry.kind === 'worktree' ? 'Now' : dateLabel(entry.date) || entry.kind}
          </span>
          <span className="whitespace-nowrap">{changeSummary(entry)}</span>
        </span>
      </button>
    </Tooltip>
  )
}
