import { compareTexts } from '@orvenix/common/collate'
import { remembered } from '@orvenix/common/remembered'
import { ASSEMBLY_MANIFEST_PATH } from '@orvenix/model/assembly'
import type { FileEntry } from '@orvenix/model/projects'
import { handAtRest } from '../connection/hand.ts'
import type { PreviewKind } from '../connection/preview-cache.ts'

interface Job {
  /** The view that waits for it. */
  key: string
  priority: number
  run: () => Promise<void>
}

/** Runs one job after another: first those of views on screen, then by priority, the lowest number first, then by age. */
export class PreviewQueue {
  #pending: Job[] = []
  readonly #watched = new Map<string, number>()
  #isDraining = false

  /** Puts the view's jobs before all others until the answered function is called. */
  prefer(key: string): () => void {
    this.#watched.set(key, (this.#watched.get(key) ?? 0) + 1)
    return () => {
      const others = (this.#watched.get(key) ?? 0) - 1
      if (others > 0) this.#watched.set(key, others)
      else this.#watched.delete(key)
    }
  }

  /** Resolves to what the work gives. Work whose signal is aborted before its turn never begins. */
  enqueue<T>(key: string, priority: number, signal: AbortSignal, work: () => Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      const run = async () => {
        try {
          signal.throwIfAborted()
          resolve(await work())
        } catch (error) {
          reject(error)
        }
      }
      this.#pending = [...this.#pending, { key, priority, run }].toSorted((a, b) => a.priority - b.priority)
      if (this.#isDraining) return
      this.#isDraining = true
      queueMicrotask(() => void this.#drain()) // the first is chosen among all that are added together
    })
  }

  async #drain(): Promise<void> {
    for (;;) {
      const isWatched = ({ key }: Job) => this.#watched.has(key)
      if (!this.#pending.some(isWatched)) await handAtRest()
      const next = this.#pending.find(isWatched) ?? this.#pending[0]
      if (!next) break
      this.#pending.splice(this.#pending.indexOf(next), 1)
      await next.run()
    }
    this.#isDraining = false
  }
}

/** One queue for each core service, by its address. */
function queues(): (baseUrl: string) => PreviewQueue {
  const known = new Map<string, PreviewQueue>()
  return (baseUrl) => {
    const queue = known.get(baseUrl) ?? new PreviewQueue()
    known.set(baseUrl, queue)
    return queue
  }
}

/** The board tools never work on two previews at once. */
export const previewQueue = queues()
/** Nor are two boards read at once: the page has to hash all of their files, and its user wants to go on. */
export const inputQueue = queues()

export const priority: Record<PreviewKind, number> = { pcb: 0, schematic: 1, layers: 2, model: 3 }

const NATIVE_INPUT = /\.(?:kicad_(?:pcb|sch|pro|dru|mod|sym)|step|stp|wrl)$/i
const DESIGN = /\.kicad_(?:pcb|sch|pro|dru)$/i
const NATIVE_NAMES = ['fp-lib-table', 'sym-lib-table', 'orvenix.json', ASSEMBLY_MANIFEST_PATH]
const OUTPUTS = /(?:^|\/)(?:renders|exports|reports)\//

export const isOutput = (path: string): boolean => OUTPUTS.test(path)

const isNativeInput = (path: string): boolean =>
  !isOutput(path) &&
  (NATIVE_INPUT.test(path) || NATIVE_NAMES.includes(path.slice(path.lastIndexOf('/') + 1).toLowerCase()))

/** Sorted, with what changes when one is saved. */
const nativeInputs = remembered((files: readonly Pick<FileEntry, 'path' | 'size' | 'mtime'>[]) =>
  files
    .filter(({ path }) => isNativeInput(path))
    .toSorted((a, b) => compareTexts(a.path, b.path))
    .map(({ path, size, mtime }) => [path, size, mtime] as const),
)

/**
 * Changes whenever a file from which the previews of a board are made comes, goes or is saved; never with an output, nor with
 * the design of another board. `folder` is what the paths of the board's own files begin with.
 */
export const previewInputStamp = (files: readonly Pick<FileEntry, 'path' | 'size' | 'mtime'>[], folder = ''): string =>
  JSON.stringify(nativeInputs(files).filter(([path]) => path.startsWith(folder) || !DESIGN.test(path)))
