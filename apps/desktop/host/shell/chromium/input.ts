import type { Protocol } from 'devtools-protocol'
import type { BridgeInputEvent } from '../shell.ts'
import type { PageCommands } from './connection.ts'

const MODIFIERS = { alt: 1, control: 2, meta: 4, shift: 8 }

/** Key names of the host: what the page sees as `key`, the key's number, and the text that it types. */
const NAMED_KEYS: Record<string, [key: string, number: number, text?: string]> = {
  Return: ['Enter', 13, '\r'],
  Tab: ['Tab', 9],
  Escape: ['Escape', 27],
  Space: [' ', 32, ' '],
  Backspace: ['Backspace', 8],
  Delete: ['Delete', 46],
  Insert: ['Insert', 45],
  Home: ['Home', 36],
  End: ['End', 35],
  PageUp: ['PageUp', 33],
  PageDown: ['PageDown', 34],
  Left: ['ArrowLeft', 37],
  Up: ['ArrowUp', 38],
  Right: ['ArrowRight', 39],
  Down: ['ArrowDown', 40],
  Plus: ['+', 187, '+'],
}

/** Keys of signs, where a number isn't the letter's or digit's own; sorted by the key, without and with Shift. */
const SIGN_KEYS: [signs: string, code: string, number: number][] = [
  [';:', 'Semicolon', 186],
  ['=+', 'Equal', 187],
  [',<', 'Comma', 188],
  ['-_', 'Minus', 189],
  ['.>', 'Period', 190],
  ['/?', 'Slash', 191],
  ['`~', 'Backquote', 192],
  ['[{', 'BracketLeft', 219],
  ['\\|', 'Backslash', 220],
  [']}', 'BracketRight', 221],
  ['\'"', 'Quote', 222],
]

export async function sendInput(page: PageCommands, event: BridgeInputEvent): Promise<void> {
  const modifiers = (event.modifiers ?? []).reduce((sum, name) => sum | MODIFIERS[name], 0)
  if (event.type === 'mouseMove' || event.type === 'mouseDown' || event.type === 'mouseUp') {
    const type = ({ mouseMove: 'mouseMoved', mouseDown: 'mousePressed', mouseUp: 'mouseReleased' } as const)[event.type]
    const { x = 0, y = 0, button, clickCount } = event
    await page('Input.dispatchMouseEvent', { type, x, y, button, clickCount, modifiers })
    return
  }
  const key = describeKey(event.keyCode ?? '', event.modifiers?.includes('shift') ?? false)
  if (event.type === 'char') {
    if (key.text) await page('Input.dispatchKeyEvent', { type: 'char', text: key.text, key: key.key, modifiers })
    return
  }
  await page('Input.dispatchKeyEvent', {
    type: event.type === 'keyDown' ? 'rawKeyDown' : 'keyUp',
    key: key.key,
    code: key.code,
    windowsVirtualKeyCode: key.number,
    nativeVirtualKeyCode: 1, // without one the browser's own commands, such as its zoom, don't see the key
    modifiers,
    ...(process.platform === 'darwin' && event.type === 'keyDown' && macCommand(key.key, event.modifiers)),
  })
}

function describeKey(name: string, shift: boolean): { key: string; code: string; number: number; text?: string } {
  const named = NAMED_KEYS[name]
  if (named) return { key: named[0], code: named[0] === ' ' ? 'Space' : named[0], number: named[1], text: named[2] }
  const functionKey = /^F(\d+)$/.exec(name)
  if (functionKey) return { key: name, code: name, number: 111 + Number(functionKey[1]) }
  const key = shift ? name.toUpperCase() : name
  if (/^[a-z]$/i.test(name)) {
    return { key, code: `Key${name.toUpperCase()}`, number: name.toUpperCase().charCodeAt(0), text: key }
  }
  if (/^\d$/.test(name)) return { key, code: `Digit${name}`, number: name.charCodeAt(0), text: key }
  const [, code = '', number = 0] = SIGN_KEYS.find(([signs]) => signs.includes(name)) ?? []
  return { key: name, code, number, text: /^.$/u.test(name) ? name : undefined }
}

/** On a Mac the system turns keys into editing commands, and these keys never pass the system. */
function macCommand(
  key: string,
  modifiers: BridgeInputEvent['modifiers'] = [],
): Partial<Protocol.Input.DispatchKeyEventRequest> {
  const commands: Record<string, string> = { a: 'selectAll', c: 'copy', v: 'paste', x: 'cut', z: 'undo', Z: 'redo' }
  const command = modifiers.includes('meta') && commands[key]
  return command ? { commands: [command] } : {}
}
