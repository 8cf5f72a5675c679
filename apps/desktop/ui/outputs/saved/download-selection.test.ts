/*
 * Tests how a selection of outputs is read for a download and which files a package takes. The
 * client is a fake whose files hold the first letter of their path, with receipts whose digests
 * are made from the same bytes. A test that hands out other bytes or sizes thereby plays a file
 * that changed after it was listed. The package tests need no client, since they only pick paths
 * from a list.
 */
import { expect, test, vi } from 'vitest'
import type { InspectedBoardSource } from '@orvenix/model/assembly'
import type { CoreClient } from '../../../data/connection/client.ts'
import { sha256Blob } from '../../../data/inspections/digests.ts'
import { OUTPUT_DOWNLOAD_LIMIT, readOutputSelection, reviewPackageFiles } from './download-selection.ts'

type Read = CoreClient['readFileBlob']
/**
 * 'b.csv' holds 'b', and everything in exports/ holds 'e', one byte each.
 */
const saved = (path: string) => new Blob([path.slice(0, 1)])
const outputReceipts: CoreClient['outputReceipts'] = async (_project, paths) => ({
  receipts: {},
  digests: Object.fromEntries(await Promise.all(paths.map(async (path) => [path, await sha256Blob(saved(path))]))),
})
const client = () => ({ outputReceipts, readFileBlob: vi.fn<Read>((_project, path) => Promise.resolve(saved(path))) })
const selection = (count: number, size = 1) =>
  Array.from({ length: count }, (_, index) => ({ path: `exports/${index}.csv`, size }))

test('reads each file once, in the order of the selection', async () => {
  // The second 'b.csv' has another size, yet the path alone makes it a duplicate, and the first
  // place counts.
  const files = [
    { path: 'b.csv', size: 1 },
    { path: 'a.csv', size: 1 },
    { path: 'b.csv', size: 2 },
  ]
  const entries = await readOutputSelection(client(), 'p', files)
  expect(entries.map(({ name, data }) => [name, new TextDecoder().decode(data)])).toEqual([
    ['b.csv', 'b'],
    ['a.csv', 'a'],
  ])
  // 500 files are still allowed; the table below has 501 refused.
  await expect(readOutputSelection(client(), 'p', selection(500))).resolves.toHaveLength(500)
})

// Two files of half the limit plus one byte exceed it by two bytes together, though each alone
// would fit.
test.each([
  ['nothing', [], 'Select at least one output to download.'],
  ['501 files', selection(501), /^This selection is too large/],
  ['more than 200 MB', selection(2, OUTPUT_DOWNLOAD_LIMIT / 2 + 1), /^This selection is too large/],
  ['a path out of the project', [{ path: 'exports/../x.csv', size: 1 }], /invalid project path/],
])('refuses %s before it reads anything', async (_case, files, message) => {
  const core = client()
  await expect(readOutputSelection(core, 'p', files)).rejects.toThrow(message)
  expect(core.readFileBlob).not.toHaveBeenCalled()
})

test('files that somebody exports anew meanwhile make no package with the others', async () => {
  const core = client()
  // Only the first read gets these bytes. Their digest differs from that of 'e' in the receipts,
  // so the error names exports/0.csv.
  core.readFileBlob.mockResolvedValueOnce(new Blob(['of the board before']))
  await expect(readOutputSelection(core, 'p', selection(2))).rejects.toThrow(/^exports\/0.csv was saved anew/)
})

test('stops when the files have grown beyond what fits', async () => {
  // Claims the full limit as its size but holds one byte, so the test needs no real 200 MB. The
  // selection lists each file with size 1 and so passes the check before reading.
  const file = { size: OUTPUT_DOWNLOAD_LIMIT, arrayBuffer: () => Promise.resolve(new ArrayBuffer(1)) } as Blob
  const core = { ...client(), readFileBlob: vi.fn<Read>(() => Promise.resolve(file)) }
  await expect(readOutputSelection(core, 'p', selection(3))).rejects.toThrow(/grew beyond 200 MB/)
  // The first file fills the limit exactly, the second goes beyond it, and the third must not be
  // read.
  expect(core.readFileBlob).toHaveBeenCalledTimes(2)
})

const NOTHING = { outputs: false, sources: false, notes: false, checks: false }
/**
 * Without `sources` the project counts as a single board. Options left out are off, and only the
 * paths come back, in package order.
 */
const packaged = (paths: string[], options: Partial<typeof NOTHING>, sources?: InspectedBoardSource[]) =>
  reviewPackageFiles(
    paths.map((path) => ({ path, size: 1, mtime: '' })),
    { mode: sources ? 'assembly' : 'single', sources: sources ?? [] },
    { ...NOTHING, ...options },
  ).map(({ path }) => path)

test('packs what the user has chosen of a single board', () => {
  const files = [
    'tallvine.assembly.json',
    'reports/drc.json',
    'reports/drc.txt',
    'renders/diff/a/b.svg',
    'renders/top.png',
    'orvenix.json',
    'notes.md',
    'NOTES.md',
    'lib/x.KICAD_MOD',
    'board.kicad_pcb',
    'board.kicad_dru',
    'exports/a:b.csv',
    '.history/board.kicad_pcb',
  ]
  // The two project files go along even when nothing is chosen.
  expect(packaged(files, {})).toEqual(['orvenix.json', 'tallvine.assembly.json'])
  // 'notes.md' stays out because the name must match in case, and so does the text report.
  // Comparison images count as checks, not as outputs.
  expect(packaged(files, { checks: true, notes: true })).toEqual([
    'NOTES.md',
    'orvenix.json',
    'renders/diff/a/b.svg',
    'reports/drc.json',
    'tallvine.assembly.json',
  ])
  // The ending .KICAD_MOD is recognised in capitals. The path with a colon and the one in .history
  // are left out although outputs and sources are both chosen.
  expect(packaged(files, { outputs: true, sources: true })).toEqual([
    'board.kicad_dru',
    'board.kicad_pcb',
    'lib/x.KICAD_MOD',
    'orvenix.json',
    'renders/top.png',
    'tallvine.assembly.json',
  ])
})

test('packs of an assembly what belongs to boards that may be read', () => {
  const board = (id: string, status: InspectedBoardSource['status']) =>
    ({ source: { id, name: id, location: 'project', directory: `boards/${id}` }, status }) as InspectedBoardSource
  const files = ['boards/a/NOTES.md', 'boards/a/board.kicad_pcb', 'boards/b/board.kicad_pcb', 'other/NOTES.md']
  // A blocked board contributes nothing, while 'missing' does not keep a board's files out.
  // 'other/NOTES.md' lies in no board's directory, so it is left out even with notes chosen.
  expect(packaged(files, { sources: true, notes: true }, [board('a', 'missing'), board('b', 'blocked')])).toEqual([
    'boards/a/board.kicad_pcb',
    'boards/a/NOTES.md',
  ])
})
