import { execFile } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { Refusal } from '../base/refusal.ts'
import { type AdoptedFolder, adoptFolder, boardsOf } from './adopt-board.ts'
import { moveFolder, type Projects } from './projects.ts'

export interface RepositoryImport {
  url: string
  name: string
  parentDirectory?: string
}

/** Clones a public repository into a new project. Nothing is left of an import that fails or is given up. */
export async function importRepository(
  { home, projects }: { home: string; projects: Projects },
  { url: typed, name, parentDirectory }: RepositoryImport,
  signal: AbortSignal,
): Promise<AdoptedFolder> {
  // A public repository asks for no password, and Git would keep one in the project, where everybody can read it.
  const url = typed.replace(/^https:\/\/[^/?#]*@/, 'https://')
  // Git's other kinds of address can start programs and read files of this computer.
  if (!/^https:\/\/[^\s]+$/.test(url)) throw new Refusal(400, 'invalid_args', 'Use the https address of a repository.')
  const { path, exists } = await projects.destination(name, parentDirectory)
  if (exists) throw new Refusal(409, 'folder_exists', `${path} already exists.`)
  const clone = join(home, 'imports', randomUUID())
  try {
    // Windows limits the length of paths, and a copy in the application's data has a long one already.
    await promisify(execFile)('git', ['-c', 'core.longpaths=true', 'clone', '--quiet', '--', url, clone], {
      signal,
      env: { ...process.env, GIT_TERMINAL_PROMPT: '0', GIT_ASKPASS: '', LC_ALL: 'C' }, // nobody is asked for a password
    })
    signal.throwIfAborted()
    await moveFolder(clone, path)
  } catch (error) {
    const { syscall, stderr } = error as { syscall?: string; stderr?: string }
    if (syscall === 'spawn git') throw new Refusal(501, 'git_missing', 'Git is not installed.')
    const reason = stderr?.trim() || String(error)
    throw new Refusal(502, 'clone_failed', `could not clone ${url}: ${reason}`)
  } finally {
    await rm(clone, { recursive: true, force: true })
  }
  try {
    const known = await projects.at(path) // a repository that is a project already stays as its people have saved it
    const adopted = known ? await boardsOf(known) : await adoptFolder(projects, path, name)
    if (!signal.aborted) return adopted
    projects.remove(adopted.project)
    throw new Refusal(409, 'import_canceled', 'The import was canceled.')
  } catch (error) {
    await rm(path, { recursive: true, force: true })
    throw error
  }
}
