import { randomUUID } from 'node:crypto'
import { type InventoryAdjust, InventoryItem, type InventoryItemInput } from '@orvenix/model/shopping'
import * as z from 'zod'
import { Refusal } from '../base/refusal.ts'
import { logError } from '../base/log-error.ts'
import { acting, folderOf, type Session } from './acting.ts'
import { type Cloud, type CloudFiles, cloudRecord } from './cloud.ts'

/** Its photo is a file of its own, which never changes. */
const SavedInventoryItem = InventoryItem.omit({ images: true }).extend({ photo: z.string().optional() })
type SavedInventoryItem = z.infer<typeof SavedInventoryItem>

const ITEMS = cloudRecord(z.array(SavedInventoryItem))

/** In pixels. Lists show it small, and all of the team's computers keep a copy. */
const PHOTO_SIZE = 240
/** In bytes, more than a photo of that size ever has. All of them stand in one answer. */
const MOST_OF_PHOTO = 2 ** 18

/** The parts that the signed-in account's organisation has in stock. */
export class Inventory {
  readonly #core: Session & { cloud: Cloud }
  /** As they stand in answers, by their paths. */
  readonly #photos = new Map<string, string>()

  constructor(core: Session & { cloud: Cloud }) {
    this.#core = core
  }

  /** Whose stock it is: members of a team can also have one of their own. */
  get owner(): string {
    return acting(this.#core).organisation.name
  }

  /** The items in whose texts all words of the query occur. */
  async search(query = ''): Promise<InventoryItem[]> {
    const path = this.#path()
    const files = await this.#core.cloud.files()
    const words = query.toLowerCase().split(/\s+/).filter(Boolean)
    const found = ((await ITEMS.read(files, path)) ?? []).filter((item) => {
      const text = searchText(item)
      return words.every((word) => text.includes(word))
    })
    const shown: InventoryItem[] = []
    for (const item of found) shown.push(await this.#shown(item, files))
    return shown
  }

  async add({ serverAiProcessing, ...input }: InventoryItemInput, photo?: Uint8Array): Promise<string> {
    if (serverAiProcessing) throw new Refusal(501, 'no_ai', 'This cloud fills in no details by itself.')
    const path = this.#path()
    const picture = photo && (await smallPhoto(photo))
    const id = randomUUID()
    const photoPath = `${this.#folder()}/photos/${id}.webp`
    const item = { ...input, id, quantity: input.quantity ?? 0, tags: input.tags ?? [] }
    await this.#core.cloud.change(`Add ${input.name} to the stock`, async (draft) => {
      if (picture) draft.write(photoPath, picture)
      ITEMS.write(draft, path, [
        ...((await ITEMS.read(draft, path)) ?? []),
        { ...item, ...(picture && { photo: photoPath }) },
      ])
    })
    return id
  }

  /** Takes from the stock, or adds to it. */
  async adjust(id: string, { delta, reason }: InventoryAdjust): Promise<void> {
    const path = this.#path()
    await this.#core.cloud.change(reason || 'Change the stock', async (draft) => {
      const items = (await ITEMS.read(draft, path)) ?? []
      const item = items.find((one) => one.id === id)
      if (!item) throw new Refusal(404, 'item_not_found', 'This item is no longer in the stock.')
      const quantity = item.quantity + delta
      if (quantity < 0) throw new Refusal(409, 'not_in_stock', `Only ${item.quantity} of ${item.name} are left.`)
      ITEMS.write(
        draft,
        path,
        items.map((one) => (one === item ? { ...item, quantity } : one)),
      )
    })
  }

  async #shown({ photo, ...item }: SavedInventoryItem, files: CloudFiles): Promise<InventoryItem> {
    const url = photo && (this.#photos.get(photo) ?? (await photoAddress(files, photo)))
    if (photo && url) this.#photos.set(photo, url)
    return { ...item, images: url ? [{ url }] : [] }
  }

  #folder = () => folderOf(acting(this.#core).organisation)
  #path = () => `${this.#folder()}/inventory.json`
}

const searchText = ({ name, mpn, sku, manufacturer, category, location, tags }: SavedInventoryItem) =>
  [name, mpn, sku, manufacturer, category, location, ...tags].filter(Boolean).join(' ').toLowerCase()

/** Holds the photo itself: pages show it wherever they are, and nobody needs a token for it. */
async function photoAddress(files: CloudFiles, path: string): Promise<string | undefined> {
  // The stock counts, with or without its pictures.
  const data = await files.read(path, MOST_OF_PHOTO).catch((error: unknown) => {
    logError(error)
    return undefined
  })
  return data && `data:image/webp;base64,${data.toString('base64')}`
}

/** The photo in the size in which it is shown, without what the camera says about the place. */
async function smallPhoto(photo: Uint8Array): Promise<Buffer> {
  const { default: sharp } = await import('sharp')
  try {
    const turned = sharp(photo).rotate()
    return await turned.resize(PHOTO_SIZE, PHOTO_SIZE, { fit: 'inside', withoutEnlargement: true }).webp().toBuffer()
  } catch {
    throw new Refusal(
      415,
      'unknown_picture',
      'This photo can’t be read here. Save it as JPEG or PNG and choose it again.',
    )
  }
}
