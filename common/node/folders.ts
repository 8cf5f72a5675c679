import { statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, posix, win32 } from 'node:path'
import { record } from '../record.ts'
import { readJsonFile } from './json-file.ts'

const PROD_CORE_HOME_DIR = 'orvenix'

/** The folder in which the applications of this account keep their data. */
export function platformAppDataDir(env: NodeJS.ProcessEnv, platform: NodeJS.Platform = 'linux'): string {
  const home = env['HOME'] || homedir()
  if (platform === 'darwin') return posix.join(home, 'Library', 'Application Support')
  if (platform === 'win32') return env['APPDATA'] || win32.join(home, 'AppData', 'Roaming')
  return env['XDG_CONFIG_HOME'] || posix.join(home, '.config')
}

/** The core service's folder: `ORVENIX_HOME`, else the folder of this name among the applications' data. */
export function resolveCoreHome(
  env: NodeJS.ProcessEnv,
  platform: NodeJS.Platform = 'linux',
  folderName = PROD_CORE_HOME_DIR,
): string {
  if (env['ORVENIX_HOME']?.trim()) return env['ORVENIX_HOME']
  return (platform === 'win32' ? win32 : posix).join(platformAppDataDir(env, platform), folderName)
}

/** The core service's folder in this process's environment, which names another one in the development profile. */
export const coreHome = (): string => resolveCoreHome(process.env, process.platform)

/** The folder that holds the user's projects. It may not exist yet. */
export function resolveProjectsDirectory(env: NodeJS.ProcessEnv = process.env, home: string = homedir()): string {
  const chosen = env['ORVENIX_PROJECTS_DIR']?.trim()
  if (chosen) return chosen
  const existing = ['orvenix', 'Orvenix'].map((name) => join(home, name))
  const projects = existing.find((folder) => isFolder(folder) && !isSourceCheckout(folder))
  if (projects) return projects
  const standard = join(home, 'Orvenix Projects')
  if (isSourceCheckout(standard)) {
    throw new Error(
      'The default projects directory is a Orvenix source checkout. Set ORVENIX_PROJECTS_DIR to your projects folder.',
    )
  }
  return standard
}

/** Whether the folder holds this application's source. Projects saved into it would end up among the code. */
export function isSourceCheckout(folder: string): boolean {
  return (
    record(readJsonFile(join(folder, 'package.json')))?.['name'] === 'orvenix' &&
    isFolder(join(folder, 'apps', 'core')) &&
    isFolder(join(folder, 'apps', 'desktop'))
  )
}

function isFolder(path: string): boolean {
  try {
    return statSync(path).isDirectory()
  } catch {
    return false
  }
}
