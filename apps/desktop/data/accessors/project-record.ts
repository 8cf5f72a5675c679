import { createTaskQueue } from '@orvenix/common/tasks'
import { useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { CoreClient } from '../connection/client.ts'
import { fileText } from '../connection/file-text.ts'
import { existing, hasChangedMeanwhile } from '../connection/http-error.ts'
import { useCoreClient } from '../connection/provider.tsx'
import { projectTextKey, writeAnswer } from '../connection/query-keys.ts'
import { sha256Blob } from '../inspections/digests.ts'

/** A record that a project keeps in a file of its own. Other windows, agents and programs write it, too. */
export interface ProjectRecord<T> {
  /** What is saved, after all that this page has begun to save; null when there is no such file. */
  read(): Promise<T | null>
  /**
   * Saves what `change` makes of that, and gives it back. When others save in between, `change` is asked again, with what they
   * have saved: it lays the user's edits over it, or throws the sentence that says why they can't be. So it holds on to no
   * earlier answer.
   */
  change(change: (saved: T | null) => T): Promise<T>
}

/** Each means that somebody else has saved. After so many there is no end to it, and the user is told. */
const TRIES = 20

/**
 * One queue for each file, which lives as long as the page: a screen that is opened again finds what was being saved when it was
 * closed.
 */
const queues = new Map<string, ReturnType<typeof createTaskQueue>>()

/**
 * `parse` refuses a file that can't be read with a sentence for the user: nothing is written over it then. `textOf` is for
 * files that people read, too.
 */
export function projectRecord<T>(
  core: Pick<CoreClient, 'baseUrl' | 'readFileBlob' | 'writeFile'>,
  projectId: string,
  path: string,
  parse: (text: string) => T,
  textOf: (value: T) => string = JSON.stringify,
): ProjectRecord<T> {
  const key = JSON.stringify([core.baseUrl, projectId, path])
  const oneAtATime = queues.get(key) ?? createTaskQueue()
  queues.set(key, oneAtATime)

  async function read() {
    const file = await existing(core.readFileBlob(projectId, path, { expected: false }))
    if (!file) return null
    const text = fileText(await file.arrayBuffer())
    return { text, value: parse(text), sha256: await sha256Blob(file) }
  }
  async function save(change: (saved: T | null) => T, triesLeft: number): Promise<T> {
    const saved = await read()
    const value = change(saved && saved.value)
    const text = textOf(value)
    if (text === saved?.text) return value
    try {
      await core.writeFile(projectId, path, text, saved && saved.sha256)
      return value
    } catch (error) {
      if (!hasChangedMeanwhile(error) || triesLeft === 0) throw error
      return save(change, triesLeft - 1)
    }
  }
  return {
    read: () => oneAtATime(async () => (await read())?.value ?? null),
    change: (change) => oneAtATime(() => save(change, TRIES - 1)),
  }
}

/** The same for a screen that shows the file with `useProjectJson`, too: what is saved stands there at once. */
export function useProjectRecord<T>(
  projectId: string,
  path: string,
  parse: (text: string) => T,
  textOf: (value: T) => string,
): ProjectRecord<T> {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMemo(() => {
    const record = projectRecord(client, projectId, path, parse, textOf)
    return {
      read: () => record.read(),
      async change(edit) {
        const saved = await record.change(edit)
        writeAnswer(cache, projectTextKey(projectId, path), textOf(saved))
        return saved
      },
    }
  }, [client, cache, projectId, path, parse, textOf])
}
