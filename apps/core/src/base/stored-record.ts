import { readFileSync, renameSync, statSync } from 'node:fs'
import { replaceFile } from '@orvenix/common/node/json-file'
import type * as z from 'zod'
import { now } from './clock.ts'

export interface StoredRecord<T> {
  get(): T
  set(value: T): void
}

/**
 * One small record in a file of the core home, written whole at every change. `initial` stands for a file that isn't there
 * yet. The file is read again when it has changed: a core service that outlives its application shares it with the next.
 * `changed` tells whoever shows the record.
 */
export function storedRecord<T>(file: string, schema: z.ZodType<T>, initial: T, changed = () => {}): StoredRecord<T> {
  let read: { stamp: string; value: T } | undefined
  return {
    get() {
      const stamp = stampOf(file)
      if (read?.stamp !== stamp) read = { stamp, value: readRecord(file, schema) ?? initial }
      return read.value
    },
    set(value) {
      // Only its owner may read it: some of these records hold keys.
      replaceFile(file, `${JSON.stringify(value, null, 2)}\n`, 0o600)
      read = { stamp: stampOf(file), value }
      changed()
    },
  }
}

/** Keeps a file that can't be read under another name, so that the next change doesn't overwrite what may be repaired. */
function readRecord<T>(file: string, schema: z.ZodType<T>): T | undefined {
  let text: string
  try {
    text = readFileSync(file, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error // closed for now, such as by a virus scanner: what it holds may be sound
  }
  const stored = schema.safeParse(parsed(text))
  if (stored.success) return stored.data
  const kept = `${file}.unreadable-${now()}`
  renameSync(file, kept)
  console.error(`${file} can't be read. It was kept as ${kept}, and a new one is begun.`)
  return undefined
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function stampOf(file: string): string {
  const stats = statSync(file, { throwIfNoEntry: false })
  return stats ? `${stats.mtimeMs} ${stats.size} ${stats.ino}` : ''
}
