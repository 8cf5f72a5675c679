/*
 * Checks how project files become saved outputs, how those are gathered into cards, and how they
 * are searched. Most tests pass plain paths through savedOutputs first, so kinds, owners and order
 * come from the real code. The files helper makes each path a minute older than the one before,
 * which means the order of the arguments decides the expected order.
 */
import { expect, test } from 'vitest'
import type { InspectedBoardSource } from '@orvenix/model/assembly'
import { filterSavedOutputs, outputCards, savedOutputKind, savedOutputs } from './saved-outputs.ts'

/** Each a minute older than the one before. */
const files = (...paths: string[]) =>
  paths.map((path, index) => ({ path, size: 100, mtime: new Date(2_000_000_000_000 - index * 60_000).toISOString() }))

/**
 * The location has to be 'project', as savedOutputs passes over boards that lie elsewhere.
 */
const member = (id: string, directory: string, status: InspectedBoardSource['status'] = 'available') =>
  ({ source: { id, name: `${id} board`, location: 'project', directory }, status }) as InspectedBoardSource

/**
 * Has the exact form of an automatic folder: 'auto-' and hex groups of 8, 4, 4, 4 and 12 digits.
 */
const PAGES = 'renders/schematic/auto-0f0e0d0c-1111-2222-3333-444455556666'

// The ending counts in any case, and just the last one: '.glb.revision.json' is json. The last row
// is null because the path must be relative to its board.
test.each([
  ['renders/board.glb', 'models'],
  ['exports/positions.csv', 'manufacturing'],
  ['exports/gerbers/top.GTL', 'manufacturing'],
  ['renders/board.glb.revision.json', null],
  ['renders/diff/pcb.svg', null],
  ['renders/display/board.glb', null],
  ['exports/.product-video-frames/0001.png', null],
  ['boards/a/renders/pcb.svg', null],
])('%s is of the kind %s', (path, kind) => expect(savedOutputKind(path)).toBe(kind))

// 'sheet-02.svg' stays because automatic page numbers have no leading zero.
test('leaves out pages that previews have drawn, empty videos, and the poster of a finished one', () => {
  const listed = files(
    `${PAGES}/sheet-1.svg`,
    `${PAGES}/sheet-02.svg`,
    'exports/product-video.mp4',
    'exports/product-video-poster.png',
  )
  const paths = (given: typeof listed) => savedOutputs(given).map(({ path }) => path)
  expect(paths(listed)).toEqual([`${PAGES}/sheet-02.svg`, 'exports/product-video.mp4'])
  // An empty video is dropped before finished videos are collected, so its poster is listed again.
  listed[2]!.size = 0
  expect(paths(listed)).toEqual([`${PAGES}/sheet-02.svg`, 'exports/product-video-poster.png'])
})

// A missing board still shows its files. Those of a blocked one are hidden and don't fall back to
// the root board, though '.' contains them too.
test('gives each output to the innermost board, and hides those of a board that may not be read', () => {
  const boards = [
    member('root', '.'),
    member('a', 'boards/a', 'missing'),
    member('inner', 'boards/a/inner'),
    member('b', 'boards/b', 'blocked'),
  ]
  const listed = files(
    'renders/top.png',
    'boards/a/renders/top.png',
    'boards/a/inner/renders/top.png',
    'boards/b/renders/top.png',
  )
  expect(savedOutputs(listed, boards).map(({ path, sourceId }) => [sourceId, path])).toEqual([
    ['root', 'renders/top.png'],
    ['a', 'boards/a/renders/top.png'],
    ['inner', 'boards/a/inner/renders/top.png'],
  ])
})

// A card takes the time of its newest file: the layers rank by the first path, not by the older
// dxf. The model's export time in 2040 beats all file times, and side.png has no readable time,
// counts as 0 and comes last.
test('shows formats, pages and layers of one output as one card, the newest first', () => {
  const outputs = savedOutputs([
    ...files(
      'exports/gerbers/board-F_Cu.gbr',
      'renders/top.png',
      'renders/top.svg',
      'exports/bom.csv',
      'renders/schematic/power.svg',
      'renders/schematic.svg',
      'exports/dxf/board.dxf',
      'exports/product-video.gif',
      'exports/product-video.mp4',
    ),
    { path: 'renders/board.glb', size: 1, mtime: 'never', generatedAt: '2040-01-01T00:00:00Z' },
    { path: 'renders/side.png', size: 1, mtime: 'never', generatedAt: 'unknown' },
  ])
  const shown = (groupLayers?: boolean) =>
    outputCards(outputs, groupLayers).map(({ label, primary, files: { length } }) => [label, primary.path, length])
  expect(shown()).toEqual([
    ['Board model', 'renders/board.glb', 1],
    ['Manufacturing layers', 'exports/dxf/board.dxf', 2],
    ['Top view image', 'renders/top.svg', 2],
    ['bom.csv', 'exports/bom.csv', 1],
    ['Schematic', 'renders/schematic.svg', 2],
    ['Product video', 'exports/product-video.mp4', 2],
    ['side.png', 'renders/side.png', 1],
  ])
  // Without grouped layers the file is its own card, labelled by its file name.
  expect(shown(false)).toContainEqual(['board.dxf', 'exports/dxf/board.dxf', 1])
})

test('finds outputs by all words of a query, by kind and by board', () => {
  const outputs = savedOutputs(
    files('renders/top.png', 'renders/top.svg', 'exports/a/renders/top.png', 'a/exports/x.mp4'),
    [member('a', 'a')],
  )
  const found = (query: Parameters<typeof filterSavedOutputs>[1]) =>
    filterSavedOutputs(outputs, query).map(({ path }) => path)
  // The query becomes the words 'top' and 'png'; top.svg lacks the second.
  expect(found({ query: '  TOP \n png ' })).toEqual(['renders/top.png', 'exports/a/renders/top.png'])
  // Found by its kind, as the path doesn't contain the word.
  expect(found({ query: 'videos' })).toEqual(['a/exports/x.mp4'])
  // Null asks for outputs without a board, and the one video belongs to 'a'. Leaving sourceId out,
  // as above, accepts any board.
  expect(found({ kind: 'videos', sourceId: null })).toEqual([])
  expect(found({ kind: 'all', sourceId: 'a' })).toEqual(['a/exports/x.mp4'])
})
