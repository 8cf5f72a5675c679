/*
 * Checks with real files, links and folders which paths are opened themselves and which only as
 * their folder, and that a file without a program leads to its folder.
 */
import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openablePath, openOrShow } from './openable-path.ts'

test('opens what is only shown, and of everything else the folder', async () => {
  // The temporary folder may itself lie behind a link. `openablePath` gives resolved paths, so the
  // expected ones must be resolved too.
  const project = await realpath(await mkdtemp(join(tmpdir(), 'orvenix-open-')))
  onTestFinished(() => rm(project, { recursive: true, maxRetries: 5 }))
  const programs = ['exe', 'bat', 'cmd', 'jar', 'lnk', 'js', 'sh', 'desktop', 'command', 'html', 'py', 'xlsm']
  // 'run' has no ending at all, and 'a.pdf.exe' has a harmless one only in the middle.
  const names = ['board.kicad_pcb', 'Report.PDF', 'run', 'a.pdf.exe', ...programs.map((ending) => `guide.${ending}`)]
  for (const name of names) await writeFile(join(project, name), '')
  const links = process.platform === 'win32' ? [] : ['guide.pdf'] // Windows lets only administrators make links
  // The link looks like a document but leads to a script, so its target has to decide.
  for (const link of links) await symlink(join(project, 'guide.sh'), join(project, link))
  await mkdir(join(project, 'Guide.app/Contents.d'), { recursive: true })
  const opened = (name: string, platform?: NodeJS.Platform) => openablePath(join(project, name), platform)

  for (const name of ['board.kicad_pcb', 'Report.PDF']) expect(await opened(name)).toBe(join(project, name))
  // `slice(2)` leaves out the two files that may be opened; the empty name is the project folder
  // itself. Comparing pairs puts the name into the message of a failure.
  for (const name of [...names.slice(2), ...links, '']) expect([name, await opened(name)]).toEqual([name, project])
  expect(await opened('Guide.app', 'linux')).toBe(join(project, 'Guide.app'))
  // On a Mac both `Contents.d` and `Guide.app` have an ending, so the search climbs two folders
  // up.
  expect(await opened('Guide.app/Contents.d', 'darwin')).toBe(project)
})

test('of a file that no program opens, the folder is shown', async () => {
  const opened: string[] = []
  const openPath = async (path: string) => {
    if (path.endsWith('.log')) return 'No program could open it.'
    opened.push(path)
    return ''
  }
  const folder = join(tmpdir(), 'logs')
  expect(await openOrShow({ openPath }, join(folder, 'core.log'))).toBe('No program could open it.')
  expect(await openOrShow({ openPath }, join(folder, 'core.txt'))).toBe('')
  // The log failed, so its folder was opened in its place; the text file was opened directly.
  expect(opened).toEqual([folder, join(folder, 'core.txt')])
})
