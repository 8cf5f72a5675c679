import { cn } from '../../kit/cn.ts'
import { basename } from '../../kit/file-kinds.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import type { ShownCard } from './library-view.ts'

/** Whether the file that a card shows still fits its sources, and which other file of it somebody should look at. */
export const StateLines = ({ card: { file, freshness, concern } }: { card: ShownCard }) => (
  <>
    <StateLine label={freshness.label} warning={freshness.warning} />
    {concern && concern.file !== file && (
      <StateLine label={`${basename(concern.file.path)}: ${concern.label}`} warning />
    )}
  </>
)

/** It may be cut off. */
const StateLine = ({ label, warning }: { label: string; warning: boolean }) => (
  <Tooltip cut text={label} className="block">
    <span className={cn('block truncate', warning && 'text-warning')}>{label}</span>
  </Tooltip>
)
