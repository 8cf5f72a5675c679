/*
 * Connects HTTP requests to the shopping lists of projects and to the inventory. Shopping list
 * handlers first turn the id in the path into a project, while the inventory needs none. Bodies
 * are checked against the shared input schemas before they reach either store. Changes to existing
 * entries answer 204 without a body, so a caller that wants the new state has to read it again.
 */
import type { CloudDestinations } from '@orvenix/model/core-answers'
import {
  BomSyncInput,
  CartItemChange,
  CartItemInput,
  InventoryAdjust,
  InventoryItemInput,
} from '@orvenix/model/shopping'
import { type Context, Hono } from 'hono'
import * as z from 'zod'
import type { Core } from '../core.ts'
import { reviewedBillOfMaterials } from '../design/bill-of-materials.ts'
import { type Env, formParts, jsonBody, jsonText, PICTURE_LIMIT } from '../base/request.ts'

/**
 * An empty list is refused, and so is one with more than 500 items; the whole request then fails
 * and nothing is added.
 */
const NewItems = z.object({ items: z.array(CartItemInput).min(1).max(500) })

/** What the signed-in account's organisation buys, and what it has. */
export const shoppingRoutes = ({
  projects,
  shoppingLists,
  inventory,
}: Pick<Core, 'projects' | 'shoppingLists' | 'inventory'>) => {
  // A plain `Context` doesn't know the path's parameters, so the type of `id` includes
  // `undefined`; the fallback satisfies it.
  const projectOf = (c: Context<Env>) => projects.get(c.req.param('id') ?? '')
  return new Hono<Env>()
    .get('/projects/:id/shopping-list', async (c) => c.json(await shoppingLists.read(projectOf(c))))
    .post('/projects/:id/shopping-list', async (c) => {
      await shoppingLists.begin(projectOf(c))
      return c.body(null, 204)
    })
    .post('/projects/:id/shopping-list/sync-bom', async (c) => {
      const project = projectOf(c)
      // The bill of materials is worked out from the project and the checked body first, and only
      // its result is synced into the list. If that step throws, the list hasn't been touched.
      const bom = await reviewedBillOfMaterials(project, await jsonBody(c, BomSyncInput), c.req.raw.signal)
      return c.json({ summary: await shoppingLists.sync(project, bom) })
    })
    .post('/projects/:id/shopping-list/items', async (c) => {
      await shoppingLists.add(projectOf(c), (await jsonBody(c, NewItems)).items)
      return c.body(null, 204)
    })
    .patch('/projects/:id/shopping-list/items/:item', async (c) => {
      // `update` takes a list of changes, so the single one is wrapped, with the item's id coming
      // from the path and not from the body.
      await shoppingLists.update(projectOf(c), [{ id: c.req.param('item'), change: await jsonBody(c, CartItemChange) }])
      return c.body(null, 204)
    })
    .delete('/projects/:id/shopping-list/items/:item', async (c) => {
      await shoppingLists.remove(projectOf(c), c.req.param('item'))
      return c.body(null, 204)
    })
    .get('/cloud/destinations', async (c) =>
      c.json({ destinations: await shoppingLists.destinations() } satisfies CloudDestinations),
    )
    .get('/cloud/inventory', async (c) => c.json({ items: await inventory.search(c.req.query('q')) }))
    .post('/cloud/inventory', async (c) => {
      // There are two ways to add an item: a multipart form, which can bring a photo, or plain
      // JSON without one.
      if (c.req.header('content-type')?.startsWith('multipart/')) {
        const { item, image } = await formParts(c, PICTURE_LIMIT)
        // An `image` field that holds text instead of a file is ignored, and the item is added
        // without a photo.
        const photo = image instanceof File ? new Uint8Array(await image.arrayBuffer()) : undefined
        // Within the form, the item is a text field holding JSON. It goes through the same schema
        // as a plain JSON body, so both ways accept the same items.
        return c.json({
          id: await inventory.add(jsonText(typeof item === 'string' ? item : '', InventoryItemInput), photo),
        })
      }
      return c.json({ id: await inventory.add(await jsonBody(c, InventoryItemInput)) })
    })
    .post('/cloud/inventory/:item/adjust', async (c) => {
      await inventory.adjust(c.req.param('item'), await jsonBody(c, InventoryAdjust))
      return c.body(null, 204)
    })
}
