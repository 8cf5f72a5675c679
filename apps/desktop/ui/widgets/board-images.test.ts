/*
 * Checks which saved pictures are chosen for a board and in what order, from plain lists of paths,
 * without reading any files. Each case passes its arguments straight to the function and compares
 * the resulting paths.
 */
import type { InspectedBoardSource } from '@orvenix/model/assembly'
import { expect, test } from 'vitest'
import { overviewBoardImages } from './board-images.ts'

const member = (
  id: string,
  directory: string,
  status: InspectedBoardSource['status'] = 'available',
): InspectedBoardSource => ({ source: { id, name: id, location: 'project', directory }, status })

/**
 * The root board's folder contains that of board a, so the cases can tell whether a nested board
 * keeps its pictures to itself.
 */
const sources = [member('root', '.'), member('a', 'boards/a'), member('gone', 'gone', 'blocked')]

/** Files in the order of their ages, the newest last. */
const listing = (...paths: string[]) => paths.map((path, age) => ({ path, mtime: `2027-01-0${age + 1}` }))
const inBoards = listing('renders/top.png', 'boards/a/renders/top.png', 'gone/renders/top.png')
/**
 * The bottom view is the newest but appears in no result: as a render it would have to be a PNG,
 * JPEG or WebP.
 */
const drawings = listing('renders/schematic.svg', 'renders/pcb.svg', 'renders/board.png', 'renders/bottom.svg')

// The expected order matters. In the letter case example all three are views from above, so the
// dates decide: Top.PNG has 2027-01-03 and comes first, with its spelling kept.
test.each<[string, Parameters<typeof overviewBoardImages>, string[]]>([
  ['renders before drawings', [drawings], ['renders/board.png', 'renders/pcb.svg', 'renders/schematic.svg']],
  ['of a schematic only its drawing', [drawings, { schematicOnly: true }], ['renders/schematic.svg']],
  [
    'the newest view from above, in any letter case',
    [listing('renders/top.svg', 'renders/board-top.webp', 'renders/Top.PNG')],
    ['renders/Top.PNG', 'renders/board-top.webp', 'renders/top.svg'],
  ],
  ['nothing from outside the project', [listing('/renders/top.png', '../renders/top.png', 'a/renders/top.png')], []],
  ['the root board’s own', [inBoards, { sources, sourceId: 'root' }], ['renders/top.png']],
  ['a member’s own', [inBoards, { sources, sourceId: 'a' }], ['boards/a/renders/top.png']],
  ['nothing of a board that can’t be used', [inBoards, { sources, sourceId: 'gone' }], []],
  ['nothing of an unknown board', [inBoards, { sources, sourceId: 'other' }], []],
])('%s', (_case, given, paths) => {
  expect(overviewBoardImages(...given).map(({ path }) => path)).toEqual(paths)
})
