import { record } from '@orvenix/common/record'
import { createTaskQueue } from '@orvenix/common/tasks'
import { createDeviceDatabase } from '../../kit/device-db.ts'
import { SCENE_EXTENSION } from './sketch-files.ts'

/** For scenes and for imported drawings. */
export const MAX_EDITABLE_SKETCH_BYTES = 10 * 1024 * 1024
const MAX_ELEMENTS = 10_000

/** A drawing that isn't saved yet. It never leaves this device. */
export interface SketchRecoveryRecord {
  version: 1
  scene: string
  /** In milliseconds. */
  updatedAt: number
  /** The imported drawing, which is saved beside the picture. */
  source?: { blob: Blob; name: string; lastModified: number }
}

export function isEditableSketchSource(text: string): boolean {
  let scene: Record<string, unknown> | null
  try {
    scene = record(JSON.parse(text))
  } catch {
    return false
  }
  if (scene?.['type'] !== 'excalidraw' || scene['version'] !== 2) return false
  const { elements } = scene
  return Array.isArray(elements) && elements.length <= MAX_ELEMENTS && elements.every((element) => record(element))
}

export const hasSceneExtension = (name: string): boolean => name.toLowerCase().endsWith(SCENE_EXTENSION)

export function parseSketchRecovery(value: unknown): SketchRecoveryRecord | null {
  const { version, scene, updatedAt, source } = record(value) ?? {}
  if (version !== 1 || typeof scene !== 'string' || !Number.isFinite(updatedAt)) return null
  // Measured first: a text that is far too long isn't worth reading.
  if (new Blob([scene]).size > MAX_EDITABLE_SKETCH_BYTES || !isEditableSketchSource(scene)) return null
  const kept = { version, scene, updatedAt: updatedAt as number } as const
  if (source === undefined) return kept

  const { blob, name, lastModified } = record(source) ?? {}
  if (!(blob instanceof Blob) || blob.size > MAX_EDITABLE_SKETCH_BYTES) return null
  if (typeof name !== 'string' || !hasSceneExtension(name) || !Number.isFinite(lastModified)) return null
  return { ...kept, source: { blob, name, lastModified: lastModified as number } }
}

interface Storage {
  read: (key: string) => Promise<unknown>
  write: (key: string, value: SketchRecoveryRecord) => Promise<void>
  remove: (key: string) => Promise<void>
}

/** What is done with the same key happens in the order of the calls, also after a failure. */
export function createSketchRecoveryStore(storage: Storage) {
  const queues = new Map<string, { enqueue: ReturnType<typeof createTaskQueue>; waiting: number }>()

  async function inOrder<T>(key: string, task: () => Promise<T>): Promise<T> {
    const queue = queues.get(key) ?? { enqueue: createTaskQueue(), waiting: 0 }
    queues.set(key, queue)
    queue.waiting++
    try {
      return await queue.enqueue(task)
    } finally {
      if (--queue.waiting === 0) queues.delete(key)
    }
  }

  return {
    read: (key: string): Promise<SketchRecoveryRecord | null> =>
      inOrder(key, async () => {
        const value = await storage.read(key)
        if (value === undefined || value === null) return null
        const kept = parseSketchRecovery(value)
        if (!kept) throw new Error('The local sketch draft could not be recovered.')
        return kept
      }),
    write: (key: string, draft: SketchRecoveryRecord): Promise<void> =>
      inOrder(key, async () => {
        if (!parseSketchRecovery(draft)) throw new Error('This draft exceeds local recovery limits.')
        await storage.write(key, draft)
      }),
    remove: (key: string): Promise<void> => inOrder(key, () => storage.remove(key)),
  }
}

export type SketchRecoveryStore = ReturnType<typeof createSketchRecoveryStore>

export const sketchRecoveryStore = createSketchRecoveryStore(
  createDeviceDatabase({
    name: 'tallvine.sketch-recovery',
    store: 'drafts',
    messages: {
      unavailable: 'Local draft storage unavailable',
      busy: 'Local draft storage is busy',
      interrupted: 'Local draft write interrupted',
    },
  }),
)
