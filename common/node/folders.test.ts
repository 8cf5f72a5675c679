import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { resolveCoreHome, resolveProjectsDirectory } from './folders.ts'

test.each<[NodeJS.Platform, NodeJS.ProcessEnv, string]>([
  ['linux', { HOME: '/home/ada' }, '/home/ada/.config/orvenix'],
  ['linux', { HOME: '/home/ada', XDG_CONFIG_HOME: '/data' }, '/data/orvenix'],
  ['darwin', { HOME: '/Users/ada' }, '/Users/ada/Library/Application Support/orvenix'],
  ['win32', { HOME: 'C:\\Users\\ada' }, 'C:\\Users\\ada\\AppData\\Roaming\\orvenix'],
  ['win32', { APPDATA: 'D:\\Data' }, 'D:\\Data\\orvenix'],
  ['linux', { HOME: '/home/ada', ORVENIX_HOME: '/elsewhere' }, '/elsewhere'],
  ['linux', { HOME: '/home/ada', ORVENIX_HOME: ' ' }, '/home/ada/.config/orvenix'],
])('the core home on %s with %j', (platform, env, folder) => {
  expect(resolveCoreHome(env, platform)).toBe(folder)
})

let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'folders-'))
})
afterEach(() => rmSync(home, { recursive: true }))

function makeCheckout(name: string) {
  mkdirSync(join(home, name, 'apps', 'core'), { recursive: true })
  mkdirSync(join(home, name, 'apps', 'desktop'))
  writeFileSync(join(home, name, 'package.json'), '{"name":"orvenix"}')
}

test('projects are never kept in a checkout of the source', () => {
  expect(resolveProjectsDirectory({ ORVENIX_PROJECTS_DIR: ' /projects ' }, home)).toBe('/projects')
  mkdirSync(join(home, 'Orvenix'))
  expect(resolveProjectsDirectory({}, home)).toMatch(/[/\\]orvenix$/i) // some disks don't tell letter cases apart
  makeCheckout('Orvenix')
  expect(resolveProjectsDirectory({}, home)).toBe(join(home, 'Orvenix Projects'))
  makeCheckout('Orvenix Projects')
  expect(() => resolveProjectsDirectory({}, home)).toThrow('Set ORVENIX_PROJECTS_DIR')
})
