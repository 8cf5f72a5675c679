/*
 * Checks shortcuts from the text of the settings to the label on screen, and against key events in
 * between. Labels are formatted for a platform passed as an argument, while parsing asks for the
 * current one itself, which is why the Windows case replaces the navigator.
 */
import { expect, test, vi } from 'vitest'
import {
  DEFAULT_VOICE_SHORTCUT,
  formatVoiceShortcut,
  matchVoiceShortcut,
  parseVoiceShortcut,
  releasesVoiceShortcut,
} from './voice-shortcut.ts'

test.each([
  ['', 'Alt+Space', '⌥Space'],
  ['Shift+', 'Alt+Space', '⌥Space'],
  ['+', 'Alt+Space', '⌥Space'],
  ['a', 'Alt+Space', '⌥Space'],
  ['Shift+Enter', 'Alt+Space', '⌥Space'],
  ['ctrl+shift+k', 'Ctrl+Shift+K', '⌃⇧K'],
  ['Option+Space', 'Alt+Space', '⌥Space'],
  ['Ctrl++', 'Ctrl++', '⌃+'],
  ['Cmd+Esc', 'Meta+Esc', '⌘Esc'],
  ['Hyper+F5', 'F5', 'F5'],
  ['Meta+Alt+Ctrl+Shift+x', 'Ctrl+Alt+Shift+Meta+X', '⌃⌥⇧⌘X'],
])('"%s" reads %s, on macOS %s', (text, shown, shownOnMac) => {
  const shortcut = parseVoiceShortcut(text)
  expect([formatVoiceShortcut(shortcut, 'linux'), formatVoiceShortcut(shortcut, 'darwin')]).toEqual([shown, shownOnMac])
})

/**
 * Option and the space bar type a no-break space on a Mac, so the match has to rest on the code.
 */
const press = { key: '\u00A0', code: 'Space', altKey: true, ctrlKey: false, metaKey: false, shiftKey: false }

test('the shortcut matches with its own modifiers only, and any of its keys ends it', () => {
  expect(matchVoiceShortcut(press, DEFAULT_VOICE_SHORTCUT)).toBe(true)
  expect(matchVoiceShortcut({ ...press, shiftKey: true }, DEFAULT_VOICE_SHORTCUT)).toBe(false)
  // The code is empty here, so the name of the key alone decides.
  const released = ['Alt', ' ', 'Shift', 'a'].map((key) =>
    releasesVoiceShortcut({ key, code: '' }, DEFAULT_VOICE_SHORTCUT),
  )
  expect(released).toEqual([true, true, false, false])
})

test('on Windows other keys stand in for those of the window’s menu', () => {
  vi.stubGlobal('navigator', { platform: 'Win32' })
  // Empty text first becomes Alt+Space and is then replaced like the written one. With Shift added
  // it is another shortcut and stays.
  const shown = ['', 'Alt+Space', 'Alt+Shift+Space'].map((text) =>
    formatVoiceShortcut(parseVoiceShortcut(text), 'win32'),
  )
  expect(shown).toEqual(['Ctrl+Shift+Space', 'Ctrl+Shift+Space', 'Alt+Shift+Space'])
})
