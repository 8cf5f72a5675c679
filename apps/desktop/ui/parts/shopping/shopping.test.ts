/*
 * Checks the functions behind the shopping list without drawing anything: reading quantities,
 * telling part numbers from descriptions, drafts and their conflicts, grouping by supplier, and
 * the search. The cases start from one small item and override only the fields they are about, so
 * the defaults of that item are part of the expected results.
 */
import type { CartItem } from '@orvenix/model/core-answers'
import type { PurchaseDestination } from '@orvenix/model/shopping'
import { expect, test } from 'vitest'
import { isQuantity, looksLikeMpn, quantityValue } from './cart-items.ts'
import { filterShoppingItems } from './shopping-filter.ts'
import {
  createShoppingDraft,
  draftHasChanges,
  currentDraft,
  rebaseShoppingDraft,
  seenChange,
  shoppingDraftConflicts,
  type ShoppingDraft,
  shoppingDraftPatch,
} from './shopping-drafts.ts'
import { destinationOptions, groupByDestination } from './suppliers.ts'

/**
 * Has no kind, references or notes unless a case gives them, which also tests how missing fields
 * are treated.
 */
const item = (fields: Partial<CartItem> = {}): CartItem => ({
  id: 'i',
  quantity: 5,
  destinationId: 'builtin:lcsc',
  status: 'needed',
  ...fields,
})
/**
 * The edits lie over a draft made from `base`, so the draft still knows the values it started
 * from.
 */
const draft = (edits: Partial<ShoppingDraft>, base = item()) => ({ ...createShoppingDraft(base), ...edits })

// An empty text has the value 0 and is still no valid quantity. Hexadecimal is refused, although
// `Number('0x10')` would give 16. The last case is one above the largest safe integer.
test.each<[text: string, value: number, isWhole: boolean]>([
  [' 5 ', 5, true],
  ['5.0', 5, true],
  ['1e3', 1000, true],
  ['', 0, false],
  ['0.5', 0.5, false],
  ['-1', -1, false],
  ['0x10', NaN, false],
  ['9007199254740992', 2 ** 53, false],
])('the quantity %j', (text, value, isWhole) => {
  // `toEqual` takes NaN as equal to NaN, which the hexadecimal case needs.
  expect([quantityValue(text), isQuantity(text)]).toEqual([value, isWhole])
})

// `itemInput` uses the same answer to send a label either as `mpn` or as `description`.
test.each([
  ['STM32F103C8T6', true],
  ['USB-C connector', false],
  ['LM', false],
  ['1'.repeat(61), false],
])('%s looks like a part number: %s', (text, expected) => expect(looksLikeMpn(text)).toBe(expected))

test('a draft holds only what has been changed, by its meaning', () => {
  // ' 5.0 ' means the 5 that is there already, and an empty text means the same as null notes, so
  // nothing is left to send.
  expect(shoppingDraftPatch(draft({ quantity: ' 5.0 ' }, item({ notes: null })))).toEqual({})
  // Emptied notes are a change: the empty text has to be sent to replace "Old".
  expect(shoppingDraftPatch(draft({ quantity: '6', notes: '' }, item({ notes: 'Old' })))).toEqual({
    quantity: 6,
    notes: '',
  })
  // An empty field has the value 0, like the item, but must not pass for unchanged.
  expect(draftHasChanges(draft({ quantity: '' }, item({ quantity: 0 })))).toBe(true)
  // `seen` holds the former values of just the patched fields, with missing notes as an empty
  // text.
  expect(seenChange({ quantity: 6, notes: 'New' }, item())).toEqual({
    quantity: 6,
    notes: 'New',
    seen: { quantity: 5, notes: '' },
  })
})

