/*
 * Checks how a run chooses its profile, name, folders and runtime id, and which languages it hands
 * to the core service. The functions get plain objects for environment and shell, so the tests can
 * read back what was written into them.
 */
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { adoptRuntimeId, applyDesktopIdentity, systemLocaleEnv, useDevProfile } from './identity.ts'

// Each row holds the variable, whether the application is packaged, and the expected profile.
// 'TRUE' and ' 1' aren't recognised, so there the packaging decides.
test.for<[string | undefined, boolean, boolean]>([
  ['1', true, true],
  ['false', false, false],
  ['TRUE', true, false],
  [' 1', false, true],
  [undefined, true, false],
  [undefined, false, true],
])('ORVENIX_DEV_PROFILE "%s", packaged %s: development profile %s', ([value, packaged, expected]) => {
  expect(useDevProfile({ ORVENIX_DEV_PROFILE: value }, packaged)).toBe(expected)
})

test('a development run gets names and folders of its own, unless the user names the folder', () => {
  const setIdentity = vi.fn<(identity: object) => void>()
  const shell = { packaged: false, appDataDir: () => '/data', setIdentity }
  // A blank ORVENIX_HOME counts as none, so the development folder under HOME is expected below.
  const env: NodeJS.ProcessEnv = { HOME: '/home/anna', ORVENIX_HOME: '  ' }
  expect(applyDesktopIdentity(shell, { env, platform: 'linux', argv: [] }).productName).toBe('Tallvine Dev')
  expect(setIdentity).toHaveBeenLastCalledWith({
    name: 'Tallvine Dev',
    userDataDir: join('/data', 'Tallvine Dev'),
    appUserModelId: 'com.quillhaven.orvenix.dev',
    desktopName: 'tallvine-dev.desktop',
    windowClass: 'tallvine-dev',
  })
  expect(env['ORVENIX_HOME']).toBe('/home/anna/.config/orvenix-dev')

  applyDesktopIdentity(shell, { env, platform: 'linux', argv: ['--userData', '/elsewhere'] })
  // `expect.anything()` doesn't match undefined, so this fails as soon as the call names a folder.
  expect(setIdentity).toHaveBeenLastCalledWith(expect.not.objectContaining({ userDataDir: expect.anything() }))
})

test('a run keeps the identity that it was given, without blanks', () => {
  const env = { ORVENIX_RUNTIME_ID: ' given-by-a-test ' }
  expect(adoptRuntimeId(env)).toBe('given-by-a-test')
  // The trimmed id is written back, so child processes see the same one that the host uses.
  expect(env).toEqual({ ORVENIX_RUNTIME_ID: 'given-by-a-test', ORVENIX_DESKTOP_PID: String(process.pid) })
})

test('the languages reach the core service once each', () => {
  // 'en-US' comes twice and must stay once; 'a,b' is dropped because the comma separates the
  // entries of the list.
  const locales = () => ({ system: 'en-US', preferred: ['en-US', ' de-DE ', 'a,b', ''] })
  expect(systemLocaleEnv({ locales })).toEqual({ ORVENIX_SYSTEM_LOCALES: 'en-US,de-DE' })
  expect(systemLocaleEnv({ locales: () => ({ system: '', preferred: [] }) })).toEqual({})
})
