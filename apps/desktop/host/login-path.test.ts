/*
 * Asks a real shell for its search path, and expects undefined instead of an error when the shell
 * doesn't exist.
 */
import { expect, test, vi } from 'vitest'
import { loginPath } from './login-path.ts'

test('the search path is that of a login shell, if there is one', async ({ skip }) => {
  skip(process.platform === 'win32', 'Windows gives all programs the same one')
  vi.stubEnv('ENV', '')
  expect(await loginPath('/bin/sh')).toMatch(/(^|:)\/usr\/bin(:|$)/)
  expect(await loginPath('/no/shell')).toBeUndefined()
})
