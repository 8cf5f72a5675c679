import { record } from '@orvenix/common/record'
import { createDeviceDatabase } from '../../kit/device-db.ts'
import { createUnsavedCopies } from '../../kit/unsaved-copies.ts'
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

/** Whether a scene of so many elements would be found again. */
export const canBeRecovered = (scene: string, elements: number): boolean =>
  elements <= MAX_ELEMENTS && new Blob([scene]).size <= MAX_EDITABLE_SKETCH_BYTES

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

export const sketchCopies = createUnsavedCopies({
  storage: createDeviceDatabase({
    name: 'tallvine.sketch-recovery',
    store: 'drafts',
    messages: {
      unavailable: 'Local draft storage unavailable',
      busy: 'Local draft storage is busy',
      interrupted: 'Local draft write interrupted',
    },
  }),
  older: (value) => ({ begunBeside: [null], keptAt: parseSketchRecovery(value)?.updatedAt ?? 0, value }),
})
