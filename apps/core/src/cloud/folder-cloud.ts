import { mkdir, readFile, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { moveOver } from '@orvenix/common/node/move-over'
import { createTaskQueue } from '@orvenix/common/tasks'
import { beginToSave } from '../base/saving.ts'
import { writePartFile } from '../projects/part-file.ts'
import { type Cloud, CloudDraft, type CloudFiles } from './cloud.ts'

/** The cloud of one computer: a folder that nobody else changes. */
export class FolderCloud implements Cloud {
  readonly #folder: string
  readonly #changed: () => void
  readonly #oneAtATime = createTaskQueue()

  constructor(folder: string, changed: () => void) {
    this.#folder = folder
    this.#changed = changed
  }

  state = async () => ({ isReadable: true })

  files = async (): Promise<CloudFiles> => ({
    read: async (path) => {
      try {
        return await readFile(join(this.#folder, path))
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
        throw error
      }
    },
  })

  filesNow = () => this.files()

  change<T>(_title: string, edit: (draft: CloudDraft) => Promise<T>): Promise<T> {
    return this.#oneAtATime(async () => {
      const unfinished = join(this.#folder, 'unfinished')
      const draft = new CloudDraft(await this.files())
      const result = await edit(draft)
      // In the order in which they were written: what names another file comes after it.
      const differences = await draft.differences()
      if (differences.length > 0) beginToSave()
      const parts = new Map<string, string>()
      try {
        // All of it is on the disk before the first file is replaced: a full one changes nothing.
        for (const [path, data] of differences) {
          const folders = [dirname(join(this.#folder, path)), unfinished]
          for (const folder of folders) await mkdir(folder, { recursive: true, mode: 0o700 })
          if (data) parts.set(path, await writePartFile(unfinished, [data], 0o600))
        }
        for (const [path] of differences) {
          const [file, part] = [join(this.#folder, path), parts.get(path)]
          await (part ? moveOver(part, file) : rm(file, { force: true }))
        }
      } finally {
        for (const part of parts.values()) await rm(part, { force: true })
      }
      if (differences.length > 0) this.#changed()
      return result
    })
  }
}
