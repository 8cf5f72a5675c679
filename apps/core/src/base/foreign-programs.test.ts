/*
 * Runs both functions on a hand-made environment: only absolute folders stay in the search path,
 * and the ORVENIX_ variable is withheld.
 */
import { delimiter } from 'node:path'
import { expect, test } from 'vitest'
import { foreignEnvironment, keepProgramsOfProjectsOut } from './foreign-programs.ts'

test('takes no program from the folder in which another one works, and tells none the key', () => {
  const env = { PATH: ['', '/usr/bin', '.', 'node_modules/.bin', '/bin', ''].join(delimiter), ORVENIX_TOKEN: 'secret' }
  // This changes `env` in place, which the next call reads.
  keepProgramsOfProjectsOut(env)
  expect(foreignEnvironment(env)).toEqual({
    PATH: ['/usr/bin', '/bin'].join(delimiter),
    NoDefaultCurrentDirectoryInExePath: '1',
  })
})
