import { compareReferences, compareTexts } from '@orvenix/common/collate'
import type { CartItem } from '@orvenix/model/core-answers'
import { BUILTIN_DESTINATIONS, type PurchaseDestination } from '@orvenix/model/shopping'
import { itemLabel } from './cart-items.ts'

const KIND_ORDER = { fab: 0, distributor: 1, manual: 2, unknown: 3 }
const ITEM_ORDER = { pcb: 0, part: 1, other: 2 }

/** The items that are bought from one supplier, as the list shows them. */
export interface DestinationGroup {
  destinationId: string
  /** The identifier itself where no list knows the supplier. */
  name: string
  kind: keyof typeof KIND_ORDER
  url: string | null
  items: CartItem[]
  totalQuantity: number
}

/** An account's own entry takes the place of the built-in one with the same identifier. */
export function groupByDestination(
  items: readonly CartItem[],
  destinations: readonly PurchaseDestination[] = [],
): DestinationGroup[] {
  const known = [...destinations, ...BUILTIN_DESTINATIONS]
  const groups = new Map<string, DestinationGroup>()
  for (const item of items) {
    const { destinationId } = item
    let group = groups.get(destinationId)
    if (!group) {
      const supplier = known.find(({ id }) => id === destinationId)
      const { name = destinationId, kind = 'unknown', url = null } = supplier ?? {}
      group = { destinationId, name, kind, url, items: [], totalQuantity: 0 }
      groups.set(destinationId, group)
    }
    group.items.push(item)
    group.totalQuantity += item.quantity
  }
  for (const group of groups.values()) group.items.sort(compareItems)
  return [...groups.values()].toSorted(compareSuppliers)
}

const compareItems = (a: CartItem, b: CartItem): number =>
  ITEM_ORDER[a.kind ?? 'other'] - ITEM_ORDER[b.kind ?? 'other'] ||
  compareReferences(a.refs?.[0] ?? '~', b.refs?.[0] ?? '~') ||
  compareReferences(itemLabel(a), itemLabel(b))

interface Supplier {
  kind: keyof typeof KIND_ORDER
  name: string
}

const compareSuppliers = (a: Supplier, b: Supplier): number =>
  KIND_ORDER[a.kind] - KIND_ORDER[b.kind] || compareTexts(a.name, b.name)

/** What can be chosen for an item, the built-in suppliers first. */
export function destinationOptions(destinations: readonly PurchaseDestination[]): PurchaseDestination[] {
  const offered = destinations.length > 0 ? destinations : BUILTIN_DESTINATIONS
  return offered.toSorted((a, b) => Number(b.builtin) - Number(a.builtin) || compareSuppliers(a, b))
}
