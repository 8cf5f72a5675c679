/*
 * Checks how a parts list is merged into a shopping list, by feeding each result back in as the
 * next cart. `part` and `screws` build the lines, `sync` runs the merge with predictable ids, and
 * `inShort` turns items into short strings, so that quantity, supplier and status are compared
 * together. The tests depend on the order of their calls, since each builds on the items and
 * `known` ids left by earlier ones.
 */
import type { BomLine } from '@orvenix/model/bill-of-materials'
import { expect, test } from 'vitest'
import { type SavedCart, withPartsList } from './bom-sync.ts'

const part = (name: string, refs: string, more: Partial<BomLine> = {}): BomLine => {
  const all = refs.split(' ')
  return { source: 'board', kind: 'pcb', refs: all, name, footprint: 'R_0603', qty: all.length, ...more }
}
const screws: BomLine = { lineId: 'screws', source: 'offboard', kind: 'fastener', refs: ['H1'], name: 'M3', qty: 4 }

const empty: SavedCart = { name: 'Lamp', items: [], repos: [], fabDestinationId: 'builtin:jlcpcb' }
const board = { sourceId: null, name: 'Lamp', status: 'native-schematic', multiplier: 1, componentCount: 1 }

/**
 * Unless told otherwise, this copy knows all items of the cart, so whatever is no longer needed
 * may go.
 */
function sync(cart: SavedCart, lines: BomLine[], isPartial = false, known = new Set(cart.items.map(({ id }) => id))) {
  let next = cart.items.length
  // Without a manifest hash, a board is added only when the cart has no item of kind `pcb`.
  const bom = { lines, manifestSha256: null, coverage: [board] }
  return withPartsList(cart, bom, { isPartial, known, board: 'Lamp PCB', newId: () => `item ${next++}` })
}

const inShort = ({ items }: SavedCart) =>
  items.map(({ quantity, value, description, destinationId, status }) =>
    [quantity, value ?? description, destinationId.slice('builtin:'.length), status].join(' '),
  )

test('a parts list comes in once, and keeps what people have decided since', () => {
  const first = sync(empty, [part('10k', 'R1 R2', { sku: 'C25804', supplier: 'lcsc' }), part('1k', 'R3'), screws])
  expect(first.summary).toEqual({ parts: 3, added: 3, removed: 0, matched: 0, pcbAdded: true })
  expect(inShort(first.cart)).toEqual([
    '5 Lamp PCB jlcpcb needed',
    '2 10k lcsc needed',
    '1 1k jlcpcb needed',
    '4 M3 manual needed',
  ])

  // Ten spare resistors are ordered elsewhere, and somebody has added a tool by hand.
  const [pcb, resistors, ...rest] = first.cart.items
  // The design still needs 2 here, so 10 of the 12 are spare. They cover the third resistor below,
  // and no further item appears.
  const ordered = { ...resistors!, quantity: 12, destinationId: 'builtin:mouser', status: 'ordered' as const }
  const tool = {
    id: 'tool',
    description: 'Tweezers',
    quantity: 1,
    destinationId: 'builtin:manual',
    status: 'needed' as const,
  }
  const edited = { ...first.cart, items: [pcb!, ordered, ...rest, tool] }

  // The new `mpn` changes the exact key, so the resistors match by value, footprint and a shared
  // ref instead. The screws match by `lineId` despite their new name.
  const grown = [part('10k', 'R1 R2 R4', { mpn: 'RC0603', sku: 'C25804' }), { ...screws, name: 'M3 long' }]
  const second = sync(edited, grown)
  expect(second.summary).toEqual({ parts: 2, added: 0, removed: 1, matched: 2, pcbAdded: false })
  expect(inShort(second.cart)).toEqual([
    '5 Lamp PCB jlcpcb needed',
    '12 10k mouser ordered',
    '4 M3 long manual needed',
    '1 Tweezers manual needed',
  ])
  expect(sync(second.cart, grown).cart).toEqual(second.cart)
  // The design names another article now, which is what has to be bought.
  const skus = ({ items }: SavedCart) => items.flatMap(({ sku }) => sku ?? [])
  // The item's `sku` equals the one last read from the design, so it counts as not chosen by hand
  // and follows the design.
  expect(skus(sync(second.cart, [part('10k', 'R1 R2 R4', { mpn: 'RC0603', sku: 'C98220' })]).cart)).toEqual(['C98220'])

  expect(sync(edited, [], true).summary.removed).toBe(0)
  // What is on its way stays on the list, though nobody needs it any more.
  expect(inShort(sync(edited, []).cart)).toEqual([
    '5 Lamp PCB jlcpcb needed',
    '12 10k mouser ordered',
    '1 Tweezers manual needed',
  ])
})

test('what is ordered stays as it was ordered, and what is needed besides is still to order', () => {
  const resistors = (count: number) => [
    part('10k', Array.from({ length: count }, (_, index) => `R${index + 1}`).join(' ')),
  ]
  const first = sync(empty, resistors(10)).cart
  let cart: SavedCart = { ...first, items: first.items.map((item) => ({ ...item, status: 'ordered' })) }
  const after = (count: number) => {
    ;({ cart } = sync(cart, resistors(count)))
    // Leaves out the board, which comes first.
    return inShort(cart).slice(1)
  }
  const ORDERED = '10 10k jlcpcb ordered'
  expect(after(15)).toEqual([ORDERED, '5 10k jlcpcb needed'])
  expect(after(15)).toEqual([ORDERED, '5 10k jlcpcb needed'])
  expect(after(17)).toEqual([ORDERED, '7 10k jlcpcb needed'])
  // The 10 ordered cover all 8, so the share of the second item falls to 0 and it goes.
  expect(after(8)).toEqual([ORDERED])
})

test('what a colleague’s newer design needs stays, until his own no longer does', () => {
  const [old, later] = [part('10k', 'R1'), part('1k', 'R2')]
  const before = sync(empty, [old])
  const newer = sync(before.cart, [old, later], false, new Set(before.known))
  const fromOldCopy = sync(newer.cart, [old], false, new Set(before.known))
  expect(fromOldCopy.cart).toEqual(newer.cart)
  // The old copy's `known` still lacks the 1k item, so syncing again doesn't remove it either.
  expect(sync(fromOldCopy.cart, [old], false, new Set(fromOldCopy.known)).summary.removed).toBe(0)
  expect(sync(fromOldCopy.cart, [old], false, new Set(newer.known)).summary.removed).toBe(1)
})
