/*
 * Checks how `chooseFolder` treats a typed path when no dialog program can be run: it is taken
 * from the home folder, a file stands for its folder, and a missing folder is made only after a
 * second question.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { chooseFolder } from './dialogs.ts'

test('a typed folder is found below ~, and a new one is made only when the user wants it', async () => {
  const home = mkdtempSync(join(tmpdir(), 'orvenix-dialogs-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  // An empty PATH folder makes every dialog program fail as not found, and `homedir()` now gives
  // the temporary folder.
  for (const name of ['PATH', 'HOME', 'USERPROFILE']) vi.stubEnv(name, home) // where the system has no dialog
  onTestFinished(() => void vi.unstubAllEnvs())
  mkdirSync(join(home, 'boards'))
  // Only the question for the path brings a text, so the other branch answers whether to create
  // the folder; 0 cancels.
  const choose = (path: string, create = 0) =>
    chooseFolder('Choose', async ({ text }) => (text ? { button: 1, text: path } : { button: create, text: '' }))

  expect(await choose('~/boards')).toBe(join(home, 'boards'))
  writeFileSync(join(home, 'boards/lamp.kicad_pcb'), '')
  expect(await choose('~/boards/lamp.kicad_pcb')).toBe(join(home, 'boards'))
  expect(await choose('~/baords')).toBeNull()
  expect(existsSync(join(home, 'baords'))).toBe(false)
  expect(await choose('new/lamp', 1)).toBe(join(home, 'new/lamp'))
  expect(existsSync(join(home, 'new/lamp'))).toBe(true)
})
