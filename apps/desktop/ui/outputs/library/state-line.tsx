import { cn } from '../../kit/cn.ts'
import { Tooltip } from '../../kit/tooltip.tsx'

/** Whether something still fits its sources, in a line that may be cut off. */
export const StateLine = ({ label, warning }: { label: string; warning: boolean }) => (
  <Tooltip cut text={label} className="block">
    <span className={cn('block truncate', warning && 'text-warning')}>{label}</span>
  </Tooltip>
)
