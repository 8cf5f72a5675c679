import { constants } from 'node:buffer'
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { git } from './git.ts'

/** A commit that has changed a file. */
export interface FileCommit {
  sha: string
  title: string
  date: string
  /** Git's name for the file as it was then: the same one for the same bytes. */
  blob: string
  /** A few bytes in a repository can be gigabytes, which nobody can read as a text. */
  isTooLarge: boolean
}

/** The latest commits that have changed a file, up to `last`, the newest first; none without Git or a repository. */
export async function commitsOf(folder: string, path: string, most: number, last = 'HEAD'): Promise<FileCommit[]> {
  if (!isInRepository(folder)) return []
  try {
    const format = '--format=%cI%x00%s'
    const list = await git(folder, ['rev-list', `--max-count=${most}`, format, last, '--', `./${path}`])
    const commits = [...list.matchAll(/^commit (\w+)\n(.*)\0(.*)$/gm)]
    const names = commits.map(([, sha]) => `${sha}:./${path}`)
    const blobs = await git(
      folder,
      ['cat-file', '--batch-check=%(objecttype) %(objectname) %(objectsize)'],
      names.join('\n'),
    )
    const found = blobs.split('\n')
    return commits.flatMap(([, sha = '', date = '', title], index) => {
      const [, blob, size] = /^blob (\w+) (\d+)$/.exec(found[index] ?? '') ?? []
      if (!blob) return [] // the commit has removed the file
      return [
        {
          sha,
          title: title || sha.slice(0, 8),
          date: new Date(date).toISOString(),
          blob,
          isTooLarge: Number(size) > constants.MAX_STRING_LENGTH,
        },
      ]
    })
  } catch {
    return []
  }
}

/** On a Mac without developer tools, merely asking Git makes the system offer them, again and again. */
const isInRepository = (folder: string): boolean =>
  existsSync(join(folder, '.git')) || (dirname(folder) !== folder && isInRepository(dirname(folder)))
