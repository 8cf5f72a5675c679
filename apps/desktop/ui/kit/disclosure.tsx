import type { ComponentProps } from 'react'
import { cn } from './cn.ts'
import { DisclosureSummary } from './disclosure-summary.tsx'

type Props = Omit<ComponentProps<'details'>, 'onToggle'> &
  ComponentProps<typeof DisclosureSummary> & { onToggle?: (isOpen: boolean) => void }

/** A part of a panel that folds away. With `open` and `onToggle` somebody else remembers whether it is open. */
export function Disclosure(props: Props) {
  const { label, icon, badge, warning, variant = 'section', onToggle, className, children, ...rest } = props
  const isCompact = variant === 'compact'
  return (
    <details
      {...rest}
      className={cn(isCompact && '-ms-2')}
      onToggle={({ currentTarget }) => onToggle?.(currentTarget.open)}
    >
      <DisclosureSummary {...{ label, badge, variant }} {...(icon && { icon })} {...(warning && { warning })} />
      <div className={cn('grid gap-3', isCompact ? 'ps-2 pt-2 pb-1' : 'px-3 pt-2.5 pb-1', className)}>{children}</div>
    </details>
  )
}
