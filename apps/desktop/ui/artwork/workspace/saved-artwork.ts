import {
  BOARD_ARTWORK_PATH,
  BoardArtworkSettings,
  BoardArtworkView,
  MAX_ARTWORK_IMAGE_BYTES,
  SavedBoardArtwork,
} from '@orvenix/model/board-artwork'
import type { ArtworkCore } from '../../../data/accessors/artwork.ts'
import { projectRecord } from '../../../data/accessors/project-record.ts'
import { sha256Blob } from '../../../data/inspections/digests.ts'
import { basename } from '../../kit/file-kinds.ts'

type FileCore = Pick<ArtworkCore, 'baseUrl' | 'readFileBlob' | 'writeFile'>

export interface LoadedArtwork {
  record: SavedBoardArtwork
  /** The record's file as it is. */
  text: string
  image: Blob
}

interface Order {
  client: FileCore
  projectId: string
  image: Blob
  name: string
  settings: BoardArtworkSettings
  view: BoardArtworkView
  /** The record that the user knows; null when there was none. */
  expectedText: string | null
}

/** Somebody else has saved artwork in this project. */
export class ArtworkChangedError extends Error {
  /** What is saved now; null when there is nothing any more. */
  readonly savedText: string | null
  /** It was this page after all, by a save that it hasn't heard of any more. */
  readonly isOwn: boolean

  constructor(client: FileCore, savedText: string | null) {
    super('Saved artwork changed elsewhere. Keep this draft and review the saved version before replacing it.')
    this.savedText = savedText
    this.isOwn = ownTexts.get(client) === savedText
  }
}

/** The record that this page has tried to save last: even if no answer came it may have been saved. */
const ownTexts = new WeakMap<FileCore, string>()

const asText = (text: string) => text
const savedText = (client: FileCore, projectId: string) =>
  projectRecord(client, projectId, BOARD_ARTWORK_PATH, asText, asText)

/** Saves the image and its settings, unless somebody else has saved artwork that the user doesn't know. */
export async function saveBoardArtwork(order: Order): Promise<LoadedArtwork> {
  const { client, projectId, image, expectedText } = order
  const record = await recordOf(order)
  const text = `${JSON.stringify(record, null, 2)}\n`
  const saved = savedText(client, projectId)
  const expectKnown = (now: string | null) => {
    if (now !== expectedText) throw new ArtworkChangedError(client, now)
  }

  expectKnown(await saved.read())
  await client.writeFile(projectId, record.source.path, image)
  if (!(await isWhole(await client.readFileBlob(projectId, record.source.path), record))) {
    throw new Error('Artwork image could not be verified after saving. Your draft is still available.')
  }
  await saved.change((now) => {
    expectKnown(now)
    ownTexts.set(client, text)
    return text
  })
  if ((await saved.read()) !== text) {
    throw new Error('Artwork settings could not be verified after saving. Your draft is still available.')
  }
  return { record, text, image }
}

async function recordOf({ projectId, image, name, settings, view }: Order): Promise<SavedBoardArtwork> {
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  if (!/^(?:png|jpe?g|webp|gif)$/.test(extension)) throw new Error('Choose a PNG, JPG, WebP or GIF artwork source.')
  if (image.size < 1 || image.size > MAX_ARTWORK_IMAGE_BYTES)
    throw new Error('Choose artwork between 1 byte and 12 MB.')
  const sha256 = await sha256Blob(image)
  const path = `artwork/sources/${sha256}.${extension}`
  const { data, error } = SavedBoardArtwork.safeParse({
    contract: 'tallvine.board-artwork.v1',
    owner: { projectId, board: 'root' },
    source: { path, name: basename(name), sha256, bytes: image.size },
    settings,
    view,
    savedAt: new Date().toISOString(),
  })
  if (error) throw new Error(UNUSUAL, { cause: error })
  return data
}

const isWhole = async (image: Blob, { source }: SavedBoardArtwork): Promise<boolean> =>
  image.size === source.bytes && (await sha256Blob(image)) === source.sha256

/** The artwork that the project has, with its image; null when it has none. */
export async function loadBoardArtwork(client: FileCore, projectId: string): Promise<LoadedArtwork | null> {
  const text = await savedText(client, projectId).read()
  if (text === null) return null
  const record = parseRecord(text)
  if (record.owner.projectId !== projectId) {
    throw new Error('Saved artwork belongs to another project. It was not opened.')
  }
  const image = await client.readFileBlob(projectId, record.source.path)
  if (!(await isWhole(image, record))) {
    throw new Error('Saved artwork image changed or is incomplete. Your draft was not replaced.')
  }
  return { record, text, image }
}

function parseRecord(text: string): SavedBoardArtwork {
  let json: unknown
  try {
    json = JSON.parse(text)
  } catch (cause) {
    throw new Error(UNREADABLE, { cause })
  }
  const { data, error } = SavedBoardArtwork.safeParse(json)
  if (data) return data
  // A sentence of the record's own says more; all others are for programs.
  const own = error.issues.find(({ code }) => code === 'custom')
  throw new Error(own?.message ?? UNREADABLE, { cause: error })
}

const UNUSUAL = 'These settings cannot be saved. Check the sizes of the board and the artwork.'
const UNREADABLE =
  'Saved artwork settings could not be read. Keep your draft and retry after recovering the saved settings.'
