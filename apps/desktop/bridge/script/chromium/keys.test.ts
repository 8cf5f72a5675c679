/*
 * Checks the two pure functions behind the menu keys: the name given to a pressed key, and which
 * names belong to the browser.
 */
import { expect, test } from 'vitest'
import { isBrowserCommand, pressedKeys } from './keys.ts'

// Each row gives the expected name, the event and the platform. The same Meta+K is a command on
// darwin but a plain K on linux.
test.each<[string, Partial<KeyboardEvent>, string]>([
  ['CmdOrCtrl+Shift+O', { key: 'O', code: 'KeyO', ctrlKey: true, shiftKey: true }, 'linux'],
  ['CmdOrCtrl+K', { key: 'k', code: 'KeyK', metaKey: true }, 'darwin'],
  ['K', { key: 'k', code: 'KeyK', metaKey: true }, 'linux'],
  ['CmdOrCtrl+K', { key: 'л', code: 'KeyK', ctrlKey: true }, 'linux'],
  ['CmdOrCtrl+Plus', { key: '+', code: 'Equal', ctrlKey: true, shiftKey: true }, 'linux'],
  ['CmdOrCtrl+,', { key: ',', code: 'Comma', ctrlKey: true }, 'win32'],
  ['Shift+F11', { key: 'F11', code: 'F11', shiftKey: true }, 'linux'],
])('%s', (name, event, platform) => {
  expect(pressedKeys(event as KeyboardEvent, platform)).toBe(name)
})

test('the browser’s own commands are kept away, but not the system’s', () => {
  const keptAway = (platform: string) =>
    ['T', 'Shift+N', 'C', 'Q', 'H'].filter((keys) => isBrowserCommand(`CmdOrCtrl+${keys}`, platform))
  // C is missing on both platforms, because copying must stay with the browser.
  expect(keptAway('linux')).toEqual(['T', 'Shift+N', 'Q', 'H'])
  expect(keptAway('darwin')).toEqual(['T', 'Shift+N'])
})
