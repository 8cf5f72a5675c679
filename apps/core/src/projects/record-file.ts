import { lstat } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '@orvenix/common/message-of'
import { record } from '@orvenix/common/record'
import * as z from 'zod'
import type { Project, ProjectWriter, ReadableProject } from './project.ts'
import { Refusal } from '../base/refusal.ts'

/**
 * The record that a file of a project holds as JSON, and the file's bytes; undefined when there is none. Whatever else stands in
 * its place is refused: taken for no file, it would be replaced by the next one that is saved.
 */
export async function recordAt<T>(
  project: Pick<ReadableProject, 'folder' | 'find' | 'read'>,
  path: string,
  schema: z.ZodType<T>,
): Promise<{ record: T; data: Buffer } | undefined> {
  if (!(await project.find(path))) {
    const there = await lstat(join(project.folder, path)).catch(() => undefined)
    if (!there) return undefined
    throw unreadable(path, there.isDirectory() ? 'it is a folder.' : 'it leads to no file of this project.')
  }
  const data = await project.read(path)
  return { record: recordIn(path, data, schema), data }
}

/** Changes the record in a file, which may not be there yet. */
export const changeRecord = <T>(
  project: Project,
  path: string,
  schema: z.ZodType<T>,
  change: (before: T | undefined) => T,
): Promise<T> =>
  changeAnew(project, async (writer) => {
    const next = change((await recordAt(project, path, schema))?.record)
    await writer.write(path, `${JSON.stringify(next, null, 2)}\n`)
    return next
  })

const MOST_ATTEMPTS = 30

/**
 * For a change that follows from what is there. Where somebody else saves the file at the same moment, such as from another
 * computer, it is made once more, to theirs.
 */
export async function changeAnew<T>(project: Project, edit: (writer: ProjectWriter) => Promise<T>): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await project.change(edit)
    } catch (error) {
      if (!(error instanceof Refusal && error.code === 'file_changed') || attempt === MOST_ATTEMPTS) throw error
    }
  }
}

/** The record in such a file that has been read. Somebody may have damaged it by hand, so the refusal names it. */
export function recordIn<T>(path: string, data: Uint8Array, schema: z.ZodType<T>): T {
  if (data.length === 0) throw unreadable(path, 'it is empty.')
  let content: unknown
  try {
    content = JSON.parse(new TextDecoder().decode(data))
  } catch (error) {
    throw unreadable(path, messageOf(error))
  }
  const { data: found, error } = schema.safeParse(content)
  if (!error) return found
  const isOtherVersion = error.issues.some((issue) => issue.path.join('.') === 'contract')
  const contract = record(content)?.['contract']
  throw unreadable(
    path,
    isOtherVersion && typeof contract === 'string'
      ? `it was saved by another version of the application, as "${contract}".`
      : z.prettifyError(error),
  )
}

const unreadable = (path: string, reason: string) =>
  new Refusal(422, 'invalid_file', `${path} can't be read: ${reason}`)

/** The same where a damaged file counts as none. */
export function soundRecord<T>(data: Uint8Array, schema: z.ZodType<T>): T | undefined {
  try {
    return schema.safeParse(JSON.parse(new TextDecoder().decode(data))).data
  } catch {
    return undefined
  }
}
