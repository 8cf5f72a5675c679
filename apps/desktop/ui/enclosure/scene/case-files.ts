import { base64ToBytes } from '@orvenix/common/base64'
import type { EnclosureDesigner } from '../design/designer.ts'
import { ENCLOSURE_MAX_BYTES } from '../geometry/board-files.ts'
import { flipStl } from './case-frame.ts'
import type { CaseFiles, ModelInputs } from './case-models.ts'

/** Existing cases that are kept: the one that is used, and the one before. */
const KEPT = 2

/** Reads the files of cases, each only once. */
export class CaseReader {
  readonly #designer: EnclosureDesigner
  readonly #meshes: { base?: Mesh; lid?: Mesh } = {}
  /** By their paths, oldest first. */
  readonly #existing = new Map<string, ArrayBuffer>()
  /** The design whose case couldn't be read. With the next change of it that is tried once more. */
  #failed: ModelInputs['design'] = null
  #sourceVersion = 0
  #reading: { path: string; abort: AbortController } | null = null

  constructor(designer: EnclosureDesigner) {
    this.#designer = designer
  }

  /** What is there of them. What is missing is being read, and `onRead` is called when that has ended. */
  files({ design, preview, sourceVersion }: ModelInputs, onRead: () => void): CaseFiles {
    if (preview) {
      const { base, lid } = preview.meshes ?? {}
      return { base: this.#mesh('base', base), lid: this.#mesh('lid', lid), isComplete: true }
    }
    const path = design?.mode === 'imported' && design.source ? design.source.path : ''
    if (sourceVersion !== this.#sourceVersion) {
      this.#sourceVersion = sourceVersion
      this.#existing.delete(path)
      this.#failed = null
      this.stop()
    }
    const existing = this.#existing.get(path)
    // Others than STL files aren't shown before their preview.
    const isComplete = existing !== undefined || this.#failed === design || !/\.stl$/i.test(path)
    if (!isComplete) this.#read(path, onRead)
    return { existing, isComplete }
  }

  stop(): void {
    this.#reading?.abort.abort()
    this.#reading = null
  }

  /** A case that is checked after its shape was shown comes once more, and is the same. */
  #mesh(kind: 'base' | 'lid', text: string | undefined): ArrayBuffer | undefined {
    if (text === undefined) return undefined
    if (this.#meshes[kind]?.text !== text) this.#meshes[kind] = { text, data: flipStl(base64ToBytes(text)) }
    return this.#meshes[kind]!.data
  }

  #read(path: string, onRead: () => void): void {
    if (this.#reading?.path === path) return
    this.stop()
    const abort = new AbortController()
    this.#reading = { path, abort }
    const { core, missCase, projectId, view } = this.#designer
    const read = async () => {
      const file = await core.readFileBlob(projectId, path)
      if (file.size > ENCLOSURE_MAX_BYTES) throw new Error('Choose an enclosure smaller than 50 MB.')
      return file.arrayBuffer()
    }
    const keep = (data: ArrayBuffer) => {
      this.#existing.set(path, data)
      if (this.#existing.size > KEPT) this.#existing.delete(this.#existing.keys().next().value!)
    }
    const fail = (error: unknown) => {
      this.#failed = view.getState().design
      missCase(path, error)
    }
    const end = (take: () => void) => {
      if (abort.signal.aborted) return
      this.#reading = null
      take()
      onRead()
    }
    void read().then(
      (data) => end(() => keep(data)),
      (error: unknown) => end(() => fail(error)),
    )
  }
}

interface Mesh {
  text: string
  data: ArrayBuffer
}
