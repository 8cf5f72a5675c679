import { InventoryItem, InventoryItemInput } from '@orvenix/model/shopping'
import * as z from 'zod'
import { defineTool } from '../tool.ts'

const toolset = 'shopping'
const answer = z.object({ items: z.array(InventoryItem.omit({ images: true })) })

const itemsInWords = ({ items }: z.infer<typeof answer>) =>
  items
    .map(({ name, mpn, quantity, unit, location, tags }) =>
      [`${quantity}${unit ? ` ${unit}` : ''} × ${name}`, mpn, location, tags.join(', ')].filter(Boolean).join(' | '),
    )
    .join('\n')

export const inventorySearch = defineTool({
  name: 'inventory_search',
  toolset,
  title: 'Search the stock',
  description: 'Finds parts that the team already has, by words of their names, part numbers, places or tags.',
  args: z.object({ query: z.string().default('') }),
  answer: answer.extend({ owner: z.string() }),
  forAgents: (found, { args: { query } }) =>
    itemsInWords(found) ||
    (query.trim() ? `Nothing in the stock of ${found.owner} has all these words.` : `${found.owner} has no stock yet.`),
  readOnly: true,
  run: async ({ query }, { inventory }) => ({
    items: withoutPhotos(await inventory.search(query)),
    owner: inventory.owner,
  }),
})

export const inventoryAdd = defineTool({
  name: 'inventory_add',
  toolset,
  title: 'Add to the stock',
  description:
    'Writes down parts that the team has, as a new item. Search first: it would stand beside one that is there already.',
  args: InventoryItemInput.omit({ serverAiProcessing: true }).required({ quantity: true }),
  answer,
  forAgents: itemsInWords,
  summary: ({ name }) => `Add ${name} to the stock`,
  async run(item, { inventory }) {
    const id = await inventory.add(item)
    return { items: withoutPhotos(await inventory.search()).filter((one) => one.id === id) }
  },
})

const withoutPhotos = (items: InventoryItem[]) =>
  items.map((item) => {
    const { images: _, ...rest } = item
    return rest
  })
