import type { ReactElement, ReactNode } from 'react'
import { Icon, type IconName } from '../icon.tsx'

interface EmptyStateProps {
  title?: ReactNode
  /** What will be here, or how it gets here. */
  children?: ReactNode
  action?: ReactNode
  /** A glyph, or a picture of the screen's own. */
  icon?: IconName | ReactElement
}

export function EmptyState({ title, children, action, icon }: EmptyStateProps) {
  return (
    <div className="zq-empty-state">
      {typeof icon === 'string' ? <Icon name={icon} width={28} height={28} aria-hidden /> : icon}
      {title && <h2>{title}</h2>}
      {children && <div className="zq-empty-state-text">{children}</div>}
      {action}
    </div>
  )
}
