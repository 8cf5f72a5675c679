import { delimiter } from 'node:path'
import { searchFolders } from '@orvenix/common/node/programs'

/**
 * Programs are started in the folders of projects that somebody else has made. None of them may be taken from there: not
 * through an empty or relative entry of the search path, nor because Windows looks into that folder first.
 */
export function keepProgramsOfProjectsOut(env: NodeJS.ProcessEnv = process.env): void {
  env['PATH'] = searchFolders(env['PATH']).join(delimiter)
  env['NoDefaultCurrentDirectoryInExePath'] = '1'
}

/** What programs get to know that work with a project's files or by a model's orders: all but the key to this core service. */
export const foreignEnvironment = (env: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv =>
  Object.fromEntries(Object.entries(env).filter(([name]) => !name.startsWith('ORVENIX_')))
