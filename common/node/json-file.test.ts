import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { readJsonFile, replaceFile } from './json-file.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'json-file-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('replaces a file with its rights, and leaves nothing beside it', () => {
  const file = join(folder, 'new', 'daemon.json')
  replaceFile(file, '{"token":"first"}')
  replaceFile(file, '{"token":"second"}', 0o600)
  expect(readJsonFile(file)).toEqual({ token: 'second' })
  expect(statSync(file).mode & 0o777).toBe(process.platform === 'win32' ? 0o666 : 0o600)
  expect(readdirSync(join(folder, 'new'))).toEqual(['daemon.json'])
})

test('a failure keeps what was there', () => {
  mkdirSync(join(folder, 'taken', 'inner'), { recursive: true })
  expect(() => replaceFile(join(folder, 'taken'), 'text')).toThrow(/EISDIR|EPERM/)
  expect(readdirSync(folder)).toEqual(['taken'])
})

test('a missing file and one that is not JSON read as null', () => {
  replaceFile(join(folder, 'notes.json'), '{"half":')
  expect(readFileSync(join(folder, 'notes.json'), 'utf8')).toBe('{"half":')
  expect(readJsonFile(join(folder, 'notes.json'))).toBeNull()
  expect(readJsonFile(join(folder, 'missing.json'))).toBeNull()
})
