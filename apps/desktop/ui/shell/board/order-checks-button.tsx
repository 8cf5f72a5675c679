/*
 * Turns an order's readiness into a badge through orderBadge, and the badge into an icon, a label
 * and a tooltip.
 */
import type { OrderReadiness } from '@orvenix/model/orders'
import { Button } from '../../kit/button.tsx'
import { Icon, type IconName } from '../../kit/icon.tsx'
import { type OrderBadge, orderBadge } from './order-badge.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

/**
 * The Record type makes the compiler demand a face for each badge, so a new badge cannot be left
 * without one.
 */
const FACES: Record<OrderBadge, { icon: IconName; label: string }> = {
  review: { icon: 'warning', label: 'Review issues' },
  passed: { icon: 'check', label: 'Checks passed' },
  unchecked: { icon: 'checklist', label: 'Order checks' },
}

interface Props {
  order: OrderReadiness
  /** Whether the answer may be out of date. */
  unavailable?: boolean
  onClick: () => void
}

export function OrderChecksButton({ order, unavailable = false, onClick }: Props) {
  const badge = orderBadge(order, unavailable)
  const { icon, label } = FACES[badge]
  return (
    <Tooltip text={explain(badge, order, unavailable)}>
      <Button variant="ghost" size="sm" data-testid="order-now" data-status={badge} onClick={onClick}>
        <Icon name={icon} width={16} height={16} aria-hidden />
        <span className="@max-[380.01px]:sr-only">{label}</span>
      </Button>
    </Tooltip>
  )
}

/**
 * The failed refresh comes first, since the reasons may then be out of date. Otherwise reasons
 * come before warnings: "No drill file." and "Old Gerbers." join to one line. With neither, the
 * join gives an empty string, which is falsy, and the general advice appears.
 */
function explain(badge: OrderBadge, { reasons, warnings }: OrderReadiness, unavailable: boolean): string {
  if (unavailable) return 'Could not refresh order checks. Open to review.'
  if (badge === 'passed') return 'Current required board checks passed. Open order options.'
  return [...reasons, ...warnings].join(' ') || 'Review board checks before ordering.'
}
