/*
 * Small inline elements styled by `zq-` classes; a badge hands its tone to the styles as
 * `data-tone`.
 */
import type { ComponentProps, ReactNode } from 'react'
import { cn } from './cn.ts'

export type BadgeTone = 'neutral' | 'accent' | 'success' | 'warning' | 'danger'

export function Badge({ tone = 'neutral', className, ...rest }: ComponentProps<'span'> & { tone?: BadgeTone }) {
  return <span {...rest} data-tone={tone} className={cn('zq-badge', className)} />
}

export function Spinner({ className, ...rest }: ComponentProps<'span'>) {
  // `rest` follows the role and label, so a caller can replace these, while its class is merged.
  return <span role="img" aria-label="loading" {...rest} className={cn('zq-spin', className)} />
}

/** A key or a chord of keys. */
export function Kbd({ children }: { children: ReactNode }) {
  return <kbd className="zq-kbd">{children}</kbd>
}
