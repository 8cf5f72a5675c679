import { existsSync, readdirSync, renameSync, rmdirSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { coreHome } from '@orvenix/common/node/folders'

/** What the user-data folder was called in earlier releases. */
const EARLIER_NAMES = ['Orvenix', 'Tallvine', join('@orvenix', 'desktop')]

/** The user-data folder that the command line names. */
export function explicitUserDataDir(argv: readonly string[] = process.argv): string | null {
  for (const [index, arg] of argv.entries()) {
    if (arg === '--user-data-dir' || arg === '--userData') {
      const next = argv[index + 1]
      if (next !== undefined && !next.startsWith('-')) return next
    }
    const joined = /^--(?:user-data-dir|userData)=(.*)$/s.exec(arg)
    if (joined) return joined[1] || null
  }
  return null
}

/** Whether nothing is lost when another folder takes this one's place. */
export function isVacantUserData(folder: string): boolean {
  try {
    return readdirSync(folder).length === 0
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ENOENT'
  }
}

/** Some systems don't tell "Orvenix" from "orvenix", the core service's folder. To others these are two. */
function isSameFolder(a: string, b: string): boolean {
  const [one, other] = [a, b].map((folder) => statSync(folder, { bigint: true, throwIfNoEntry: false }))
  return one !== undefined && one.dev === other?.dev && one.ino === other.ino
}

/** Takes over the data of an earlier release, whose folder had another name. Gives the folder that was moved. */
export function migrateLegacyUserData(userDataDir: string): string | null {
  if (!isVacantUserData(userDataDir)) return null
  const earlier = EARLIER_NAMES.map((name) => join(dirname(userDataDir), name)).find(
    (folder) => !isSameFolder(folder, userDataDir) && !isSameFolder(folder, coreHome()) && !isVacantUserData(folder),
  )
  if (!earlier) return null
  try {
    if (existsSync(userDataDir)) rmdirSync(userDataDir)
    renameSync(earlier, userDataDir)
    return earlier
  } catch (error) {
    console.warn(`[main] could not migrate ${earlier} -> ${userDataDir}:`, error)
    return null
  }
}
