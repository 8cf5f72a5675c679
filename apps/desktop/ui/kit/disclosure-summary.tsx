/*
 * Draws the summary row of a details element: an optional icon, the label, an optional badge and a
 * chevron. It holds no state; the details element around it does the folding.
 */
import type { ReactNode, Ref } from 'react'
import { Icon, type IconName } from './icon.tsx'

interface Props {
  label: ReactNode
  icon?: IconName
  /**
   * Left out only for undefined and null, so a count of 0 is still drawn.
   */
  badge?: ReactNode
  /** Draws the badge as something to look at. */
  warning?: boolean
  variant?: 'section' | 'compact'
  ref?: Ref<HTMLElement>
}

/** The row that folds and unfolds a details element. */
export function DisclosureSummary({ label, icon, badge, warning = false, variant = 'section', ref }: Props) {
  return (
    <summary ref={ref} className="zq-disclosure-summary" data-variant={variant}>
      {icon && <Icon name={icon} width={16} height={16} className="zq-disclosure-icon" aria-hidden />}
      <span className="zq-disclosure-label">{label}</span>
      {badge !== undefined && badge !== null && (
        <span className="zq-disclosure-badge" data-warning={warning}>
          {badge}
        </span>
      )}
      <Icon name="chevronRight" width={16} height={16} className="zq-disclosure-chevron" aria-hidden />
    </summary>
  )
}
