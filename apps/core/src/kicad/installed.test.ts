import { mkdtemp, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { writeProgram } from '../../../../tests/program.ts'
import { advance } from '../base/clock.ts'
import { findKicad, kicadPlaces, savedBy } from './installed.ts'

test('looks where the installers of each system put KiCad', () => {
  const list = (folder: string) =>
    folder.endsWith('KiCad') ? ['9.0', '10.0'] : folder === '/Applications' ? ['Safari.app', 'KiCad', 'KiCad 8'] : []
  const windows = { ProgramFiles: 'C:\\Program Files', LOCALAPPDATA: 'C:\\Users\\ann\\AppData\\Local' }
  expect(kicadPlaces('win32', windows, '', list)).toEqual([
    'kicad-cli.exe',
    'C:\\Program Files\\KiCad\\9.0\\bin\\kicad-cli.exe',
    'C:\\Program Files\\KiCad\\10.0\\bin\\kicad-cli.exe',
    'C:\\Users\\ann\\AppData\\Local\\Programs\\KiCad\\9.0\\bin\\kicad-cli.exe',
    'C:\\Users\\ann\\AppData\\Local\\Programs\\KiCad\\10.0\\bin\\kicad-cli.exe',
  ])
  expect(kicadPlaces('darwin', {}, '/Users/ann', list)).toEqual([
    'kicad-cli',
    '/Applications/KiCad/KiCad.app/Contents/MacOS/kicad-cli',
    '/Applications/KiCad 8/KiCad.app/Contents/MacOS/kicad-cli',
  ])
  expect(kicadPlaces('linux', {}, '/home/ann', list)).toEqual([
    'kicad-cli',
    '/usr/bin/kicad-cli',
    '/usr/local/bin/kicad-cli',
    '/var/lib/flatpak/exports/bin/org.kicad.KiCad',
    '/home/ann/.local/share/flatpak/exports/bin/org.kicad.KiCad',
  ])
})

test('takes no other KiCad than the one that the environment names', () => {
  expect(kicadPlaces('linux', { KICAD_CLI: '/opt/kicad-cli' }, '/home/ann', () => [])).toEqual(['/opt/kicad-cli'])
  expect(kicadPlaces('linux', { KICAD_CLI: '' }, '/home/ann', () => [])).toEqual([])
})

test('reads which KiCad has saved a board', () => {
  expect(savedBy('(kicad_pcb\n\t(version 20260206)\n\t(generator "pcbnew")\n\t(generator_version "10.0")')).toBe(10)
  expect(savedBy('(kicad_pcb (version 20211014) (generator pcbnew)')).toBeUndefined()
})

test('a KiCad that has failed once is asked again', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'kicad-'))
  const program = await writeProgram(
    folder,
    'kicad-cli',
    `if (require('node:fs').existsSync(${JSON.stringify(join(folder, 'awake'))})) console.log('9.0.2')
    else process.exit(1)`,
  )
  expect(await findKicad(program)).toBeUndefined()
  await writeFile(join(folder, 'awake'), '')
  advance(10_000)
  await vi.waitFor(async () => expect(await findKicad(program)).toMatchObject({ version: '9.0.2' }))
})
