import type { ReactNode } from 'react'
import { IconButton } from '../button.tsx'
import { cn } from '../cn.ts'
import { Icon, type IconName } from '../icon.tsx'

const TONE_ICONS = {
  info: 'info',
  success: 'checkCircle',
  warning: 'warning',
  error: 'warning',
  progress: 'refresh',
} satisfies Record<string, IconName>

export type FeedbackTone = keyof typeof TONE_ICONS

interface Props {
  tone?: FeedbackTone
  /** Whether it is said at once, or when there is time; failures are said at once. */
  role?: 'alert' | 'status'
  /** What a longer text begins with. */
  title?: string
  children?: ReactNode
  actions?: ReactNode
  onDismiss?: (() => void) | undefined
  dismissLabel?: string
  className?: string
}

/** Tells in place how a task goes or went. */
export function FeedbackNotice(props: Props) {
  const { tone = 'info', role = tone === 'error' ? 'alert' : 'status' } = props
  const { title, children, actions, onDismiss, dismissLabel = `Dismiss ${title}`, className } = props
  return (
    <div className={cn('zq-feedback', className)} data-tone={tone}>
      <div role={role} aria-atomic="true">
        <Icon name={TONE_ICONS[tone]} width={20} height={20} aria-hidden />
        <div className={cn('min-w-0 flex-1', onDismiss && 'pr-7')}>
          {title && <b>{title}</b>}
          {children && <div className={cn(title && 'text-muted')}>{children}</div>}
        </div>
      </div>
      {actions && <div className="zq-actions">{actions}</div>}
      {onDismiss && (
        <IconButton title={dismissLabel} size="sm" onClick={onDismiss}>
          <Icon name="close" width={16} height={16} />
        </IconButton>
      )}
    </div>
  )
}
