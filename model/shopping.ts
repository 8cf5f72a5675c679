import * as z from 'zod'
import { count, Hash, text, url } from './fields.ts'

/** The options of taking a project's bill of materials into its shopping list. */
export const BomSyncInput = z.strictObject({
  /** The bill of materials that the user has reviewed. */
  expectedRevision: Hash.optional(),
  allowPartial: z.boolean().default(false),
})
export type BomSyncInput = z.infer<typeof BomSyncInput>

export const CART_ITEM_STATUSES = ['needed', 'ordered', 'received'] as const

/** A new item of the shopping list. */
export const CartItemInput = z.object({
  kind: z.enum(['pcb', 'part', 'other']).optional(),
  mpn: text(0, 200).optional(),
  manufacturer: text(0, 200).optional(),
  description: text(0, 2000).optional(),
  value: text(0, 200).optional(),
  footprint: text(0, 300).optional(),
  /** The parts of the boards that the item covers. */
  refs: z.array(z.string()).max(500).optional(),
  quantity: count,
  destinationId: z.string().optional(),
  /** The article number at the destination. */
  sku: text(0, 200).optional(),
  url: text(0, 2000).optional(),
  unitPrice: z.number().min(0).optional(),
  currency: text(3, 3).optional(),
  status: z.enum(CART_ITEM_STATUSES).optional(),
  notes: text(0, 4000).optional(),
  inventoryItemId: z.string().nullable().optional().meta({ forScreens: true }),
})
export type CartItemInput = z.infer<typeof CartItemInput>

export const CartItemPatch = CartItemInput.partial()
export type CartItemPatch = z.infer<typeof CartItemPatch>

/** What is sent to change an item. Whatever somebody else has changed since it was seen stays: the change is refused. */
export const CartItemChange = CartItemPatch.extend({
  /** What the changed fields held when the user last saw them; an empty text stands for none. */
  seen: CartItemPatch.optional(),
})
export type CartItemChange = z.infer<typeof CartItemChange>

/** An item of a shopping list. */
export const CartItem = CartItemInput.extend({
  id: z.string(),
  destinationId: z.string(),
  status: z.enum(CART_ITEM_STATUSES),
  notes: z.string().nullable().optional(),
})
export type CartItem = z.infer<typeof CartItem>

/** The shopping list of a project. */
export const Cart = z.object({
  name: z.string(),
  items: z.array(CartItem),
  /** The repositories from which the list was built. */
  repos: z.array(z.string()),
  /** Where new items are bought. */
  fabDestinationId: z.string(),
})
export type Cart = z.infer<typeof Cart>

/** What taking the bill of materials into the shopping list did. */
export const BomSyncSummary = z.object({
  parts: count,
  added: count,
  removed: count,
  /** Items that kept what the user had changed. */
  matched: count,
  pcbAdded: z.boolean(),
})
export type BomSyncSummary = z.infer<typeof BomSyncSummary>

const DestinationKind = z.enum(['fab', 'distributor', 'manual'])

/** A place to buy from that a user adds. */
export const DestinationInput = z.object({
  name: text(1, 80),
  url,
  kind: DestinationKind.optional(),
  /** The built-in destination that this one refines. */
  baseId: z.string().startsWith('builtin:').optional(),
})
export type DestinationInput = z.infer<typeof DestinationInput>

/** A place to buy from, as the shopping list shows it. */
export interface PurchaseDestination {
  id: string
  name: string
  kind: z.infer<typeof DestinationKind>
  url: string | null
  builtin: boolean
  baseId: string | null
}

/** What can be chosen without any account. */
export const BUILTIN_DESTINATIONS: readonly PurchaseDestination[] = [
  builtin('jlcpcb', 'JLCPCB', 'fab', 'https://jlcpcb.com/'),
  builtin('pcbway', 'PCBWay', 'fab', 'https://www.pcbway.com/'),
  builtin('oshpark', 'OSH Park', 'fab', 'https://oshpark.com/'),
  builtin('digikey', 'DigiKey', 'distributor', 'https://www.digikey.com/'),
  builtin('mouser', 'Mouser', 'distributor', 'https://www.mouser.com/'),
  builtin('lcsc', 'LCSC', 'distributor', 'https://www.lcsc.com/'),
  builtin('arrow', 'Arrow', 'distributor', 'https://www.arrow.com/'),
  builtin('farnell', 'Farnell / element14', 'distributor', 'https://www.farnell.com/'),
  builtin('aliexpress', 'AliExpress', 'distributor', 'https://www.aliexpress.com/'),
  builtin('amazon', 'Amazon', 'distributor', 'https://www.amazon.com/'),
  builtin('manual', 'Manual purchase', 'manual', null),
]

function builtin(key: string, name: string, kind: PurchaseDestination['kind'], address: string | null) {
  return { id: `builtin:${key}`, name, kind, url: address, builtin: true, baseId: null }
}

export const InventoryAttributeValue = z.union([z.string(), z.number(), z.boolean(), z.null()])
export type InventoryAttributeValue = z.infer<typeof InventoryAttributeValue>

/** A new item of the organisation's stock. */
export const InventoryItemInput = z.object({
  name: text(1, 200),
  mpn: text(0, 200).optional(),
  manufacturer: text(0, 200).optional(),
  sku: text(0, 200).optional(),
  category: text(0, 200).optional(),
  description: text(0, 4000).optional(),
  quantity: count.optional(),
  unit: text(0, 40).optional(),
  /** Where the stock is kept. */
  location: text(0, 200).optional(),
  tags: z.array(text(0, 80)).max(50).optional(),
  attributes: z.record(z.string(), InventoryAttributeValue).optional(),
  /** Where the item came from, and its id there. */
  source: text(0, 80).optional(),
  externalId: text(0, 200).optional(),
  /** Left false: the cloud answers true with status 501, and the local agent fills in the fields instead. */
  serverAiProcessing: z.boolean().optional(),
})
export type InventoryItemInput = z.infer<typeof InventoryItemInput>

/** An item of the stock. */
export const InventoryItem = InventoryItemInput.omit({ serverAiProcessing: true }).extend({
  id: z.string(),
  quantity: count,
  location: z.string().nullable().optional(),
  tags: z.array(z.string()),
  images: z.array(z.object({ url: z.string() })),
})
export type InventoryItem = z.infer<typeof InventoryItem>

/** Takes from the stock or adds to it. */
export const InventoryAdjust = z.object({
  delta: z.int().refine((delta) => delta !== 0, { error: 'delta must not be 0' }),
  reason: text(0, 500).optional(),
})
export type InventoryAdjust = z.infer<typeof InventoryAdjust>
