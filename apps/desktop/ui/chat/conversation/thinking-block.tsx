/*
 * Draws a thought as a button that opens and closes its full text. The open state starts as false
 * and is independent of streaming, so a thought that ends neither opens nor closes the block.
 */
import { useState } from 'react'
import { cn } from '../../kit/cn.ts'
import { Icon } from '../../kit/icon.tsx'
import { RawText } from '../tools/raw-text.tsx'

const PREVIEW_LENGTH = 120

/** What an agent thought on the way to its answer. */
export function ThinkingBlock({ text, streaming }: { text: string; streaming: boolean }) {
  const [open, setOpen] = useState(false)
  // Trimming comes first, so that blank lines at the start don't leave the preview empty.
  const [firstLine = ''] = text.trim().split('\n', 1)
  return (
    <div className="zq-trace">
      <button
        type="button"
        className="zq-step"
        aria-expanded={open}
        aria-busy={streaming || undefined}
        onClick={() => setOpen(!open)}
      >
        <Icon name={open ? 'chevronDown' : 'chevronRight'} width={14} height={14} aria-hidden />
        <span className={cn(streaming && 'zq-activity-shimmer')}>{streaming ? 'Thinking...' : 'Thought'}</span>
        {!open && <i className="min-w-0 flex-1 truncate">{firstLine.slice(0, PREVIEW_LENGTH)}</i>}
      </button>
      {open && <RawText text={text} className="mt-1 max-h-none" />}
    </div>
  )
}
