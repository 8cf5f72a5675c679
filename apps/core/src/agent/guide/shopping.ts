import { BomSyncSummary, Cart, type CartItem, InventoryItem } from '@orvenix/model/shopping'
import * as z from 'zod'
import { type BoardWork, Declined } from './board-work.ts'
import { bulleted } from './wording.ts'

const List = z.object({ cart: Cart.nullable(), dashboard: z.string().optional() })
const Destinations = z.object({ destinations: z.array(z.object({ id: z.string(), name: z.string() })) })
const Stock = z.object({ items: z.array(InventoryItem.omit({ images: true })) })
type Stock = z.infer<typeof Stock>

/** What the user writes when he names nothing: the words of the slash command, or a wish for all of it. */
const WHOLE_LIST = /^(?:show|sync|update|refresh|list)\b/i

/** Changes the shopping list as the request says, and ends with what is to buy where. */
export async function changeShoppingList({ turn, call }: BoardWork, request: string): Promise<void> {
  const [, count = '1', wanted] = /^add (?:an? |(\d+) (?:x )?)?(.+)$/i.exec(request) ?? []
  const removed = /^remove (.+)$/i.exec(request)?.[1]
  const [, named, status] = /^(?:mark )?(.+?) (?:is |are |as )?(needed|ordered|received)$/i.exec(request) ?? []
  const itemCalled = async (name: string) => {
    const { cart } = List.parse(await call('shopping_list_get'))
    const item = cart?.items.find((one) => nameOf(one).toLowerCase() === name.toLowerCase())
    if (item) return { itemId: item.id }
    throw new Declined(`The shopping list has no ${name}.`)
  }
  if (wanted) {
    const isPartNumber = /^\S*\d\S*$/.test(wanted)
    const item = { quantity: Number(count), [isPartNumber ? 'mpn' : 'description']: wanted }
    await call('shopping_list_add', { items: [item] })
  } else if (removed) await call('shopping_list_remove', await itemCalled(removed))
  else if (named && status) {
    await call('shopping_list_update', { items: [{ ...(await itemCalled(named)), status: status.toLowerCase() }] })
  } else if (WHOLE_LIST.test(request)) {
    const answer = await call('shopping_list_sync_bom', { allowPartial: true })
    const { added, removed: gone } = BomSyncSummary.parse(answer)
    const { warnings } = z.object({ warnings: z.array(z.string()) }).parse(answer)
    turn.say([`From the design: ${added} added, ${gone} removed.`, ...warnings, ''].join('\n\n'))
  } else {
    turn.say('I can take in the design’s parts, and change single ones: "sync", "add 10 LM358", "LM358 ordered".\n\n')
  }

  const { cart, dashboard } = List.parse(await call('shopping_list_get'))
  const { destinations } = Destinations.parse(await call('shopping_list_destinations'))
  const { items: stock } = Stock.parse(await call('inventory_search'))
  const items = cart?.items ?? []
  const places = [...new Set(items.map(({ destinationId }) => destinationId))].map((id) => {
    const own = items.filter(({ destinationId }) => destinationId === id).map((item) => lineOf(item, stock))
    return `**${destinations.find((place) => place.id === id)?.name ?? id}**\n\n${bulleted(own, MOST_LINES)}`
  })
  const link = dashboard ? [`[Dashboard](${dashboard})`] : []
  turn.say([...(places.length > 0 ? places : ['The shopping list is empty.']), ...link].join('\n\n'))
}

const MOST_LINES = 30

/** An item, and how many of it the team has already. */
function lineOf(item: CartItem, stock: Stock['items']): string {
  const found = stock.find(({ mpn }) => mpn && mpn === item.mpn)
  const has = found && found.quantity > 0 ? `, ${found.quantity} in stock` : ''
  return `${item.quantity} × ${nameOf(item)}: ${item.status}${has}`
}

const nameOf = ({ mpn, value, description }: CartItem) => mpn || value || description || 'item'
