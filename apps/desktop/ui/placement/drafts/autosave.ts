import { base64ToBytes, bytesToBase64 } from '@orvenix/common/base64'
import { createDeviceDatabase } from '../../kit/device-db.ts'
import { pageStorage } from '../../state/page-storage.ts'
import { fileOfPieces } from './file-of-pieces.ts'

const GZIP = 'placement-lab/gzip-v1'

const database = createDeviceDatabase({
  name: 'placement-lab-autosave',
  store: 'sessions',
  messages: {
    unavailable: 'Browser autosave is unavailable.',
    busy: 'Browser autosave is in use elsewhere.',
    interrupted: 'Browser autosave transaction aborted.',
  },
})

/**
 * Keeps a text, which comes in pieces, under a key. The page's plain storage stands in for the database only: browsers write it to the disk seconds
 * later, so that a crash takes the latest edits, and it holds a few megabytes for everything that the page remembers.
 */
export async function saveAutosave(key: string, pieces: string[]): Promise<void> {
  const storage = pageStorage()
  try {
    await database.write(key, fileOfPieces(pieces)) // a text would be compressed first, for which the page stops
    storage?.removeItem(key) // what was kept while the database failed
  } catch (error) {
    if (!storage) throw error
    const text = pieces.join('')
    try {
      storage.setItem(key, text)
    } catch {
      storage.setItem(key, await encodeAutosave(text))
    }
  }
}

/** The keys of all that is kept, the latest first. */
export async function autosaveKeys(): Promise<string[]> {
  const inStorage = Object.keys(pageStorage() ?? {})
  const inDatabase = await database.keys().catch(() => [])
  const times = await Promise.all(
    inDatabase.map(async (key) => {
      const value = await database.read(key)
      return { key, time: value instanceof File ? value.lastModified : 0 }
    }),
  )
  return [...inStorage, ...times.toSorted((one, other) => other.time - one.time).map(({ key }) => key)]
}

/** The text under the key; null when there is none. */
export async function readAutosave(key: string): Promise<string | null> {
  const value = pageStorage()?.getItem(key) ?? (await database.read(key))
  const text = value instanceof Blob ? await value.text() : value
  return typeof text === 'string' && text ? decodeAutosave(text) : null
}

export async function removeAutosave(key: string): Promise<void> {
  pageStorage()?.removeItem(key)
  await database.remove(key)
}

/** The text in a form that takes up a fraction of the room. */
export async function encodeAutosave(text: string): Promise<string> {
  const compressed = new Blob([text]).stream().pipeThrough(new CompressionStream('gzip'))
  const data = bytesToBase64(new Uint8Array(await new Response(compressed).arrayBuffer()))
  return JSON.stringify({ storageFormat: GZIP, data })
}

/** The text that was kept, in whichever form. */
export async function decodeAutosave(value: string): Promise<string> {
  if (!value.startsWith(`{"storageFormat":"${GZIP}"`)) return value
  const { data } = JSON.parse(value) as { data: unknown }
  if (typeof data !== 'string') throw new Error('Invalid compressed autosave.')
  const text = new Blob([base64ToBytes(data)]).stream().pipeThrough(new DecompressionStream('gzip'))
  return new Response(text).text()
}
