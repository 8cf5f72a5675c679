/*
 * Checks which badge orderBadge gives for each mix of check states, warnings and readiness. The
 * table uses answers that could be refreshed; the last test covers one that could not.
 */
import type { OrderReadiness } from '@orvenix/model/orders'
import { expect, test } from 'vitest'
import { type OrderBadge, orderBadge } from './order-badge.ts'

type Checks = OrderReadiness['checks']

/**
 * Builds an order with everything in place. The rest is spread last, so a case names only what
 * differs, such as ready: false.
 */
const order = (drc: Checks['drc'], erc: Checks['erc'], rest: Partial<OrderReadiness> = {}): OrderReadiness => ({
  ready: true,
  hasGerbers: true,
  hasFabricationZip: true,
  hasRouted: true,
  hasKicadPcb: true,
  checks: { drc, erc },
  reasons: [],
  warnings: [],
  ...rest,
})

test.each<[string, OrderReadiness, OrderBadge]>([
  ['both checks pass', order('pass', 'pass'), 'passed'],
  ['one passes, the other is not needed', order('pass', 'not_required'), 'passed'],
  ['no check is needed', order('not_required', 'not_required'), 'unchecked'],
  ['a check is missing', order('pass', 'missing'), 'unchecked'],
  ['something else is missing', order('pass', 'pass', { ready: false }), 'unchecked'],
  ['a check is out of date', order('pass', 'stale'), 'review'],
  ['a warning stands beside passing checks', order('pass', 'pass', { warnings: ['Old Gerbers'] }), 'review'],
])('%s', (_case, readiness, badge) => expect(orderBadge(readiness, false)).toBe(badge))

test('what could not be refreshed claims nothing', () => {
  // The failed check alone would give "review", so this also proves that unavailable is tested
  // first.
  expect(orderBadge(order('fail', 'pass'), true)).toBe('unchecked')
})
