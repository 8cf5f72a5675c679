/*
 * Checks which inputs the schemas for shopping lists and stock take and which they refuse. A table
 * gives each schema inputs that must parse and inputs that must not, and one body runs both lists.
 * The change of stock has its own test because its message matters too.
 */
import { expect, test } from 'vitest'
import type { ZodType } from 'zod'
import { issues } from '../tests/issues.ts'
import {
  BomSyncInput,
  CartItemInput,
  CartItemPatch,
  DestinationInput,
  InventoryAdjust,
  InventoryItemInput,
} from './shopping.ts'

test.each<[string, ZodType, good: object[], bad: object[]]>([
  ['options of a sync', BomSyncInput, [{}], [{ expectedRevision: 'A'.repeat(64) }, { force: true }]],
  [
    'items',
    CartItemInput,
    [{ quantity: 0 }, { quantity: 1, unitPrice: 0, currency: 'EUR', inventoryItemId: null }],
    [{}, { quantity: 0.5 }, { quantity: 1, unitPrice: -0.01 }, { quantity: 1, currency: 'EURO' }],
  ],
  ['changes of an item', CartItemPatch, [{}, { status: 'ordered' }], [{ status: 'lost' }]],
  [
    'destinations',
    DestinationInput,
    [{ name: 'Shop', url: 'https://shop.example', baseId: 'builtin:lcsc' }],
    [
      { name: 'Shop', url: 'shop.example' },
      { name: 'Shop', url: 'https://shop.example', baseId: 'lcsc' },
    ],
  ],
  [
    'stock',
    InventoryItemInput,
    [{ name: 'Resistor', attributes: { ohms: 10, smd: true, note: null } }],
    [
      { name: 'Resistor', attributes: { size: { x: 1 } } },
      { name: 'Resistor', tags: ['a'.repeat(81)] },
    ],
  ],
])('%s', (_records, record, good, bad) => {
  // Compares the misjudged inputs with an empty list, so a failure shows which ones were misjudged
  // and not just that one was.
  expect(good.filter((value) => !record.safeParse(value).success)).toEqual([])
  expect(bad.filter((value) => record.safeParse(value).success)).toEqual([])
})

test('a change of stock changes something', () => {
  // Zero is a valid integer, so only the schema's extra refinement can refuse it. A negative delta
  // passes, since it takes from the stock.
  expect(issues(InventoryAdjust, { delta: 0 })).toEqual(['delta: delta must not be 0'])
  expect(issues(InventoryAdjust, { delta: -3 })).toEqual([])
})
