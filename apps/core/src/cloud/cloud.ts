import { isPortablePath } from '@orvenix/common/project-paths'
import { messageOf } from '@orvenix/common/message-of'
import type * as z from 'zod'
import { notYet, type Refusal } from '../base/refusal.ts'
import { recordIn } from '../projects/record-file.ts'

/** The files of the cloud at one moment. Their paths have "/" between names. */
export interface CloudFiles {
  /** Undefined when there is no such file. One with more than `most` bytes is refused: others may have put it there. */
  read(path: string, most?: number): Promise<Buffer | undefined>
}

/**
 * What accounts and organisations keep and share. All that is known of one thing lies in one file, so that changes to
 * different things don't meet.
 */
export interface Cloud {
  /** `problem`: why nothing can be read anew or changed at the moment. What was there last may still be readable. */
  state(): Promise<{ isReadable: boolean; problem?: string | undefined }>
  /** The files as they were a moment ago. */
  files(): Promise<CloudFiles>
  /** The files as they are now, for what others may have withdrawn. Fails where nobody can tell. */
  filesNow(): Promise<CloudFiles>
  /**
   * Saves what `edit` writes, all of it or nothing. Where somebody else was quicker, `edit` is asked again, with the files as
   * they are then: it may do nothing but look at them and write. `title` says what has been done.
   */
  change<T>(title: string, edit: (draft: CloudDraft) => Promise<T>): Promise<T>
}

/** The files as they will be. */
export class CloudDraft implements CloudFiles {
  readonly #files: CloudFiles
  readonly #changes = new Map<string, Buffer | null>()

  constructor(files: CloudFiles) {
    this.#files = files
  }

  async read(path: string, most?: number): Promise<Buffer | undefined> {
    const changed = this.#changes.get(path)
    return changed === undefined ? this.#files.read(path, most) : (changed ?? undefined)
  }

  write(path: string, data: Buffer | string): void {
    if (!isPortablePath(path) || !/^[\w./-]+$/.test(path)) throw new Error(`"${path}" is no path in the cloud.`)
    this.#changes.set(path, Buffer.from(data))
  }

  remove(path: string): void {
    this.#changes.set(path, null)
  }

  /** What differs from before, in the order in which it was written; null for a file that goes. */
  async differences(): Promise<[path: string, data: Buffer | null][]> {
    const changes = [...this.#changes].map(async ([path, data]) => {
      const before = await this.#files.read(path)
      const isSame = data && before ? data.equals(before) : !data && !before
      return isSame ? [] : [[path, data] as [string, Buffer | null]]
    })
    return (await Promise.all(changes)).flat()
  }
}

/** One kind of record in the cloud. */
export interface CloudRecord<T> {
  read(files: CloudFiles, path: string): Promise<T | undefined>
  write(draft: CloudDraft, path: string, record: T): void
}

export const damaged = (reason: string): Refusal =>
  notYet('damaged_record', `A file of your cloud is damaged: ${reason.replace(/\.$/, '')}.`)

/** A damaged file is refused with its name: taken for none, the next change would replace what may be repaired. */
export const cloudRecord = <T>(schema: z.ZodType<T>): CloudRecord<T> => ({
  async read(files, path) {
    const data = await files.read(path)
    try {
      return data && recordIn(path, data, schema)
    } catch (error) {
      throw damaged(messageOf(error))
    }
  },
  // A line for each value, so that people see in the history what has changed.
  write: (draft, path, record) => draft.write(path, `${JSON.stringify(record, null, 2)}\n`),
})
