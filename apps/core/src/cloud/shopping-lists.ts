import { randomUUID } from 'node:crypto'
import { sha256 } from '@orvenix/common/node/sha256'
import type { ProjectBomSnapshot } from '@orvenix/model/bill-of-materials'
import type { ShoppingList } from '@orvenix/model/core-answers'
import {
  BUILTIN_DESTINATIONS,
  type BomSyncSummary,
  type CartItemChange,
  type CartItemInput,
  type CartItemPatch,
  DestinationInput,
  type PurchaseDestination,
} from '@orvenix/model/shopping'
import * as z from 'zod'
import { logError } from '../base/log-error.ts'
import { Refusal } from '../base/refusal.ts'
import type { Project } from '../projects/project.ts'
import type { Projects } from '../projects/projects.ts'
import { acting, folderOf, type Session } from './acting.ts'
import { SavedCart, type SavedItem, withPartsList } from './bom-sync.ts'
import { type Cloud, type CloudDraft, cloudRecord } from './cloud.ts'
import { sourceRepositories } from './source-repositories.ts'

const CARTS = cloudRecord(SavedCart)
const OWN_DESTINATIONS = cloudRecord(z.array(DestinationInput.extend({ id: z.string() })))
/** Where a new list buys. */
const FIRST_DESTINATION = 'builtin:jlcpcb'

interface Given extends Session {
  cloud: Cloud
  projects: Projects
}

/** What the signed-in account's organisation buys for each of its projects. */
export class ShoppingLists {
  readonly #core: Given

  constructor(core: Given) {
    this.#core = core
  }

  /** The page of the cloud. */
  get dashboard(): string {
    return `${this.#core.signIn.sharingAddress()}/dashboard`
  }

  async read(project: Project): Promise<ShoppingList> {
    const path = this.#pathOf(project)
    const cart = await CARTS.read(await this.#core.cloud.files(), path)
    const { name } = await this.#core.projects.manifest(project) // it may have been renamed since the list was begun
    return { cart: cart ? { ...cart, name } : null }
  }

  /** Begins an empty list. One that is there already stays. */
  async begin(project: Project): Promise<void> {
    await this.#change(project, 'Begin a shopping list', (cart) => ({ cart }))
  }

  async add(project: Project, items: CartItemInput[]): Promise<SavedItem[]> {
    return this.#change(project, `Add ${items.map(nameOf).join(', ')}`, (cart) => {
      const added = items.map((item) => {
        const { destinationId = cart.fabDestinationId, status = 'needed' } = item
        return { ...item, id: newId(), destinationId, status }
      })
      return { cart: { ...cart, items: [...cart.items, ...added] }, result: added }
    })
  }

  /**
   * Changes the named fields of all these items, or of none: where somebody else has changed one of them since the caller has
   * `seen` it. Answers each with what it was before.
   */
  async update(
    project: Project,
    changes: { id: string; change: CartItemChange }[],
  ): Promise<{ item: SavedItem; before: SavedItem }[]> {
    return this.#change(project, changes.length > 1 ? `Change ${changes.length} items` : 'Change an item', (before) => {
      let cart = before
      const result = changes.map(({ id, change: { seen, ...patch } }) => {
        const item = itemOf(cart, id)
        if (seen) refuseUnseen(item, patch, seen)
        const { destinationId = item.destinationId, status = item.status } = patch
        const changed = { ...item, ...patch, destinationId, status }
        cart = { ...cart, items: cart.items.map((one) => (one === item ? changed : one)) }
        return { item: changed, before: item }
      })
      return { cart, result }
    })
  }

  async remove(project: Project, id: string): Promise<void> {
    await this.#change(project, 'Remove an item', (cart) => {
      const item = itemOf(cart, id)
      return { cart: { ...cart, items: cart.items.filter((one) => one !== item) } }
    })
  }

  /** Brings the list up to date with the parts of the project. */
  async sync(project: Project, bom: ProjectBomSnapshot): Promise<BomSyncSummary> {
    const { projects } = this.#core
    const { id: buyer } = acting(this.#core).organisation
    const { name, shoppingItems } = await projects.manifest(project)
    const before = shoppingItems?.[buyer] ?? []
    const repos = await sourceRepositories(project)
    const { known, summary } = await this.#change(project, 'Take in the parts list', (cart) => {
      const options = { isPartial: !bom.complete, known: new Set(before), board: `${name} PCB`, newId }
      const result = withPartsList({ ...cart, repos }, bom, options)
      return { cart: result.cart, result }
    })
    if (known.join() !== before.join()) {
      const noted = projects.update(project, (now) => ({ shoppingItems: { ...now.shoppingItems, [buyer]: known } }))
      await noted.catch(logError) // the list is up to date, and what isn't noted stays there
    }
    return summary
  }

  /** Where the organisation buys: the usual places, and its own. */
  async destinations(): Promise<PurchaseDestination[]> {
    const own = (await OWN_DESTINATIONS.read(await this.#core.cloud.files(), this.#destinationsPath())) ?? []
    return [
      ...BUILTIN_DESTINATIONS,
      ...own.map(({ kind = 'distributor', baseId = null, ...rest }) => ({ ...rest, kind, baseId, builtin: false })),
    ]
  }

  async addDestination(destination: DestinationInput): Promise<void> {
    await this.#save(`Buy from ${destination.name}`, async (draft) => {
      const path = this.#destinationsPath()
      const own = (await OWN_DESTINATIONS.read(draft, path)) ?? []
      OWN_DESTINATIONS.write(draft, path, [...own, { ...destination, id: randomUUID() }])
    })
  }

  #change<T = void>(
    project: Project,
    title: string,
    edit: (cart: SavedCart) => { cart: SavedCart; result?: T },
  ): Promise<T> {
    const path = this.#pathOf(project)
    return this.#save(title, async (draft) => {
      const before = (await CARTS.read(draft, path)) ?? {
        name: (await this.#core.projects.manifest(project)).name,
        items: [],
        repos: [],
        fabDestinationId: FIRST_DESTINATION,
      }
      const { cart, result } = edit(before)
      CARTS.write(draft, path, cart)
      return result as T
    })
  }

  #save<T>(title: string, edit: (draft: CloudDraft) => Promise<T>): Promise<T> {
    return this.#core.cloud.change(title, edit)
  }

  /** Whoever has made a project may have called it as he likes. */
  #pathOf({ id }: Project): string {
    const name = /^[\w-]{1,80}$/.test(id) ? id : sha256(id)
    return `${folderOf(acting(this.#core).organisation)}/shopping-lists/${name}.json`
  }

  #destinationsPath = () => `${folderOf(acting(this.#core).organisation)}/destinations.json`
}

/** Agents read and write it with each item, so it is no longer than it has to be. */
const newId = () => randomUUID().slice(-12)

const nameOf = ({ mpn, value, description }: CartItemInput) => mpn || value || description || 'an item'

function itemOf({ items }: SavedCart, id: string): SavedItem {
  const item = items.find((one) => one.id === id)
  if (item) return item
  throw new Refusal(404, 'item_not_found', 'This item is no longer on the shopping list.')
}

function refuseUnseen(item: SavedItem, patch: CartItemPatch, seen: CartItemPatch): void {
  for (const field of Object.keys(patch) as (keyof CartItemPatch)[]) {
    const [now, before, wanted] = [item[field], seen[field], patch[field]].map((value) => JSON.stringify(value ?? ''))
    if (field in seen && now !== before && now !== wanted) {
      throw new Refusal(412, 'item_changed', 'Someone has changed this item in the meantime.')
    }
  }
}
