/*
 * Checks where the user data lives and what survives there: the folder named on the command line,
 * the move from an earlier release's folder, and the desktop preferences. Tests that touch the
 * disk work in a temporary folder made anew for each. The earlier folders are siblings of the
 * current one, so both sit side by side in it.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { localAuthAllowed, localAuthEnabled, readDesktopPrefs, writeDesktopPrefs } from './preferences.ts'
import { explicitUserDataDir, migrateLegacyUserData } from './user-data.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvenix-data-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test.for<[string[], string | null]>([
  [['node', 'app', '--user-data-dir=/data'], '/data'],
  [['--userData', '/data', '--user-data-dir=/other'], '/data'],
  [['--userData', '--verbose', '--userData=/data'], '/data'],
  [['--user-data-dir=', '--userData=/data'], null],
  [['tallvine://open/acme/lamp'], null],
])('%j names the folder %s', ([argv, expected]) => {
  // '--verbose' starts with a dash and is no value, so the search goes on to the next option. An
  // empty '--user-data-dir=' ends it with null, although /data follows.
  expect(explicitUserDataDir(argv)).toBe(expected)
})

test('the data of an earlier release moves into an empty folder, and never over other data', () => {
  const current = join(folder, 'Tallvine')
  mkdirSync(current)
  mkdirSync(join(folder, 'Orvenix')) // empty: nothing to take over
  mkdirSync(join(folder, '@orvenix/desktop'), { recursive: true })
  writeFileSync(join(folder, '@orvenix/desktop/theme.json'), '{}')
  // 'Orvenix' is passed over as empty and 'Tallvine' as the target itself, which leaves the third
  // name.
  expect(migrateLegacyUserData(current)).toBe(join(folder, '@orvenix/desktop'))
  expect(readFileSync(join(current, 'theme.json'), 'utf8')).toBe('{}')

  rmSync(current, { recursive: true })
  writeFileSync(join(folder, 'Orvenix/core.json'), '{}')
  // Makes 'Orvenix' the core service's own folder, which must stay put although it holds data.
  vi.stubEnv('ORVENIX_HOME', join(folder, 'Orvenix'))
  expect(migrateLegacyUserData(current)).toBeNull()
  mkdirSync(current)
  // With data of its own, the target ends the migration before any other folder is looked at.
  writeFileSync(join(current, 'theme.json'), '{}')
  writeFileSync(join(folder, 'Orvenix/theme.json'), 'older')
  expect(migrateLegacyUserData(current)).toBeNull()
  expect(existsSync(join(folder, 'Orvenix'))).toBe(true)
})

test.runIf(process.platform === 'linux')(
  '“Orvenix” is taken over where the core service’s “orvenix” is another',
  () => {
    vi.stubEnv('ORVENIX_HOME', join(folder, 'orvenix'))
    // Needs a file system that tells capitals apart; elsewhere the second `mkdirSync` would fail
    // because the folder exists.
    for (const name of ['orvenix', 'Orvenix']) mkdirSync(join(folder, name))
    writeFileSync(join(folder, 'Orvenix/theme.json'), '{}')
    expect(migrateLegacyUserData(join(folder, 'Tallvine'))).toBe(join(folder, 'Orvenix'))
  },
)

test('changing a preference keeps the others, and damaged preferences read as none', () => {
  const file = join(folder, 'desktop-prefs.json')
  writeFileSync(file, '{"errorReporting":false,"fromTheFuture":[1]}')
  writeDesktopPrefs(folder, { localAuth: true })
  // Reading leaves out the unknown `fromTheFuture`, while the file below still has it.
  expect(readDesktopPrefs(folder)).toEqual({ errorReporting: false, localAuth: true })
  expect(readFileSync(file, 'utf8')).toBe(
    '{\n  "errorReporting": false,\n  "fromTheFuture": [\n    1\n  ],\n  "localAuth": true\n}',
  )
  writeFileSync(file, '{"errorReporting":fal')
  expect(readDesktopPrefs(folder)).toEqual({})
})

test('local sign-in that was once on stays allowed in an installed application', () => {
  vi.stubEnv('ORVENIX_HOME', join(folder, 'home'))
  expect(localAuthEnabled(folder, false)).toBe(false)
  expect([localAuthAllowed(true), localAuthAllowed(false)]).toEqual([false, true])
  // The order matters: asking with true leaves a lasting mark, so the question answered with false
  // above now gives true.
  expect(localAuthEnabled(folder, true)).toBe(true)
  expect(localAuthAllowed(true)).toBe(true)
})
