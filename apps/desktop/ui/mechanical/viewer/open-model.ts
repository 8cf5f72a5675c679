/*
 * Reads a model file's bytes and takes its digest side by side, then has the bytes parsed; a file
 * above 80 MB is turned away before either starts.
 */
import type { Object3D } from 'three'
import { sha256Blob } from '../../../data/inspections/digests.ts'
import { loadModel } from '../three/load-model.ts'

const LARGEST_MODEL = 80 * 1024 * 1024

export async function openModel(file: Blob, path: string): Promise<{ model: Object3D; digest: string }> {
  if (file.size > LARGEST_MODEL) {
    throw new Error('This model is too large for the canvas preview (80 MB limit). The saved file is unchanged.')
  }
  const [bytes, digest] = await Promise.all([file.arrayBuffer(), sha256Blob(file)])
  return { model: await loadModel(bytes, path), digest }
}
