import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/** A commit that has changed a file. */
export interface FileCommit {
  sha: string
  title: string
  date: string
  /** Git's name for the file as it was then: the same one for the same bytes. */
  blob: string
}

const LARGEST_FILE = 128 * 1024 * 1024

/**
 * Git's own settings of a repository can name programs to run. None of the commands here asks for one, but to fetch what a
 * partial clone lacks: so no way of fetching is allowed.
 */
const ENVIRONMENT = { GIT_ALLOW_PROTOCOL: 'none', GIT_TERMINAL_PROMPT: '0', LC_ALL: 'C' }

async function git(folder: string, args: string[], input = ''): Promise<Buffer> {
  const run = promisify(execFile)('git', args, {
    cwd: folder,
    env: { ...process.env, ...ENVIRONMENT },
    encoding: 'buffer',
    maxBuffer: LARGEST_FILE,
  })
  run.child.stdin?.on('error', () => {}) // it has ended already, and says why
  run.child.stdin?.end(input)
  return (await run).stdout
}

/** The latest commits that have changed a file, up to `last`, the newest first; none without Git or a repository. */
export async function commitsOf(folder: string, path: string, most: number, last = 'HEAD'): Promise<FileCommit[]> {
  try {
    const format = '--format=%cI%x00%s'
    const list = await git(folder, ['rev-list', `--max-count=${most}`, format, last, '--', `./${path}`])
    const commits = [...list.toString().matchAll(/^commit (\w+)\n(.*)\0(.*)$/gm)]
    const names = commits.map(([, sha]) => `${sha}:./${path}`)
    const blobs = await git(folder, ['cat-file', '--batch-check=%(objecttype) %(objectname)'], names.join('\n'))
    const found = blobs.toString().split('\n')
    return commits.flatMap(([, sha = '', date = '', title], index) => {
      const blob = /^blob (\w+)$/.exec(found[index] ?? '')?.[1]
      if (!blob) return [] // the commit has removed the file
      return [{ sha, title: title || sha.slice(0, 8), date: new Date(date).toISOString(), blob }]
    })
  } catch {
    return []
  }
}

export const readBlob = (folder: string, blob: string): Promise<Buffer> => git(folder, ['cat-file', 'blob', blob])
