/*
 * Checks how written shortcuts are read and which events a key press or a text turns into. The
 * platform is passed by name, so the results don't depend on the machine.
 */
import { expect, test } from 'vitest'
import { keyEventsFor, parseAccelerator, typeEventsFor } from './keys.ts'

// "Ctrl++" splits into "Ctrl" and two empty pieces, which are put together again as the plus key.
// "constructor" would find an inherited member if the aliases were a plain object instead of a
// `Map`.
test.each([
  ['k', 'k', []],
  ['Ctrl++', '+', ['control']],
  ['+', '+', []],
  ['CmdOrCtrl+Shift+k', 'k', ['control', 'shift']],
  ['Control + ctrl + Option+Enter', 'Return', ['control', 'alt']],
  ['f5', 'F5', []],
  ['Insert', 'Insert', []],
  ['constructor', 'constructor', []],
])('the keys "%s"', (text, keyCode, modifiers) => {
  expect(parseAccelerator(text, 'linux')).toEqual({ keyCode, modifiers })
})

test('keys that make no sense are refused', () => {
  expect(parseAccelerator('CmdOrCtrl+K', 'darwin').modifiers).toEqual(['meta'])
  expect(() => parseAccelerator('Hyper+K', 'linux')).toThrow('unknown modifier "Hyper" in "Hyper+K"')
  expect(() => parseAccelerator('Ctrl+', 'linux')).toThrow('no key in "Ctrl+"')
  expect(() => parseAccelerator('  ', 'linux')).toThrow('key is required')
})

test('a command types nothing, and a line break in a text sends nothing', () => {
  const types = (events: ReturnType<typeof keyEventsFor>) => events.map(({ type }) => type)
  expect(types(keyEventsFor('a', ['shift']))).toEqual(['keyDown', 'char', 'keyUp'])
  expect(types(keyEventsFor('a', ['control', 'shift']))).toEqual(['keyDown', 'keyUp'])
  expect(types(keyEventsFor('Return', []))).toEqual(['keyDown', 'keyUp'])
  // The emoji is two UTF-16 units but must be one press. "\r" gives no events, so "\r\n" makes a
  // single line break.
  expect(typeEventsFor('😀\r\n\t')).toEqual([
    { type: 'keyDown', keyCode: '😀' },
    { type: 'char', keyCode: '😀' },
    { type: 'keyUp', keyCode: '😀' },
    { type: 'keyDown', keyCode: 'Return', modifiers: ['shift'] },
    { type: 'keyUp', keyCode: 'Return', modifiers: ['shift'] },
    { type: 'char', keyCode: 'Return', modifiers: ['shift'] },
    { type: 'keyDown', keyCode: 'Tab' },
    { type: 'keyUp', keyCode: 'Tab' },
  ])
})
