/*
 * Takes the two ways to a new project, a described idea and an import from GitHub, and checks for
 * each that a board file lands in the project's folder. The import needs no network: a repository
 * is made in the test's folder first, and Git is told to read that one instead of the public
 * address.
 */
import { execFileSync } from 'node:child_process'
import { mkdir, readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, vi } from 'vitest'
import { say, test } from './window.ts'

test('an idea becomes a project with a board, and a repository another one', async ({ desktop }) => {
  const repository = join(desktop.folder, 'repository')
  // Two boards of the same name in different folders make the import ask which one is meant.
  for (const version of ['V1', 'V2']) {
    await mkdir(join(repository, version), { recursive: true })
    await writeFile(join(repository, version, 'timer.kicad_pcb'), `(kicad_pcb (title_block (title "${version}")))`)
  }
  // The identity is given with the command, so the commit works on machines where Git has none
  // configured.
  const author = ['-c', 'user.name=Mira', '-c', 'user.email=mira@example.com']
  for (const args of [
    ['init', '--quiet'],
    ['add', '.'],
    [...author, 'commit', '--quiet', '--message', 'Timer'],
  ]) {
    execFileSync('git', ['-C', repository, ...args])
  }
  const url = 'https://github.com/mira/timer'
  // Git reads these variables as one extra setting. With insteadOf, an address that begins with
  // the GitHub URL gets that part replaced by the repository's path.
  desktop.start({
    env: {
      GIT_CONFIG_COUNT: '1',
      GIT_CONFIG_KEY_0: `url.${repository}/.insteadOf`,
      GIT_CONFIG_VALUE_0: url,
    },
  })
  const page = await desktop.page()

  await say(page, 'Build me a lamp')
  await page.getByRole('textbox', { name: 'Project name' }).fill('Lamp')
  await page.getByRole('button', { name: 'Create project & generate' }).click()
  await page.getByRole('paragraph').filter({ hasText: 'add a board 50 by 30' }).waitFor()
  await say(page, 'add a board 50 by 30')
  const projects = join(desktop.folder, 'projects')
  // readdir fails as long as the folder doesn't exist; waitFor takes that as a reason to try
  // again.
  await vi.waitFor(async () => expect(await readdir(join(projects, 'Lamp'))).toContain('board.kicad_pcb'))

  await page.getByRole('button', { name: 'Home', exact: true }).click()
  await page.getByTestId('close-project').click()
  await page.getByRole('button', { name: 'Import from GitHub' }).click()
  await page.getByRole('textbox', { name: 'Public GitHub URL' }).fill(url)
  await page.getByRole('button', { name: 'Import project' }).click()
  await page.getByRole('option', { name: 'V2/timer.kicad_pcb' }).click()
  await page.getByRole('heading', { name: 'timer' }).waitFor()
  expect(await readdir(join(projects, 'timer'))).toContain('board.kicad_pcb')
})
