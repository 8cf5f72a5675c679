import { cn } from '../cn.ts'
import { Tooltip } from '../popups/tooltip.tsx'

const WORDS = 'Waiting for you'

/** Something can't go on without the user. A list tells how many such things there are, other places say it in words. */
export function Waits({ count, className }: { count?: number; className?: string }) {
  if (count === undefined) return <span className={cn('zq-waits', className)}>{WORDS}</span>
  return (
    <Tooltip text={WORDS} className={className}>
      <span role="img" aria-label={WORDS} className="zq-waits">
        {count}
      </span>
    </Tooltip>
  )
}
