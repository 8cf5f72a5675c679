/*
 * Checks how a board's text becomes nested lists that can be searched, and which texts are refused
 * instead. The first test follows one small board through the lookups; the others hold malformed
 * or oversized text against the limits.
 */
import { expect, test } from 'vitest'
import { child, parseSelectionTree, point, property, value } from './design.ts'

test('reads texts without their quotes', () => {
  const root = parseSelectionTree(
    String.raw`(kicad_pcb (uuid a1) (property "Sheet \"A\"" "C:\\new\n") (at 1 -2.5) (start 1 x))`,
    'kicad_pcb',
  )
  expect(value(root, 'uuid')).toBe('a1')
  // The doubled backslash becomes one, but the backslash and n at the end stay two characters, not
  // a line break.
  expect(property(root, 'Sheet "A"')).toBe(String.raw`C:\new\n`)
  expect([value(root, 'tstamp'), property(root, 'Value')]).toEqual(['', ''])
  expect(point(child(root, 'at'))).toEqual({ x: 1, y: -2.5 })
  // `x` isn't a finite number, so the whole place is undefined.
  expect([point(child(root, 'start')), point(undefined)]).toEqual([undefined, undefined])
})

const nested = (levels: number) => '(kicad_pcb '.repeat(levels) + ')'.repeat(levels)

test.each([
  ['white space', ' \n', 'Malformed native design.'],
  ['a second list', '(kicad_pcb) (kicad_pcb)', 'Malformed native design.'],
  ['a board read as a sheet', '(kicad_sch)', 'Malformed native design.'],
  ['a text that never ends', '(kicad_pcb "a)', 'Malformed native design.'],
  ['a closing parenthesis too many', '(kicad_pcb))', 'Malformed native design.'],
  ['129 levels', nested(129), 'Native design nesting exceeds the selection limit.'],
  ['too many atoms', `(kicad_pcb${' 1'.repeat(2_000_000)})`, 'Design exceeds the selection limit.'],
  ['a huge file', ' '.repeat(20_000_001), 'Design is too large for component selection.'],
])('refuses %s', (_case, text, message) => {
  expect(() => parseSelectionTree(text, 'kicad_pcb')).toThrow(new Error(message))
})

// The outermost list holds its head and one nested list, hence 2.
test('allows 128 levels', () => expect(parseSelectionTree(nested(128), 'kicad_pcb')).toHaveLength(2))
