import type { ReactNode } from 'react'
import { Icon } from '../../kit/icon.tsx'

interface Props {
  /** It tells what has gone wrong. */
  alert?: boolean
  children: ReactNode
  action?: ReactNode
}

/** A sentence to be read before anything else in a dialog. */
export const Callout = ({ alert = false, children, action }: Props) => (
  <div className="zq-feedback" data-tone={alert ? 'error' : 'info'}>
    <div role={alert ? 'alert' : 'note'} className="items-start">
      <Icon name={alert ? 'warning' : 'info'} width={18} height={18} aria-hidden />
      <p className="min-w-0 flex-1 wrap-anywhere">{children}</p>
    </div>
    {action && <div className="zq-actions">{action}</div>}
  </div>
)
