/*
 * Checks which stored texts yield a theme, and which theme a preference leads to.
 */
import { expect, test } from 'vitest'
import { parsePersistedThemeId, themeFromPreference } from './themes.ts'

// Text that can't be parsed, lacks a state or names an unknown theme must give null, not an error.
test.each([
  ['{"state":{"themeId":"plain-light"},"version":7}', 'plain-light'],
  ['{"state":{"themeId":"dark"},"version":7}', null],
  ['{"state":null}', null],
  ['null', null],
  ['not JSON', null],
  [null, null],
])('the theme stored as %s is %s', (text, theme) => {
  expect(parsePersistedThemeId(text)).toBe(theme)
})

// The system's wish counts only where the preference is neither 'dark' nor 'light'.
test.each([
  ['dark', false, 'tallvine-dark'],
  ['light', true, 'tallvine-light'],
  ['system', true, 'tallvine-dark'],
  [undefined, undefined, 'tallvine-light'],
])('preference %s on a system that prefers dark: %s', (preference, prefersDark, theme) => {
  expect(themeFromPreference(preference, prefersDark)).toBe(theme)
})
