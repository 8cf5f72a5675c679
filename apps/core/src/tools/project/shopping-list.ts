import { isDeepStrictEqual } from 'node:util'
import {
  Cart,
  CartItem,
  CartItemInput,
  CartItemPatch,
  BomSyncSummary,
  DestinationInput,
  type PurchaseDestination,
} from '@orvenix/model/shopping'
import * as z from 'zod'
import { BOARDS } from '../../cloud/bom-sync.ts'
import { missingParts, reviewedBillOfMaterials } from '../../design/bill-of-materials.ts'
import { defineTool } from '../tool.ts'
import { reviewed } from './bill-of-materials.ts'

const toolset = 'shopping'

/** The list as agents work on it. */
const ShownList = z.object({ cart: Cart.nullable(), dashboard: z.string().optional() })
type ShownList = z.infer<typeof ShownList>

/** What the tools have in common that change some items and answer these. */
const changesItems = {
  toolset,
  answer: z.object({ items: z.array(CartItem) }),
  forAgents: ({ items }: { items: CartItem[] }) => items.map(itemInWords).join('\n') || 'Done.',
} as const

const itemId = z.string().describe('As shopping_list_get gives it.')

export const shoppingListGet = defineTool({
  name: 'shopping_list_get',
  toolset,
  title: 'Look at the shopping list',
  description:
    'Shows what the team buys for this project, by the places where it does. Lists belong to an account: without one, parts_list tells what one build takes.',
  args: z.object({}),
  answer: ShownList,
  forAgents: listInWords,
  readOnly: true,
  async run(_args, { project, shoppingLists }) {
    const { cart } = await shoppingLists.read(project)
    return { cart, dashboard: shoppingLists.dashboard }
  },
})

export const shoppingListSyncBom = defineTool({
  name: 'shopping_list_sync_bom',
  toolset,
  title: 'Take the parts list into the shopping list',
  description:
    'Brings the shopping list up to date with the parts of the design. Suppliers, states, notes and items of others stay.',
  args: reviewed,
  answer: BomSyncSummary.extend({ warnings: z.array(z.string()) }),
  forAgents: ({ parts, added, removed, matched, pcbAdded, warnings }) =>
    [
      `${parts} part lines: ${added} added, ${matched} there already, ${removed} removed.`,
      ...(added > 0 ? ['New lines have the quantities of one build: for more, change them.'] : []),
      ...(pcbAdded ? [`The board itself is on the list, too: ${BOARDS} of it.`] : []),
      ...warnings,
    ].join('\n'),
  summary: () => 'Take the parts list into the shopping list. Lines go that the design no longer has.',
  async run(asked, { project, signal, shoppingLists }) {
    const bom = await reviewedBillOfMaterials(project, asked, signal)
    return { ...(await shoppingLists.sync(project, bom)), warnings: missingParts(bom) }
  },
})

export const shoppingListAdd = defineTool({
  ...changesItems,
  name: 'shopping_list_add',
  title: 'Add to the shopping list',
  description: 'Adds items to the shopping list.',
  args: z.object({ items: z.array(CartItemInput).min(1).max(500) }),
  summary: ({ items }) =>
    `Add to the shopping list: ${items.map((item) => `${item.quantity} × ${nameInWords(item)}`).join(', ')}`,
  run: async ({ items }, { project, shoppingLists }) => ({ items: await shoppingLists.add(project, items) }),
})

