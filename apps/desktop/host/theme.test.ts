/*
 * Runs the theme code against real temporary folders, so the cache file is truly written and
 * parsed. The table checks which theme, background and theme source follow from a cache and the
 * system's preference. The last test changes the theme through a fake shell, then looks at the
 * stored choice and at the colours its window received.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { Shell, ShellWindow, ThemeSource } from './shell/shell.ts'
import { resolveWindowTheme, setTheme, titleBarOverlayFor } from './theme.ts'

/**
 * Without a text the folder stays empty, as on a first start.
 */
const folderWith = (cache?: string): string => {
  const folder = mkdtempSync(join(tmpdir(), 'orvenix-theme-'))
  if (cache !== undefined) writeFileSync(join(folder, 'theme.json'), cache)
  return folder
}

test.each<[string, string | undefined, boolean, string, string, ThemeSource]>([
  ['a chosen theme wins over the system', '{"themeId":"plain-light"}', true, 'plain-light', '#f4f6f8', 'light'],
  ['no choice follows the system', '{"themeId":null}', true, 'tallvine-dark', '#191d1a', 'system'],
  ['an unknown theme follows the system', '{"themeId":"neon-dark"}', false, 'tallvine-light', '#f7f8f5', 'system'],
  ['a damaged cache follows the system', '{"themeId":"pla', false, 'tallvine-light', '#f7f8f5', 'system'],
  ['so does a first start', undefined, true, 'tallvine-dark', '#191d1a', 'system'],
])('%s', (_case, cache, prefersDark, themeId, backgroundColor, themeSource) => {
  expect(resolveWindowTheme(folderWith(cache), prefersDark)).toEqual({ themeId, backgroundColor, themeSource })
})

test('a change recolours the windows and is kept; following the system again asks the system anew', () => {
  const folder = folderWith()
  const setColors = vi.fn<ShellWindow['setColors']>()
  let source: ThemeSource = 'system'
  const shell = {
    userDataDir: () => folder,
    windows: () => [{ setColors } as Partial<ShellWindow>],
    // A light source hides the dark system, so `setTheme` has to set the source before it asks.
    // The other way round, `null` after plain-light would still get false here and resolve to the
    // light theme.
    prefersDark: () => source !== 'light', // a dark system
    setThemeSource: (chosen: ThemeSource) => {
      source = chosen
    },
  } as Shell
  const cached = () => readFileSync(join(folder, 'theme.json'), 'utf8')

  setTheme(shell, 'plain-light')
  expect([source, cached()]).toEqual(['light', '{"themeId":"plain-light"}\n'])
  // An unknown name returns before anything is written or sent, hence just two calls of
  // `setColors` below.
  setTheme(shell, 'neon-dark')
  setTheme(shell, null)
  expect([source, cached()]).toEqual(['system', '{"themeId":null}\n'])
  expect(setColors.mock.calls).toEqual([
    ['#f4f6f8', titleBarOverlayFor('plain-light')],
    ['#191d1a', { color: '#00000000', symbolColor: '#eef3e9', height: 47 }],
  ])
})