// A conflict needs both sides to have changed the same field to different values. From 5, 6
// against 6 is none, 6 against 7 is one. The names come in a fixed order, not in that of the
// edits.
test.each<[string, Partial<ShoppingDraft>, now: Partial<CartItem>, conflicts: string[]]>([
  ['the same change', { quantity: '6' }, { quantity: 6 }, []],
  ['another quantity', { quantity: '6' }, { quantity: 7 }, ['quantity']],
  ['a change beside it', { quantity: '6' }, { notes: 'Theirs' }, []],
  ['one that is theirs alone, too', { notes: 'Mine' }, { notes: 'Theirs', quantity: 7 }, ['notes']],
  ['several fields', { notes: 'Mine', quantity: '6' }, { notes: 'Theirs', quantity: 7 }, ['quantity', 'notes']],
  [
    'supplier and status',
    { destinationId: 'a', status: 'ordered' },
    { destinationId: 'b', status: 'received' },
    ['supplier', 'order status'],
  ],
])('two people edit an item: %s', (_case, mine, theirs, conflicts) => {
  const edited = draft(mine)
  const now = item(theirs)
  expect(shoppingDraftConflicts(edited, now)).toEqual(conflicts)

  // Rebasing makes their item the new base and keeps my edits on top, which settles the conflicts.
  const rebased = rebaseShoppingDraft(edited, now)
  expect(rebased).toEqual({ ...createShoppingDraft(now), ...mine })
  expect(shoppingDraftConflicts(rebased, now)).toEqual([])
  // `currentDraft` shows the same values but keeps its conflicts, so the base is left out of the
  // comparison.
  const { base: _base, ...shown } = currentDraft(edited, now)
  expect(rebased).toMatchObject(shown)
  expect(shoppingDraftConflicts(currentDraft(edited, now), now)).toEqual(conflicts)
})

/**
 * The identifier has the built-in form but the name is its own, so the name tells which entry was
 * taken.
 */
const shop: PurchaseDestination = {
  id: 'builtin:digikey',
  name: 'Our DigiKey',
  kind: 'distributor',
  url: null,
  builtin: false,
  baseId: null,
}

test('items stand under their suppliers, boards first and then by reference', () => {
  const items = [
    item({ id: 'r10', kind: 'part', refs: ['R10'] }),
    item({ id: 'own', destinationId: 'gone' }),
    item({ id: 'r2', kind: 'part', refs: ['R2'] }),
    item({ id: 'key', destinationId: shop.id }),
    item({ id: 'c1', kind: 'part', refs: ['c1'] }),
    item({ id: 'loose', kind: 'part' }),
    item({ id: 'screw', kind: 'other', refs: ['A1'] }),
    item({ id: 'board', kind: 'pcb' }),
    item({ id: 'plate', destinationId: 'builtin:oshpark' }),
  ]
  // LCSC gets six items of 5 pieces, hence 30. The board leads and "screw" comes last for its
  // kind, despite its reference A1. R2 precedes R10 because numbers count as numbers, and "loose",
  // without a reference, precedes c1.
  const groups = groupByDestination(items, [shop])
  expect(
    groups.map(({ name, items, totalQuantity }) => [name, totalQuantity, items.map(({ id }) => id).join()]),
  ).toEqual([
    ['OSH Park', 5, 'plate'],
    ['LCSC', 30, 'board,loose,c1,r2,r10,screw'],
    ['Our DigiKey', 5, 'key'],
    ['gone', 5, 'own'],
  ])
  // A supplier that no list knows keeps its identifier as its name and goes last.
  expect(groups.at(-1)).toMatchObject({ kind: 'unknown', url: null })
})

test('an account without suppliers of its own chooses among the usual ones', () => {
  const names = (destinations: PurchaseDestination[]) => destinationOptions(destinations).map(({ name }) => name)
  expect(names([]).join(', ')).toBe(
    'JLCPCB, OSH Park, PCBWay, AliExpress, Amazon, Arrow, DigiKey, Farnell / element14, LCSC, Mouser, Manual purchase',
  )
  // One entry of the account's own is enough to replace the whole built-in choice.
  expect(names([shop])).toEqual(['Our DigiKey'])
})

// Each word has to match, in whatever field: "lcsc" finds the supplier's name and "R1" the
// reference. "r1" also finds R10. "builtin" finds nothing, as identifiers aren't searched.
test.each([
  ['r1', 'all', 'a,b'],
  ['lcsc  R1 ', 'all', 'a'],
  ['our', 'all', 'b'],
  ['builtin', 'all', ''],
  ['', 'ordered', 'b'],
] as const)('the search for %j among %s finds %j', (query, status, found) => {
  const items = [
    item({ id: 'a', refs: ['R1'] }),
    item({ id: 'b', refs: ['R10'], destinationId: shop.id, status: 'ordered' }),
  ]
  const ids = filterShoppingItems(items, query, status, [shop]).map(({ id }) => id)
  expect(ids.join()).toBe(found)
})
