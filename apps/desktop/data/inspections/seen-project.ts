import type { OutputReceipts } from '@orvenix/model/outputs'
import type { CoreClient } from '../connection/client.ts'
import { existing } from '../connection/http-error.ts'
import { sha256Blob } from './digests.ts'

/** What inspections need of the core service to look at files. Without news of them they look each time. */
export type FileReader = Pick<CoreClient, 'readFileBlob' | 'outputReceipts'> & Partial<Pick<CoreClient, 'news'>>

/** How files of a project were at one moment. Those that weren't there have no digest. */
export interface Look extends OutputReceipts {
  began: number
}

/** Counts looks and inspections, so that one can tell which of them began first. */
let clock = 0
export const nextMoment = (): number => ++clock

/** For so long each look tells of a file that somebody has asked about. */
const KEPT_MS = 10 * 60_000

/**
 * What is known of a project's files. After each change many inspections ask how these are now. They share one look at all of
 * them, as long as it began after they did: an older one may have missed the change, unless there was none.
 */
export class SeenProject {
  readonly #client: FileReader
  readonly #id: string
  /** Whatever is asked about, with the time of the last question. */
  readonly #asked = new Map<string, number>()
  #latest?: { began: number; time: number; paths: ReadonlySet<string>; look: Promise<Look> }
  #next?: Promise<Look>
  /** By path. The files are held by others: what nobody uses any more may be large. */
  readonly #contents = new Map<string, { sha256: string; file: Promise<WeakRef<Blob> | null> }>()

  constructor(client: FileReader, id: string) {
    this.#client = client
    this.#id = id
  }

  look(path: string, since: number): Promise<Look> {
    this.#asked.set(path, Date.now())
    const latest = this.#latest
    const holds = latest && (latest.began > since || this.#client.news?.areFilesAsAt(latest.time))
    if (holds && latest.paths.has(path)) return latest.look
    return (this.#next ??= this.#lookAtAll())
  }

  async #lookAtAll(): Promise<Look> {
    await Promise.resolve() // whoever else asks at this moment is answered, too
    this.#next = undefined
    for (const [path, time] of this.#asked) if (Date.now() - time > KEPT_MS) this.#asked.delete(path)
    const paths = [...this.#asked.keys()]
    const began = nextMoment()
    const time = performance.now()
    const look = this.#client.outputReceipts(this.#id, paths).then((found) => ({ ...found, began }))
    const latest = { began, time, paths: new Set(paths), look }
    this.#latest = latest
    look.catch(() => {
      if (this.#latest === latest) this.#latest = undefined // the next one may succeed
    })
    return look
  }

  /** The file as long as it has the content with this digest, else null. */
  async read(path: string, sha256: string): Promise<Blob | null> {
    const known = this.#contents.get(path)
    const same = known?.sha256 === sha256 && (await known.file)?.deref()
    if (same) return same
    const reading = this.#readNow(path, sha256)
    const content = { sha256, file: reading.then((file) => file && new WeakRef(file)) }
    this.#contents.set(path, content)
    const forget = () => {
      if (this.#contents.get(path) === content) this.#contents.delete(path)
    }
    content.file.then((file) => file ?? forget(), forget)
    return reading
  }

  async #readNow(path: string, sha256: string): Promise<Blob | null> {
    const file = await existing(this.#client.readFileBlob(this.#id, path, { expected: false }))
    return file && (await sha256Blob(file)) === sha256 ? file : null
  }
}

const seenProjects = new WeakMap<FileReader, Map<string, SeenProject>>()

export function seenProject(client: FileReader, id: string): SeenProject {
  const seen = seenProjects.get(client) ?? new Map<string, SeenProject>()
  seenProjects.set(client, seen)
  const project = seen.get(id) ?? new SeenProject(client, id)
  seen.set(id, project)
  return project
}
