import { expect, test } from 'vitest'
import { child, children, num, parse, patch, serialize, set, val, type KicadList } from './tree.ts'

const BOARD = [
  '(kicad_pcb (version 20241229)\r',
  '\t(footprint "R (small)" (at 10 20.50 90)\r',
  '\t\t(property "Value" "10 \\"k\\"\\\\")\r',
  '\t\t(pad "1" smd rect (at -1 0 90) (size 1e0 .5)))\r',
  '\t(footprint C\u00a0(at 1 2)))\r\n',
].join('\n')

test('keeps every atom as written, and writes lists on lines of their own', () => {
  const root = parse(BOARD)
  const [resistor, capacitor] = children(root, 'footprint') as [KicadList, KicadList]
  expect(resistor[1]).toBe('"R (small)"')
  expect(val(child(resistor, 'property')?.[2])).toBe('10 "k"\\')
  expect(num(resistor, 'at', 3)).toBe(90)
  expect([num(capacitor, 'at', 3), num(capacitor, 'size', 1, 7)]).toEqual([0, 7])
  expect(serialize(root).split('\n')).toEqual([
    '(kicad_pcb',
    '  (version 20241229)',
    '  (footprint "R (small)"',
    '    (at 10 20.50 90)',
    '    (property "Value" "10 \\"k\\"\\\\")',
    '    (pad "1" smd rect',
    '      (at -1 0 90)',
    '      (size 1e0 .5)))',
    '  (footprint C',
    '    (at 1 2)))',
  ])
  expect(parse(serialize(root))).toEqual(root)
})

test.each([
  ['an empty text', '', 'Expected a KiCad S-expression.'],
  ['only white space', ' \n\ufeff', 'Expected a KiCad S-expression.'],
  ['an atom', 'kicad_pcb', 'Expected a KiCad S-expression.'],
  ['a closing parenthesis', ')', 'Expected a KiCad S-expression.'],
  ['a cut file', '(kicad_pcb (at 1 2)', 'Incomplete KiCad file.'],
  ['two documents', '(a) (b)', 'Unexpected content after KiCad document.'],
  ['152 levels', '('.repeat(152) + ')'.repeat(152), 'File nesting is too deep.'],
  ['an endless nest', '('.repeat(1_000_000), 'File nesting is too deep.'],
])('refuses %s', (_case, text, message) => expect(() => parse(text)).toThrow(new Error(message)))

test('reads what is unusual but whole', () => {
  expect(parse('()')).toEqual([])
  expect(serialize(parse('('.repeat(151) + ')'.repeat(151)))).toMatch(/\(\){151}$/)
  expect(parse('(a "b\nc" "d\\")" "e f)')).toEqual(['a', '"b\nc"', '"d\\")"', '"e', 'f'])
  expect(parse('(a \u0001 \ufffd 1e999)')).toEqual(['a', '\u0001', '\ufffd', '1e999'])
})

test('changes single values of a text and leaves all other characters alone', () => {
  const before = parse(BOARD)
  const after = structuredClone(before)
  const [resistor, capacitor] = children(after, 'footprint') as [KicadList, KicadList]
  set(resistor, 'at', ['11', '20.5'])
  set(capacitor, 'at', ['1', '2', '45'])
  set(capacitor, 'locked', ['yes'])
  const text = patch(BOARD, before, after)
  expect(text).toBe(
    BOARD.replace('(at 10 20.50 90)', '(at 11 20.5 )').replace('(at 1 2))', '(at 1 2 45) (locked yes))'),
  )
  expect(parse(text)).toEqual(after)
  expect(parse(patch(text, after, before))).toEqual(before)
  expect(patch(BOARD, before, before)).toBe(BOARD)
})

test('a list that is taken out leaves those behind it as they are', () => {
  const text = '(board\n\t(net 1)\n\t(via\n\t\t(at 1 2))\n\t(net  2))'
  const before = parse(text)
  expect(patch(text, before, [...before.filter(([head]) => head !== 'via'), ['zone']])).toBe(
    '(board\n\t(net 1)\n\t(net  2) (zone))',
  )
})

test('a new list leaves those behind it as they are', () => {
  const text = '(board\n\t(net 1)\n\t(via\n\t\t(at 1 2))\n\t(net  2))'
  const before = parse(text)
  const [head, first, via, second] = before as [string, KicadList, KicadList, KicadList]
  const added = ['net', '3']
  expect(patch(text, before, [head, first, added, via, second])).toBe(text.replace('(net 1)', '(net 1)\n(net 3)'))
  const other = [head, added, ['net', '4'], second]
  expect(parse(patch(text, before, other))).toEqual(other)
})

test('thousands of added corners don’t make one long line', () => {
  const before = parse('(pts (xy 0 0))')
  const after = [...before, ...Array.from({ length: 5000 }, (_, index) => ['xy', String(index), '7.5'])]
  const text = patch('(pts (xy 0 0))', before, after)
  expect(Math.max(...text.split('\n').map((line) => line.length))).toBeLessThan(50)
  expect(parse(text)).toEqual(after)
})

test('a text may hold tabs and plain backslashes, which JSON would refuse', () => {
  const places = [String.raw`"C:\lib\user \\d"`, String.raw`"\u00b5"`]
  expect(places.map(val)).toEqual([String.raw`C:\lib\user \d`, 'µ'])
  expect(['"10\tk"', String.raw`"\"10${'\t'}k\"\n"`, '"µ\u0001"'].map(val)).toEqual(['10\tk', '"10\tk"\n', 'µ\u0001'])
  expect(() => val('"never closed')).toThrow(SyntaxError)
})

test('gives a child list new values in its place, or adds it', () => {
  const part: KicadList = ['footprint', ['at', '1', '2', '90'], 'locked']
  set(part, 'at', ['3', '4'])
  set(part, 'layer', ['"F.Cu"'])
  expect(part).toEqual(['footprint', ['at', '3', '4'], 'locked', ['layer', '"F.Cu"']])
})
