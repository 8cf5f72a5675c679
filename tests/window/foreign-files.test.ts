/*
 * Checks that an agent's text gives no way to open local files. A script named xdg-open, placed
 * first on the PATH, notes each address it is told to open, so its list shows what has left the
 * application.
 */
import { chmod, mkdir, readFile, stat, writeFile } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import { expect } from 'vitest'
import { openTimer, say, test } from './window.ts'

/** Every one of these would be a file, since the page itself is one. */
const TEXT = `
[one](/tmp/run.desktop) [two](//server/share/run.exe) [three](../../run.sh) ![four](//server/share/logo.png) note[^1]
[site](https://example.com/)

[^1]: The end.`

test("no text of an agent opens a file outside the project, and no other user reads the core's", async ({
  desktop,
}) => {
  const { folder } = desktop
  const opened = join(folder, 'opened')
  const programs = join(folder, 'programs')
  await mkdir(programs)
  await writeFile(join(programs, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${opened}'\n`)
  await chmod(join(programs, 'xdg-open'), 0o755)
  desktop.start({ env: { PATH: programs + delimiter + process.env['PATH'] } })
  const page = await desktop.page()

  await openTimer(page)
  await say(page, `rehearse ${JSON.stringify([{ say: TEXT }])}`)
  const answer = page.getByRole('region', { name: 'Conversation' }).locator('.zq-prose').last()
  await answer.getByText('The end.').waitFor()
  expect(await answer.getByRole('link').allTextContents()).toEqual(['site'])
  expect(await answer.locator('img').count()).toBe(0)

  // The file address is tried first. As the script appends, a call for it would stand above the
  // web address and break the exact match.
  await page.evaluate(() => window.open('file:///tmp/run.desktop'))
  await answer.getByRole('link').click()
  await expect.poll(() => readFile(opened, 'utf8').catch(() => '')).toBe('https://example.com/\n')
  // The mask keeps the rights of group and others; zero means that they have none.
  expect((await stat(join(folder, 'home'))).mode & 0o77).toBe(0)
})
