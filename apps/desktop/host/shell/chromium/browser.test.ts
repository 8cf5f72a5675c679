/*
 * Runs `startBrowser` against a small Node script and against Node itself, to see how it sorts the
 * pages reported to it and how it copes with a profile it can't write. The script goes by its
 * first argument: given flags, it reports three pages over pipe 4; given a link, it notes the link
 * in a file beside itself, which the first test reads.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { writeProgram } from '../../../../../tests/program.ts'
import { startBrowser } from './browser.ts'

/** A browser that the system gives a link, and whose page wants to open a window. It notes what it is to open itself. */
const BROWSER = `
const { appendFileSync, writeSync } = require('node:fs')
const pages = [
  { targetId: 'ours', url: 'file:///page.html' },
  { targetId: 'popup', url: 'https://tallvine.example/popup', openerId: 'ours' },
  { targetId: 'link', url: 'https://tallvine.example/link' },
]
const attached = (targetInfo) => JSON.stringify({ method: 'Target.attachedToTarget', params: { targetInfo } }) + '\\0'
if (process.argv[2].startsWith('https:')) appendFileSync(__dirname + '/opened', process.argv[2])
else writeSync(4, pages.map(attached).join(''))
`

test('links that the system gives to our browser open in the user’s own', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvenix-browser-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const program = await writeProgram(folder, 'browser', BROWSER)
  startBrowser(
    { program, profile: join(folder, 'profile'), windowClass: '', features: [], themeSource: 'system' },
    { width: 1440, height: 920, pageUrl: 'file:///page.html' },
  )
  const opened = () => readFileSync(join(folder, 'opened'), 'utf8')
  // Reading throws until the file exists, so `waitFor` tries again. The popup has an opener and is
  // only closed, so its address must not appear here.
  await vi.waitFor(() => expect(opened()).toBe('https://tallvine.example/link'))
})

test('the browser starts though its colours can’t be stored', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvenix-browser-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const profile = join(folder, 'in the way')
  // A file in place of the profile folder leaves nowhere to put `Default/Preferences`.
  writeFileSync(profile, '')
  const problem = vi.spyOn(console, 'error').mockReturnValue()
  const { page } = startBrowser(
    { program: process.execPath, profile, windowClass: '', features: [], themeSource: 'dark' },
    { width: 1440, height: 920, pageUrl: 'file:///page.html' },
  )
  // Preferences are written before the program is spawned, so the error is already noted when
  // `startBrowser` returns.
  expect(problem).toHaveBeenCalledOnce()
  expect(await page).toBeNull() // Node shows none
})