export const shoppingListUpdate = defineTool({
  ...changesItems,
  answer: z.object({ items: z.array(CartItem.extend({ replaced: CartItemPatch })) }),
  forAgents: ({ items }) =>
    items
      .map(({ replaced, ...item }) => {
        const before = Object.entries(replaced).map(([field, value]) => `${field} ${String(value)}`)
        return [itemInWords(item), ...(before.length > 0 ? [`before: ${before.join(', ')}`] : [])].join(' | ')
      })
      .join('\n'),
  name: 'shopping_list_update',
  title: 'Change items of the shopping list',
  description:
    'Changes what is named of items, such as their quantity, destination, status or notes: all that belongs together in one call.',
  args: z.object({ items: z.array(CartItemPatch.extend({ itemId })).min(1).max(500) }),
  summary: ({ items }) =>
    items
      .map(({ itemId: id, ...patch }) => {
        const changes = Object.entries(patch).map(([field, value]) => `${field} ${String(value)}`)
        return `Change ${id} on the shopping list: ${changes.join(', ')}`
      })
      .join('\n'),
  async run({ items }, { project, shoppingLists }) {
    const changes = items.map(({ itemId: id, ...change }) => ({ id, change }))
    const changed = await shoppingLists.update(project, changes)
    // Colleagues may have written there since the agent has read the list: nothing of theirs goes unseen.
    return { items: changed.map(({ item, before }) => ({ ...item, replaced: replacedIn(before, item) })) }
  },
})

export const shoppingListRemove = defineTool({
  ...changesItems,
  name: 'shopping_list_remove',
  title: 'Remove an item of the shopping list',
  description: 'Takes an item off the shopping list.',
  args: z.object({ itemId }),
  summary: ({ itemId: id }) => `Take ${id} off the shopping list`,
  async run({ itemId: id }, { project, shoppingLists }) {
    await shoppingLists.remove(project, id)
    return { items: [] }
  },
})

/** What the tools have in common that show where the team buys. */
const showsDestinations = {
  toolset,
  answer: z.object({ destinations: z.array(z.custom<PurchaseDestination>()) }),
  forAgents: ({ destinations }: { destinations: PurchaseDestination[] }) =>
    destinations.map(({ id, name, kind, url }) => [id, name, kind, url].filter(Boolean).join(' | ')).join('\n'),
} as const

export const shoppingListDestinations = defineTool({
  ...showsDestinations,
  name: 'shopping_list_destinations',
  title: 'List where the team buys',
  description: 'Lists the places to buy from, with the ids that items name.',
  args: z.object({}),
  readOnly: true,
  run: async (_args, { shoppingLists }) => ({ destinations: await shoppingLists.destinations() }),
})

export const shoppingListAddDestination = defineTool({
  ...showsDestinations,
  name: 'shopping_list_add_destination',
  title: 'Add a place to buy from',
  description: 'Adds a place to buy from that the list of all doesn’t have.',
  // Nothing else would be opened.
  args: DestinationInput.extend({ url: z.url({ protocol: /^https?$/, error: 'This is no address of a web page.' }) }),
  summary: ({ name }) => `Add ${name} to the places to buy from`,
  async run(destination, { shoppingLists }) {
    await shoppingLists.addDestination(destination)
    return { destinations: await shoppingLists.destinations() }
  },
})

/** By destination, as it is bought. */
function listInWords({ cart, dashboard }: ShownList): string {
  const places = new Map<string, CartItem[]>()
  for (const item of cart?.items ?? []) {
    places.set(item.destinationId, [...(places.get(item.destinationId) ?? []), item])
  }
  return [
    cart ? `${cart.name}: ${cart.items.length} items.` : 'There is no shopping list yet. Add items, or sync the parts.',
    ...[...places].flatMap(([place, items]) => [`${place}:`, ...items.map(itemInWords)]),
    ...(dashboard ? [`Dashboard: ${dashboard}`] : []),
  ].join('\n')
}

const replacedIn = (before: CartItem, item: CartItem): CartItemPatch =>
  Object.fromEntries(
    Object.entries(before).filter(
      ([field, value]) => value && !isDeepStrictEqual(value, item[field as keyof CartItem]),
    ),
  )

const nameInWords = ({ kind, mpn, value, description }: Omit<CartItemPatch, 'notes'>) =>
  [mpn, value, description].filter(Boolean).join(', ') || kind

function itemInWords(item: CartItem): string {
  const { id, quantity, status, footprint, sku, refs = [], notes } = item
  return [`${quantity} × ${nameInWords(item)}`, status, footprint, sku, refs.join(' '), notes, `itemId ${id}`]
    .filter(Boolean)
    .join(' | ')
}
