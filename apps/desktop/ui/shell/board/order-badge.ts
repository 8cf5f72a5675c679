import type { OrderReadiness } from '@orvenix/model/orders'

export type OrderBadge = 'review' | 'passed' | 'unchecked'

const NEEDS_REVIEW = ['fail', 'stale', 'not_applicable']

/** What the order button may claim: "passed" needs proof, and any doubt is "unchecked". */
export function orderBadge({ checks, warnings, ready }: OrderReadiness, unavailable: boolean): OrderBadge {
  const states = [checks.drc, checks.erc]
  if (unavailable) return 'unchecked'
  if (warnings.length > 0 || states.some((state) => NEEDS_REVIEW.includes(state))) return 'review'
  const proven = states.includes('pass') && states.every((state) => state === 'pass' || state === 'not_required')
  return ready && proven ? 'passed' : 'unchecked'
}
