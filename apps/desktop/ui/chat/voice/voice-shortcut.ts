import { isMac, isWindows } from '../../../bridge/adapters.ts'

/** The keys that start dictation. */
export interface VoiceShortcut {
  /** "Space", "Escape", a lower-case character, or the name of another key. */
  key: string
  alt: boolean
  ctrl: boolean
  meta: boolean
  shift: boolean
}

export const DEFAULT_VOICE_SHORTCUT: VoiceShortcut = { key: 'Space', alt: true, ctrl: false, meta: false, shift: false }
/** Stands in for it on Windows, where these keys open the window's menu and no page hears of them. */
const WINDOWS_VOICE_SHORTCUT: VoiceShortcut = { ...DEFAULT_VOICE_SHORTCUT, alt: false, ctrl: true, shift: true }

const MODIFIERS = {
  alt: ['alt', 'option'],
  ctrl: ['ctrl', 'control'],
  meta: ['cmd', 'command', 'meta'],
  shift: ['shift'],
}
const MODS = Object.values(MODIFIERS).flat()

const WRITING_KEY = /^(.|Space|Enter|Backspace|Delete|Home|End|Page.*|Arrow.*)$/u

/** Whether the keys write, or move in a text: nobody could type them any more. */
export const isForWriting = ({ key, alt, ctrl, meta }: VoiceShortcut): boolean =>
  !alt && !ctrl && !meta && WRITING_KEY.test(key)

/** Reads the text of the settings, such as "Ctrl+Shift+K". What names no key, or one for writing, gives the default. */
export function parseVoiceShortcut(text: string | null | undefined): VoiceShortcut {
  const shortcut = readShortcut(text)
  const { key, alt, ctrl, meta, shift } = shortcut
  const opensMenu = isWindows() && key === 'Space' && alt && !ctrl && !meta && !shift
  return opensMenu ? WINDOWS_VOICE_SHORTCUT : shortcut
}

function readShortcut(text: string | null | undefined): VoiceShortcut {
  const words = (text ?? '').match(/[^+]+|(?<=\+)\+$/g) ?? [] // the last key may be "+" itself
  const named = words.map((word) => word.trim()).filter(Boolean)
  const key = normalizeKey(named.at(-1) ?? '')
  if (!key) return { ...DEFAULT_VOICE_SHORTCUT }
  const held = named.slice(0, -1).map((word) => word.toLowerCase())
  const holds = (modifier: keyof typeof MODIFIERS) => held.some((word) => MODIFIERS[modifier].includes(word))
  const shortcut = { key, alt: holds('alt'), ctrl: holds('ctrl'), meta: holds('meta'), shift: holds('shift') }
  return isForWriting(shortcut) ? { ...DEFAULT_VOICE_SHORTCUT } : shortcut
}

/** The name of a key as shortcuts hold it; empty for a modifier. */
export function normalizeKey(name: string): string {
  const trimmed = name.trim()
  const word = trimmed.toLowerCase()
  if (name === ' ' || name === '\u00A0' || word === 'space') return 'Space'
  if (MODS.includes(word)) return ''
  if (word === 'esc' || word === 'escape') return 'Escape'
  return trimmed.length === 1 ? word : trimmed.charAt(0).toUpperCase() + trimmed.slice(1)
}

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>

/** With Alt held, the space bar types other characters on some keyboards. */
const keyOf = ({ code, key }: Pick<KeyPress, 'code' | 'key'>): string =>
  code === 'Space' ? 'Space' : normalizeKey(key)

/** The shortcut that a press of keys stands for; null while only modifiers are held, and for keys that lead out. */
export function pressedShortcut(event: KeyPress): VoiceShortcut | null {
  const key = keyOf(event)
  if (['', 'Escape', 'Tab'].includes(key)) return null
  return { key, alt: event.altKey, ctrl: event.ctrlKey, meta: event.metaKey, shift: event.shiftKey }
}

export const matchVoiceShortcut = (event: KeyPress, shortcut: VoiceShortcut): boolean =>
  keyOf(event) === shortcut.key &&
  event.altKey === shortcut.alt &&
  event.ctrlKey === shortcut.ctrl &&
  event.metaKey === shortcut.meta &&
  event.shiftKey === shortcut.shift

/** Whether the key that was let go belongs to the shortcut. */
export function releasesVoiceShortcut(event: Pick<KeyPress, 'key' | 'code'>, shortcut: VoiceShortcut): boolean {
  const modifiers: Record<string, boolean> = {
    Alt: shortcut.alt,
    Control: shortcut.ctrl,
    Meta: shortcut.meta,
    Shift: shortcut.shift,
  }
  return keyOf(event) === shortcut.key || modifiers[event.key] === true
}

/** As the platform writes shortcuts: "⌥Space" on macOS, "Alt+Space" elsewhere. */
export function formatVoiceShortcut(shortcut: VoiceShortcut, platform: string): string {
  const mac = isMac(platform)
  const names = [
    shortcut.ctrl && (mac ? '⌃' : 'Ctrl'),
    shortcut.alt && (mac ? '⌥' : 'Alt'),
    shortcut.shift && (mac ? '⇧' : 'Shift'),
    shortcut.meta && (mac ? '⌘' : 'Meta'),
    displayKey(shortcut.key),
  ]
  return names.filter(Boolean).join(mac ? '' : '+')
}

function displayKey(key: string): string {
  if (key === 'Escape') return 'Esc'
  return key.length === 1 ? key.toUpperCase() : key
}
