import { directoryPrefix, isPortablePath } from '@orvenix/common/project-paths'
import { AssemblyRelativePath } from '@orvenix/model/paths'
import { receiptPath } from '@orvenix/model/receipts'
import { type BoardFiles, type Doubt, doubtsAbout, type Proof } from '@orvenix/model/standing'
import type * as z from 'zod'
import { CoreHttpError } from '../connection/http-error.ts'
import { type FileReader, type Look, nextMoment, type SeenProject, seenProject } from './seen-project.ts'

/** What one inspection is told, all of it of the same moment. */
class Moment {
  readonly #project: SeenProject
  readonly #changed: string
  readonly #began = nextMoment()
  #latest?: Look
  /** How each file was of which it has been told. */
  readonly #told = new Map<string, string>()

  constructor(project: SeenProject, changed: string) {
    this.#project = project
    this.#changed = changed
  }

  async look(path: string): Promise<Look> {
    const look = await this.#project.look(path, this.#began)
    const latest = this.#latest && this.#latest.began > look.began ? this.#latest : look
    if (latest !== this.#latest)
      for (const [earlier, was] of this.#told) if (stateOf(earlier, latest) !== was) this.fail()
    this.#told.set(path, stateOf(path, latest))
    this.#latest = latest
    return latest
  }

  async read(path: string): Promise<Blob | null> {
    const sha256 = (await this.look(path)).digests[path]
    return sha256 === undefined ? null : ((await this.#project.read(path, sha256)) ?? this.fail())
  }

  fail(): never {
    throw new Error(this.#changed)
  }
}

const stateOf = (path: string, { digests, receipts }: Look) => `${digests[path]} ${receipts[path]}`

const RECEIPT = receiptPath('')

/**
 * The files of a board as they all are at one moment after the inspection has begun. When some change while it looks at others,
 * it fails with a sentence of its own, so that no answer mixes two states of the project.
 */
export class InspectedFiles implements BoardFiles {
  readonly #moment: Moment
  /** What the project paths of the board's files begin with. */
  readonly prefix: string

  private constructor(moment: Moment, prefix: string) {
    this.#moment = moment
    this.prefix = prefix
  }

  /** Begins an inspection of a project's files. */
  static of(client: FileReader, projectId: string, changed = 'Files have changed meanwhile. Check again.') {
    return new InspectedFiles(new Moment(seenProject(client, projectId), changed), '')
  }

  /** The same inspection, for a board in a folder: receipts name its files without that. */
  in(directory: string): InspectedFiles {
    const folder = directory === '.' ? directory : AssemblyRelativePath.parse(directory)
    return new InspectedFiles(this.#moment, this.prefix + directoryPrefix(folder))
  }

  async digest(path: string): Promise<string | null> {
    const whole = this.prefix + path
    // Schematics also name sheets that can't lie in any project, such as "C:/a".
    if (!isPortablePath(whole)) return null
    return (await this.#moment.look(whole)).digests[whole] ?? null
  }

  /** Fails when the file isn't there. */
  async requiredDigest(path: string): Promise<string> {
    const digest = await this.digest(path)
    if (digest === null) throw new CoreHttpError(404, path, 'Not Found')
    return digest
  }

  /** Why something made from these files can't be relied on. Asks about all of them at once. */
  async doubtsAbout(proof: Proof): Promise<Doubt[]> {
    await Promise.all([...(proof.outputs ?? []), ...proof.sources].map(({ path }) => this.digest(path)))
    return doubtsAbout(this, proof)
  }

  blob(path: string): Promise<Blob | null> {
    return this.#moment.read(this.prefix + path)
  }

  /** A file that is too large to be what the caller looks for reads as empty. */
  async text(path: string, maxBytes = Infinity): Promise<string | null> {
    const whole = this.prefix + path
    if (whole.endsWith(RECEIPT)) {
      const output = whole.slice(0, -RECEIPT.length)
      const text = (await this.#moment.look(output)).receipts[output] ?? null
      return text && text.length > maxBytes ? '' : text
    }
    const blob = await this.blob(path)
    return blob && (blob.size > maxBytes ? '' : blob.text())
  }
}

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
