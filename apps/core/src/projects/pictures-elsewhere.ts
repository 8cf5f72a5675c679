import type { Stats } from 'node:fs'
import { rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { moveOver } from '@orvenix/common/node/move-over'
import { makeFolder, writePartFile } from './part-file.ts'

/** What a board's own views show. Other pictures are wanted as files. */
const OF_VIEWS = /(?:^|\/)renders\/(?:pcb\.|board[.-]|schematic|display\/)/

/** What the system says of a folder in which this user may save nothing. */
const CLOSED = ['EACCES', 'EPERM', 'EROFS']

/**
 * The pictures of a project in whose own folder nothing can be saved, such as on somebody else's drive: its boards can be
 * looked at all the same. The next core service draws them anew.
 */
export class PicturesElsewhere {
  readonly #folder: string
  readonly #known = new Map<string, Stats>()

  constructor(folder: string) {
    this.#folder = folder
  }

  /** Whether a file that couldn't be saved for this reason can be kept here. */
  takes = (path: string, error: unknown): boolean =>
    OF_VIEWS.test(path) && CLOSED.includes((error as NodeJS.ErrnoException).code ?? '')

  /** Gives the file in which the bytes lie until `keep`. */
  async receive(path: string, chunks: AsyncIterable<Uint8Array> | Iterable<Uint8Array>): Promise<string> {
    const folder = join(this.#folder, dirname(path))
    await makeFolder(folder)
    return writePartFile(folder, chunks)
  }

  async keep(path: string, received: string): Promise<void> {
    const file = join(this.#folder, path)
    await moveOver(received, file)
    this.#known.set(path, await stat(file))
  }

  find(path: string): { file: string; stats: Stats } | undefined {
    const stats = this.#known.get(path)
    return stats && { file: join(this.#folder, path), stats }
  }

  /** It has been saved in the project, or is to go. */
  async forget(path: string): Promise<void> {
    if (this.#known.delete(path)) await rm(join(this.#folder, path), { force: true })
  }

  /** The files of the project, with these. */
  among(files: ReadonlyMap<string, Stats>): ReadonlyMap<string, Stats> {
    return this.#known.size === 0 ? files : new Map([...files, ...this.#known].toSorted(([a], [b]) => (a < b ? -1 : 1)))
  }
}
