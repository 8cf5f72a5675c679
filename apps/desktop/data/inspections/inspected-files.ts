import { directoryPrefix } from '@orvenix/common/project-paths'
import { ProjectBoardSources } from '@orvenix/model/assembly'
import { AssemblyRelativePath } from '@orvenix/model/paths'
import type * as z from 'zod'
import type { CoreClient } from '../connection/client.ts'
import { sha256Blob } from './digests.ts'
import { existing } from '../connection/http-error.ts'

type FileReader = Pick<CoreClient, 'readFileBlob'>

interface Reading {
  began: number
  /** Held by others: what nobody uses any more may be large. */
  file: Promise<WeakRef<Blob>>
  digest?: Promise<string>
}

/** Counts the readings and inspections, so that one can tell which of them began first. */
let clock = 0

const readings = new WeakMap<FileReader, Map<string, Reading>>()

/**
 * The files of one board as an inspection finds them from its beginning on. A file that isn't there reads as null.
 *
 * After each change of a project many inspections want the same PCB and its sheets. They share one reading, as long as it
 * began after they did: an older one may have missed the change.
 */
export class InspectedFiles {
  readonly #client: FileReader
  readonly #projectId: string
  readonly #prefix: string
  readonly #began = ++clock

  constructor(client: FileReader, projectId: string, prefix = '') {
    this.#client = client
    this.#projectId = projectId
    this.#prefix = prefix
  }

  /** A file that is too large to be what the caller looks for reads as empty. */
  async text(path: string, maxBytes = Infinity): Promise<string | null> {
    const blob = await this.blob(path)
    return blob && (blob.size <= maxBytes ? blob.text() : '')
  }

  blob(path: string): Promise<Blob | null> {
    return existing(this.requiredBlob(path))
  }

  /** Fails when the file isn't there. */
  async requiredBlob(path: string): Promise<Blob> {
    return (await this.#reading(path).file).deref() ?? this.#read(path)
  }

  digest(path: string): Promise<string | null> {
    return existing(this.requiredDigest(path))
  }

  /** Fails when the file isn't there. */
  requiredDigest(path: string): Promise<string> {
    return (this.#reading(path).digest ??= this.requiredBlob(path).then(sha256Blob))
  }

  #read = (path: string) => this.#client.readFileBlob(this.#projectId, this.#prefix + path, { expected: false })

  #reading(path: string): Reading {
    const known = readings.get(this.#client) ?? new Map<string, Reading>()
    readings.set(this.#client, known)
    const name = `${this.#projectId}/${this.#prefix}${path}`
    const latest = known.get(name)
    if (latest && latest.began > this.#began) return latest
    const file = this.#read(path)
    const reading: Reading = { began: ++clock, file: file.then((blob) => new WeakRef(blob)) }
    known.set(name, reading)
    reading.file.catch(() => {
      if (known.get(name) === reading) known.delete(name) // the next one may succeed
    })
    return reading
  }
}

/** The boards of the project as they are now, in a form on which an inspection can rely. */
export const readBoardSources = async (
  client: Pick<CoreClient, 'inspectBoardSources'>,
  projectId: string,
): Promise<ProjectBoardSources> => ProjectBoardSources.parse(await client.inspectBoardSources(projectId))

/** What the paths of a board's files begin with. Receipts name their files without it. */
export const boardPrefix = (directory: string): string =>
  directoryPrefix(directory === '.' ? directory : AssemblyRelativePath.parse(directory))

/** The record in a receipt's text; null when there is no text or it holds anything else. */
export function parseReceipt<T>(receipt: z.ZodType<T>, text: string | null): T | null {
  return receipt.safeParse(parseJson(text)).data ?? null
}

/** Undefined for what isn't JSON. */
export function parseJson(text: string | null): unknown {
  try {
    return text === null ? undefined : JSON.parse(text)
  } catch {
    return undefined
  }
}
