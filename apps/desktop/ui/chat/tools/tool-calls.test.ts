/*
 * Pins down how tool calls are read: which images an output holds, what text stands for a result,
 * which names count as command or image tools, and how arguments are shortened. All of these take
 * unknown data from many tools, so the cases are mostly odd shapes, such as wrong types, missing
 * fields and deep nesting.
 */
import { expect, test } from 'vitest'
import { commandText, imagePath, summarizeArgs } from './tool-arguments.ts'
import { isCommandTool, isImageTool, withoutServer } from './tool-names.ts'
import { extractImages, resultText } from './tool-results.ts'

/**
 * Wraps the path in as many arrays as the depth says: nested(2) is [['renders/pcb.svg']]. Eight
 * levels are still searched, the ninth is not.
 */
const nested = (depth: number): unknown => (depth === 0 ? 'renders/pcb.svg' : [nested(depth - 1)])

test.each<[string, unknown, string[]]>([
  ['a path', 'renders/pcb.svg', ['renders/pcb.svg']],
  ['a line of a longer output', 'renders/pcb.svg\n', []],
  ['data without its type', { type: 'image', data: 'AAAA' }, ['data:image/png;base64,AAAA']],
  [
    'members in their order, not in the object’s',
    { files: ['b.png'], content: [{ type: 'image', path: 'a.png' }] },
    ['a.png', 'b.png'],
  ],
  ['eight levels deep', nested(8), ['renders/pcb.svg']],
  ['nine levels deep', nested(9), []],
  ['what the agent only looked at', { _meta: { 'tallvine/imagePresentation': 'inspection' }, images: ['a.png'] }, []],
  ['the same, further out', { imagePresentation: 'inspection', result: { content: ['a.png'] } }, []],
])('images in the output of a tool: %s', (_case, output, images) => {
  expect(extractImages(output).map(({ src }) => src)).toEqual(images)
})

test('an opened card shows also what the agent only looked at', () => {
  // The last argument is what an opened card passes, and it lets images through that are marked as
  // inspection.
  expect(extractImages({ _imagePresentation: 'inspection', image: 'a.png' }, 0, true)).toHaveLength(1)
})

test('the words of a result, or all of it without megabytes of data', () => {
  const image = { type: 'image', data: 'A'.repeat(20_000) }
  expect(resultText({ content: [{ type: 'text', text: 'Two' }, image, { type: 'text', text: 'lines' }] })).toBe(
    'Two\nlines',
  )
  // [^] also matches line breaks, which a dot wouldn't. The data is cut, but its full length of
  // 20000 is still told.
  expect(resultText({ content: [image] })).toMatch(/^\{[^]*A{100}… \(20000 characters\)[^]*\}$/)
  expect([resultText('plain'), resultText(undefined), resultText(null)]).toEqual(['plain', 'None', 'null'])
})

test('calls are recognised whoever makes them', () => {
  // The whole name has to match once its prefix is gone, so 'bashful' is no command tool.
  expect(['bash', 'mcp__term__Bash', 'functions.exec_command', 'bashful'].map(isCommandTool)).toEqual([
    true,
    true,
    true,
    false,
  ])
  expect(isImageTool('mcp__x__functions.view_image')).toBe(true)
  // Only the server part is taken off: further underscores stay, and so does a name whose server
  // part is empty.
  expect(['mcp__a__b__c', 'functions.x', 'mcp____x'].map(withoutServer)).toEqual(['b__c', 'functions.x', 'mcp____x'])
})

test('arguments fit on one line', () => {
  // The fourth argument is dropped.
  expect(summarizeArgs({ ref: 'Y1', at: { x: 1 }, turn: 90, more: true })).toBe('ref=Y1 at={"x":1} turn=90')
  // 'text=' and 500 characters make 505, cut to 100.
  expect(summarizeArgs({ text: 'long '.repeat(100) })).toHaveLength(100)
  expect([undefined, null, 'x', 5].map(summarizeArgs)).toEqual(['', 'null', 'x', '5'])
  // A command that is an array is passed over in favour of cmd.
  expect([{ command: 'ls' }, { command: ['ls'], cmd: 'dir' }, 'pwd', {}].map(commandText)).toEqual([
    'ls',
    'dir',
    'pwd',
    '',
  ])
  // A null path gives way to file_path, but the number 5 is taken as given and then yields no
  // name.
  expect([{ path: 'C:\\shots\\a.png' }, { path: null, file_path: 'b/c.png' }, { path: 5 }].map(imagePath)).toEqual([
    'a.png',
    'c.png',
    '',
  ])
})
