import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startBrowser } from './browser.ts'

test('the browser starts though its colours can’t be stored', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvenix-browser-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const profile = join(folder, 'in the way')
  writeFileSync(profile, '')
  const problem = vi.spyOn(console, 'error').mockReturnValue()
  const { page } = startBrowser(
    { program: process.execPath, profile, windowClass: '', features: [], themeSource: 'dark' },
    { width: 1440, height: 920, pageUrl: 'file:///page.html' },
  )
  expect(problem).toHaveBeenCalledOnce()
  expect(await page).toBeNull() // Node shows none
})
