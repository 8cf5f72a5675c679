/*
 * Pins down how typed text is matched against the slash commands: which names a draft suggests,
 * which texts become a prompt, and which ones finish the board.
 */
import { expect, test } from 'vitest'
import { expandSlashCommand, isFinishItCommand, slashSuggestions } from './slash-commands.ts'

// A space after the name ends the suggestions, and capitals match nothing.
test.each([
  ['/', ['parts', 'shopping-list', 'finish-it']],
  ['  /sh', ['shopping-list']],
  ['/x', []],
  ['/parts ', []],
  ['/Parts', []],
  ['see /', []],
])('"%s" suggests %j', (draft, names) => expect(slashSuggestions(draft).map(({ name }) => name)).toEqual(names))

test.each([
  ['/parts', /\{"toolset":"project"\}[^]*\nRequest: Search the off-board library/],
  ['/parts   4 screws\nand a fan  ', /\nRequest: 4 screws\nand a fan$/],
  ['/shopping-list sync', /\{"toolset":"shopping"\}[^]*\nRequest: sync$/],
])('%j becomes a prompt', (text, prompt) => expect(expandSlashCommand(text)).toMatch(prompt))

// `/finish-it` is a known command but has no prompt, so it yields null like an unknown name.
test.each(['/Parts', '/part', '/partsy x', '/finish-it', 'parts'])('%s stays as it is', (text) => {
  expect(expandSlashCommand(text)).toBeNull()
})

test.each([
  [' /finish-it ', true],
  ['/finish-it with care', true],
  ['/finish-it with care\nand soon', false],
  ['/finish-it\nleaves errors behind. Why?', false],
  ['/finish-items', false],
])('whether %j finishes the board: %s', (text, does) => expect(isFinishItCommand(text)).toBe(does))
