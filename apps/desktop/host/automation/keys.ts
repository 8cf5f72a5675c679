import type { BridgeInputEvent } from '../shell/shell.ts'
import { BridgeError } from './protocol.ts'

export type Modifier = NonNullable<BridgeInputEvent['modifiers']>[number]

const MODIFIER_NAMES = new Map<string, Modifier>([
  ...['cmd', 'command', 'meta', 'super'].map((name) => [name, 'meta'] as const),
  ...['ctrl', 'control'].map((name) => [name, 'control'] as const),
  ...['alt', 'option'].map((name) => [name, 'alt'] as const),
  ['shift', 'shift'],
])
/** The key that an application's shortcuts use, which is another one on a Mac. */
const COMMAND_NAMES = ['commandorcontrol', 'cmdorctrl']

const KEY_ALIASES = new Map([
  ['enter', 'Return'],
  ['return', 'Return'],
  ['esc', 'Escape'],
  ['escape', 'Escape'],
  ['arrowdown', 'Down'],
  ['down', 'Down'],
  ['arrowup', 'Up'],
  ['up', 'Up'],
  ['arrowleft', 'Left'],
  ['left', 'Left'],
  ['arrowright', 'Right'],
  ['right', 'Right'],
  ['space', 'Space'],
  ['tab', 'Tab'],
  ['backspace', 'Backspace'],
  ['delete', 'Delete'],
  ['del', 'Delete'],
  ['home', 'Home'],
  ['end', 'End'],
  ['pageup', 'PageUp'],
  ['pagedown', 'PageDown'],
])

/** Reads keys as people write them, such as "Ctrl+Shift+K", "Ctrl++" or "Enter". */
export function parseAccelerator(text: string, platform: string): { keyCode: string; modifiers: Modifier[] } {
  const keys = text.trim()
  if (!keys) throw new BridgeError(400, 'key is required')
  const pieces = keys.split('+')
  if (keys === '+' || keys.endsWith('++')) pieces.splice(-2, 2, '+') // the plus key itself
  const key = pieces.pop()!.trim()
  const modifiers = pieces.map((piece) => {
    const modifier = modifierNamed(piece.trim(), platform)
    if (!modifier) throw new BridgeError(400, `unknown modifier "${piece}" in "${text}"`)
    return modifier
  })
  if (!key) throw new BridgeError(400, `no key in "${text}"`)
  return { keyCode: keyCodeOf(key), modifiers: [...new Set(modifiers)] }
}

export function modifierNamed(name: string, platform: string): Modifier | undefined {
  const lower = name.toLowerCase()
  if (COMMAND_NAMES.includes(lower)) return platform === 'darwin' ? 'meta' : 'control'
  return MODIFIER_NAMES.get(lower)
}

function keyCodeOf(key: string): string {
  if (key.length === 1) return key
  return KEY_ALIASES.get(key.toLowerCase()) ?? (/^f\d{1,2}$/i.test(key) ? key.toUpperCase() : key)
}

/** One press of a key. It types a character unless a modifier makes it a command. */
export function keyEventsFor(keyCode: string, modifiers: Modifier[]): BridgeInputEvent[] {
  const types = keyCode.length === 1 && modifiers.every((modifier) => modifier === 'shift')
  return (['keyDown', ...(types ? (['char'] as const) : []), 'keyUp'] as const).map((type) =>
    keyEvent(type, keyCode, modifiers),
  )
}

/** A text as it would be typed. A line break is Shift+Return, since Return alone sends a message. */
export function typeEventsFor(text: string): BridgeInputEvent[] {
  return Array.from(text).flatMap((character) => {
    if (character === '\r') return []
    if (character === '\t') return [keyEvent('keyDown', 'Tab'), keyEvent('keyUp', 'Tab')]
    if (character !== '\n') {
      return [keyEvent('keyDown', character), keyEvent('char', character), keyEvent('keyUp', character)]
    }
    return (['keyDown', 'keyUp', 'char'] as const).map((type) => keyEvent(type, 'Return', ['shift']))
  })
}

const keyEvent = (type: BridgeInputEvent['type'], keyCode: string, modifiers: Modifier[] = []): BridgeInputEvent => ({
  type,
  keyCode,
  ...(modifiers.length > 0 && { modifiers }),
})
