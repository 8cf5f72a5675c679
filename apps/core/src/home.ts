import { existsSync, renameSync } from 'node:fs'
import { readJsonFile, replaceFile } from '@orvenix/common/node/json-file'
import type * as z from 'zod'
import { now } from './clock.ts'

export interface StoredRecord<T> {
  get(): T
  set(value: T): void
}

/**
 * One small record in a file of the core home, read when it is first asked for and written whole at every change.
 * `initial` stands for a file that isn't there yet. One that can't be read is kept under another name, so that the next
 * change doesn't overwrite what somebody may still want to repair.
 */
export function storedRecord<T>(file: string, schema: z.ZodType<T>, initial: T): StoredRecord<T> {
  let value: T | undefined
  function read(): T {
    const stored = schema.safeParse(readJsonFile(file))
    if (stored.success) return stored.data
    if (existsSync(file)) {
      const kept = `${file}.unreadable-${now()}`
      renameSync(file, kept)
      console.error(`${file} can't be read. It was kept as ${kept}, and a new one is begun.`)
    }
    return initial
  }
  return {
    get: () => (value ??= read()),
    set(next) {
      // Only its owner may read it: some of these records hold keys.
      replaceFile(file, `${JSON.stringify(next, null, 2)}\n`, 0o600)
      value = next
    },
  }
}
