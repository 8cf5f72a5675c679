/*
 * Narrows a list of items to one status and a typed query. For each item that passes the status,
 * its fields and its supplier's name become one lower-case text, kept per item object.
 */
import type { CartItem } from '@orvenix/model/core-answers'
import { BUILTIN_DESTINATIONS, type PurchaseDestination } from '@orvenix/model/shopping'
import { itemLabel } from './cart-items.ts'

export type StatusFilter = CartItem['status'] | 'all'

/** The items with this status in which every word of the query occurs. */
export function filterShoppingItems(
  items: readonly CartItem[],
  query: string,
  status: StatusFilter,
  destinations: readonly PurchaseDestination[] = [],
): CartItem[] {
  // Parts are compared as substrings in any order; a blank query leaves no words, and the status
  // alone decides.
  const words = query.toLocaleLowerCase().split(/\s+/).filter(Boolean)
  // Of two entries with one id the later wins, so `destinations` can rename a builtin one.
  const names = new Map([...BUILTIN_DESTINATIONS, ...destinations].map(({ id, name }) => [id, name]))
  return items.filter((item) => {
    if (status !== 'all' && item.status !== status) return false
    if (words.length === 0) return true
    const text = searchText(item, names.get(item.destinationId))
    return words.every((word) => text.includes(word))
  })
}

/** An item that stays the same is asked about again with every letter typed. */
const searchTexts = new WeakMap<CartItem, { supplier: string | undefined; text: string }>()

function searchText(item: CartItem, supplier: string | undefined): string {
  const known = searchTexts.get(item)
  // A renamed supplier makes the text stale. With nothing kept and no supplier name, undefined
  // equals undefined, hence `&& known`.
  if (known?.supplier === supplier && known) return known.text
  const { value, description, mpn, manufacturer, footprint, sku, notes, refs = [] } = item
  const parts = [itemLabel(item), value, description, mpn, manufacturer, footprint, sku, notes, ...refs, supplier]
  const text = parts.filter(Boolean).join(' ').toLocaleLowerCase()
  searchTexts.set(item, { supplier, text })
  return text
}
