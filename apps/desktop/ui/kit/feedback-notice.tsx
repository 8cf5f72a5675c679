/*
 * Draws a notice whose tone picks both the glyph and how urgently it is announced: an error is an
 * alert, other tones are a status. Icon, title and text sit inside the announced element, while
 * actions and the dismiss button stand outside it.
 */
import type { ReactNode } from 'react'
import { IconButton } from './button.tsx'
import { cn } from './cn.ts'
import { Icon, type IconName } from './icon.tsx'

const TONE_ICONS = {
  info: 'info',
  success: 'checkCircle',
  warning: 'warning',
  error: 'warning',
  progress: 'refresh',
} satisfies Record<string, IconName>

/**
 * Taken from the keys above, so a new tone can't be added without an icon.
 */
export type FeedbackTone = keyof typeof TONE_ICONS

interface Props {
  tone?: FeedbackTone
  title: string
  /** What there is to say beyond the title. */
  children?: ReactNode
  actions?: ReactNode
  /**
   * Without it there is no close button, and the text keeps no room for one.
   */
  onDismiss?: (() => void) | undefined
  className?: string
}

/** Tells in place how a task goes or went. */
export function FeedbackNotice({ tone = 'info', title, children, actions, onDismiss, className }: Props) {
  return (
    <div className={cn('zq-feedback', className)} data-tone={tone}>
      <div role={tone === 'error' ? 'alert' : 'status'} aria-atomic="true">
        <Icon name={TONE_ICONS[tone]} width={20} height={20} aria-hidden />
        <div className={cn('min-w-0 flex-1', onDismiss && 'pr-7')}>
          <b>{title}</b>
          {children && <div className="text-muted">{children}</div>}
        </div>
      </div>
      {actions && <div className="zq-actions">{actions}</div>}
      {onDismiss && (
        <IconButton title={`Dismiss ${title}`} size="sm" onClick={onDismiss}>
          <Icon name="close" width={16} height={16} />
        </IconButton>
      )}
    </div>
  )
}
