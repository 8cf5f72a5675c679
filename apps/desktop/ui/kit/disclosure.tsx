import { type ComponentProps, useState } from 'react'
import { cn } from './cn.ts'
import { DisclosureSummary } from './disclosure-summary.tsx'

type Props = Omit<ComponentProps<'details'>, 'onToggle'> &
  ComponentProps<typeof DisclosureSummary> & {
    onToggle?: (isOpen: boolean) => void
    /** Draws the contents only while it is open: for one of many, or for many fields. */
    lazy?: boolean
  }

/** A part of a panel that folds away. With `open` and `onToggle` somebody else remembers whether it is open. */
export function Disclosure(props: Props) {
  const {
    label,
    icon,
    badge,
    warning,
    variant = 'section',
    onToggle,
    lazy = false,
    className,
    children,
    ...rest
  } = props
  const [isOpen, setOpen] = useState(rest.open === true)
  return (
    <details
      {...rest}
      onToggle={({ currentTarget }) => {
        setOpen(currentTarget.open)
        onToggle?.(currentTarget.open)
      }}
    >
      <DisclosureSummary {...{ label, badge, variant }} {...(icon && { icon })} {...(warning && { warning })} />
      {(isOpen || !lazy) && (
        <div className={cn('grid gap-3', variant === 'compact' ? 'pt-2 pb-1' : 'px-3 pt-2.5 pb-1', className)}>
          {children}
        </div>
      )}
    </details>
  )
}
