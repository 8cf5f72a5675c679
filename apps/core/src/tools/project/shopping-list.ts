import {
  Cart,
  type CartItem,
  CartItemInput,
  CartItemPatch,
  BomSyncSummary,
  DestinationInput,
} from '@orvenix/model/shopping'
import type { PurchaseDestination } from '@orvenix/model/shopping'
import * as z from 'zod'
import { missingParts, reviewedBillOfMaterials } from '../../design/bill-of-materials.ts'
import { defineTool, type ToolContext } from '../tool.ts'
import { reviewed } from './bill-of-materials.ts'

const toolset = 'shopping'

/** The list as agents work on it. */
const ShownList = z.object({ cart: Cart.nullable(), dashboard: z.string().optional() })
type ShownList = z.infer<typeof ShownList>

/** What the tools that show the list have in common. */
const showsList = { toolset, answer: ShownList, forAgents: listInWords } as const

const itemId = z.string().describe('As shopping_list_get gives it.')

export const shoppingListGet = defineTool({
  ...showsList,
  name: 'shopping_list_get',
  title: 'Look at the shopping list',
  description: 'Shows what the team buys for this project, by the places where it does.',
  args: z.object({}),
  readOnly: true,
  run: async (_args, at) => shownList(at),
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
      ...(pcbAdded ? ['The board itself is on the list, too.'] : []),
      ...warnings,
    ].join('\n'),
  async run(asked, { project, signal, shoppingLists }) {
    const bom = await reviewedBillOfMaterials(project, asked, signal)
    return { ...(await shoppingLists.sync(project, bom)), warnings: missingParts(bom) }
  },
})

export const shoppingListAdd = defineTool({
  ...showsList,
  name: 'shopping_list_add',
  title: 'Add to the shopping list',
  description: 'Adds items to the shopping list.',
  args: z.object({ items: z.array(CartItemInput).min(1).max(500) }),
  summary: ({ items }) => `Add ${items.length} to the shopping list`,
  async run({ items }, at) {
    await at.shoppingLists.add(at.project, items)
    return shownList(at)
  },
})

export const shoppingListUpdate = defineTool({
  ...showsList,
  name: 'shopping_list_update',
  title: 'Change an item of the shopping list',
  description: 'Changes what is named of an item, such as its quantity, destination, status or notes.',
  args: CartItemPatch.extend({ itemId }),
  async run({ itemId: id, ...patch }, at) {
    await at.shoppingLists.update(at.project, id, patch)
    return shownList(at)
  },
})

export const shoppingListRemove = defineTool({
  ...showsList,
  name: 'shopping_list_remove',
  title: 'Remove an item of the shopping list',
  description: 'Takes an item off the shopping list.',
  args: z.object({ itemId }),
  async run({ itemId: id }, at) {
    await at.shoppingLists.remove(at.project, id)
    return shownList(at)
  },
})

export const shoppingListDestinations = defineTool({
  name: 'shopping_list_destinations',
  toolset,
  title: 'List where the team buys',
  description: 'Lists the places to buy from, with the ids that items name. "add" adds one of the team’s own.',
  args: z.object({ add: DestinationInput.optional() }),
  answer: z.object({ destinations: z.array(z.custom<PurchaseDestination>()) }),
  forAgents: ({ destinations }) =>
    destinations.map(({ id, name, kind, url }) => [id, name, kind, url].filter(Boolean).join(' | ')).join('\n'),
  async run({ add }, { shoppingLists }) {
    if (add) await shoppingLists.addDestination(add)
    return { destinations: await shoppingLists.destinations() }
  },
})

async function shownList({ project, shoppingLists }: ToolContext): Promise<ShownList> {
  const { cart } = await shoppingLists.read(project)
  return { cart, dashboard: shoppingLists.dashboard }
}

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

const itemInWords = (item: CartItem) => {
  const { id, quantity, status, kind, mpn, value, description, footprint, sku, refs = [], notes } = item
  const names = [mpn, value, description].filter(Boolean).join(', ') || kind
  return [`${quantity} × ${names}`, status, footprint, sku, refs.join(' '), notes, `itemId ${id}`]
    .filter(Boolean)
    .join(' | ')
}
