/*
 * Draws one button for each source of an assembly, with its name, status and number of boards, and
 * hands the id of the chosen one to the caller. The rows arrive ready made; only `attention` is
 * worked in here. No state is kept, just a ref to the box for the focus hook.
 */
import { counted } from '@orvenix/common/counted'
import { useRef } from 'react'
import { cn } from '../../kit/cn.ts'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import type { AssemblyReviewRow } from './assembly-review-rows.ts'

interface Props {
  rows: readonly AssemblyReviewRow[]
  /** The ids of sources whose saved check or model needs a look. */
  attention: ReadonlySet<string>
  disabled: boolean
  onChoose: (sourceId: string) => void
}

/** All boards of an assembly at a glance. Each leads to its review. */
export function SourceTiles({ rows, attention, disabled, onChoose }: Props) {
  const boxRef = useRef<HTMLDivElement>(null)
  const onKeyDown = useRovingFocus(boxRef, { isColumn: true })
  return (
    <div
      ref={boxRef}
      role="group"
      aria-label="Project boards"
      onKeyDown={onKeyDown}
      className="grid grid-cols-[repeat(auto-fill,minmax(15rem,1fr))] gap-2"
    >
      {rows.map(({ sourceId, name, status, warning, instances }) => {
        // A row's own `warning` only colours the status, while an id in `attention` also adds the
        // hint below it.
        const needsLook = attention.has(sourceId)
        // Counts instances, not sources: a source used three times is one tile with a count of 3.
        const count = counted(instances.length, 'board')
        return (
          <button
            key={sourceId}
            type="button"
            disabled={disabled}
            onClick={() => onChoose(sourceId)}
            className="zq-card px-3 py-2.5"
          >
            <b className="block truncate font-medium">{name}</b>
            <span className={cn('block', warning || needsLook ? 'text-warning' : 'text-muted')}>{status}</span>
            <small className="zq-hint block">{needsLook ? `${count} · Review checks or model` : count}</small>
          </button>
        )
      })}
    </div>
  )
}
