import { constants } from 'node:buffer'
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { notYet } from '../base/refusal.ts'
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
  const commits = await listed(folder, most, last, [`./${path}`])
  if (commits.length === 0) return []
  const names = commits.map(({ sha }) => `${sha}:./${path}`).join('\n')
  const blobs = await git(folder, ['cat-file', '--batch-check=%(objecttype) %(objectname) %(objectsize)'], names)
  const found = blobs.split('\n')
  return commits.flatMap((commit, index) => {
    const [, blob, size] = /^blob (\w+) (\d+)$/.exec(found[index] ?? '') ?? []
    return blob ? [{ ...commit, blob, isTooLarge: isTooLarge(size) }] : [] // the commit has removed the file
  })
}

const isTooLarge = (size: string | undefined) => Number(size) > constants.MAX_STRING_LENGTH

export type Commit = Pick<FileCommit, 'sha' | 'title' | 'date'>

/** The latest commits that have changed a board or a schematic in a folder of the project or below, the newest first. */
export async function designCommits(folder: string, prefix: string, most: number): Promise<Commit[]> {
  const within = prefix.replace(/[*?[\]\\]/g, '\\$&')
  const files = ['kicad_pcb', 'kicad_sch'].map((ending) => `:(glob)${within}**/*.${ending}`)
  return listed(folder, most, 'HEAD', files)
}

async function listed(folder: string, most: number, last: string, paths: string[]): Promise<Commit[]> {
  if (!isInRepository(folder)) return []
  const list = await git(folder, ['rev-list', `--max-count=${most}`, '--format=%cI%x00%s', last, '--', ...paths]).catch(
    noneYet,
  )
  return [...list.matchAll(/^commit (\w+)\n(.*)\0(.*)$/gm)].map(([, sha = '', date = '', title]) => ({
    sha,
    title: title || sha.slice(0, 8),
    date: new Date(date).toISOString(),
  }))
}

/** For a name that stands for no commit. HEAD has none before the first. */
const NO_COMMIT = /bad revision|bad object [\da-f]{7}/

/** What else Git fails at is no empty history: it may not trust the folder of another user, or take too long. */
function noneYet({ code, stderr = '', killed }: NodeJS.ErrnoException & { stderr?: string; killed?: boolean }): string {
  if (code === 'ENOENT' || NO_COMMIT.test(stderr)) return ''
  const reason = killed
    ? 'it takes too long.'
    : stderr
        .replace(/^fatal: /, '')
        .replaceAll(/\s+/g, ' ')
        .trim()
  throw notYet('unreadable_commits', `Git can't read the commits: ${reason}`)
}

export interface CommittedFiles extends Commit {
  /** Git's names of the files of a design, by their paths in the project. */
  blobs: ReadonlyMap<string, string>
}

/** What KiCad reads of a design. */
const OF_DESIGN = /\.kicad_(?:pcb|sch|pro|wks)$/i

/** The designs in a folder as they were at a commit; undefined when there is no such commit. */
export async function committedFiles(folder: string, ref: string): Promise<CommittedFiles | undefined> {
  const [commit] = await listed(folder, 1, ref, [])
  if (!commit) return undefined
  // Links aren't followed: they could lead anywhere.
  const files = (await git(folder, ['ls-tree', '-r', '-l', '-z', commit.sha])).matchAll(
    /100\d+ blob (\w+) +(\d+)\t([^\0]+)\0/g,
  )
  const blobs = [...files].flatMap(([, blob = '', size, path = '']) =>
    OF_DESIGN.test(path) && !isTooLarge(size) ? [[path, blob] as const] : [],
  )
  return { ...commit, blobs: new Map(blobs) }
}

/** On a Mac without developer tools, merely asking Git makes the system offer them, again and again. */
const isInRepository = (folder: string): boolean =>
  existsSync(join(folder, '.git')) || (dirname(folder) !== folder && isInRepository(dirname(folder)))
