import { realpath, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { isOnlyShown } from '@orvenix/common/shown-files'
import type { Shell } from './shell/shell.ts'

/**
 * What to open when the page asks for a path: files that are only shown and folders themselves, of anything else the folder
 * in which it lies. Projects come from strangers, and the system runs a program that it is asked to open.
 */
export async function openablePath(path: string, platform: NodeJS.Platform = process.platform): Promise<string> {
  // A link may bear a harmless name.
  const file = await realpath(path)
  if ((await stat(file)).isFile() && isOnlyShown(path) && isOnlyShown(file)) return file
  let folder = (await stat(file)).isDirectory() ? file : dirname(file)
  // A Mac takes folders with an ending for programs, such as "Guide.app".
  while (platform === 'darwin' && /\.[a-z]\w*\/?$/i.test(folder)) folder = dirname(folder)
  return folder
}

/** Opens a file of our own, or its folder where the system has no program for it. Gives an empty text, or why that is so. */
export async function openOrShow(shell: Pick<Shell, 'openPath'>, file: string): Promise<string> {
  const failure = await shell.openPath(file)
  if (failure) await shell.openPath(dirname(file))
  return failure
}
