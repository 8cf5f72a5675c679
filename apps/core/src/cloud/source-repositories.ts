import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { readAssembly } from '../projects/boards.ts'
import type { ReadableProject } from '../projects/project.ts'
import { git } from '../revisions/git.ts'

/** The addresses of the repositories that the project and its boards come from. */
export async function sourceRepositories(project: ReadableProject): Promise<string[]> {
  const { assembly } = await readAssembly(project)
  const named = (assembly?.sources ?? []).map(({ provenance }) => provenance?.repository)
  // Above the project there may be a repository that has nothing to do with it.
  const own = existsSync(join(project.folder, '.git'))
    ? await git(project.folder, ['config', '--get', 'remote.origin.url']).catch(() => '')
    : ''
  const addresses = [own.trim(), ...named].flatMap((address) => publicAddress(address) ?? [])
  return [...new Set(addresses)]
}

/** Without a name or password that may stand in it. Places on somebody's disk are of no use to others. */
function publicAddress(address = ''): string | undefined {
  if (!/^https?:\/\//.test(address) || !URL.canParse(address)) return undefined
  const { origin, pathname } = new URL(address)
  return origin + pathname
}
